import { syncBuiltinESMExports } from 'node:module';
import zlib from 'node:zlib';

/**
 * What a thread and whoever may end it tell each other. Plain JavaScript, so that a thread can load it from the source
 * folder as well.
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
 * For a thread that packs or unpacks data and may be ended at any moment: Node.js takes the whole process down when that
 * moment falls between the two halves of a zlib stream's start. A thread that gets signs with each task says it again.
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
      // The end comes while it waits here.
      Atomics.wait(signs, ENDING, 1);
    }
    try {
      return work(...args);
    } finally {
      Atomics.store(signs, PACKING, 0);
    }
  };
}
