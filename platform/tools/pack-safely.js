import { syncBuiltinESMExports } from 'node:module';
import zlib from 'node:zlib';

/**
 * Two signs that a thread shares with the code that may end it: the thread is packing, and the thread is to end. This
 * file is plain JavaScript, so that threads can also load it from the source folder.
 *
 * @typedef {Int32Array<SharedArrayBuffer>} EndSigns
 */

export const PACKING = 0;
export const ENDING = 1;

/** @returns {EndSigns} */
export const newEndSigns = () => new Int32Array(new SharedArrayBuffer(2 * Int32Array.BYTES_PER_ELEMENT));

/**
 * @param {unknown} value
 * @returns {value is EndSigns}
 */
export const isEndSigns = (value) => value instanceof Int32Array && value.buffer instanceof SharedArrayBuffer;

/** @type {EndSigns | undefined} */
let own;

/**
 * Must be called in a thread that packs or unpacks data and may be ended at any moment: when a thread ends while it
 * creates a zlib stream, Node.js ends the whole process. A pool's thread calls this again with the signs of each task.
 * @param {EndSigns} signs
 */
export function packSafely(signs) {
  const isFirst = !own;
  own = signs;
  if (!isFirst) return;
  Object.assign(zlib, { inflateSync: guarded(zlib.inflateSync), deflateSync: guarded(zlib.deflateSync) });
  syncBuiltinESMExports();
}

/**
 * @template {unknown[]} Args
 * @template Result
 * @param {(...args: Args) => Result} work
 * @returns {(...args: Args) => Result}
 */
function guarded(work) {
  return (...args) => {
    const signs = own ?? newEndSigns();
    Atomics.store(signs, PACKING, 1);
    if (Atomics.load(signs, ENDING) === 1) {
      Atomics.store(signs, PACKING, 0);
      // Waits here until the thread is ended.
      Atomics.wait(signs, ENDING, 1);
    }
    try {
      return work(...args);
    } finally {
      Atomics.store(signs, PACKING, 0);
    }
  };
}
