import { readFile, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import process from 'node:process';
import { packSafely } from '../../../tools/pack-safely.js';
import { deletePages, flatten, merge, protect, rotate, split, unprotect, watermark } from '../pdf-operations.js';

/**
 * Runs one operation in a thread of its own. Plain JavaScript, like what it imports, so that the thread can load it
 * from the source folder as well as from the build.
 *
 * @import { EndSigns } from '../../../tools/pack-safely.js'
 * @import { EngineResult, EngineTask } from './engine'
 *
 * @param {EngineTask & { endSigns: EndSigns }} task
 * @returns {Promise<EngineResult>}
 */
export default async function runTask({ operation, files, folder, endSigns }) {
  packSafely(endSigns);
  try {
    const inputs = await Promise.all(files.map((file) => readFile(file.path)));
    const outputs = await perform(
      operation,
      inputs,
      files.map((file) => file.name),
    );

    const several = operation.method === 'split';
    const { name, ext } = parse(files[0]?.name ?? 'document.pdf');
    const written = outputs.map(async (bytes, index) => {
      const path = join(folder, `output-${index}`);
      await writeFile(path, bytes);
      return { path, name: several ? `${name}_part${index + 1}${ext}` : name + ext };
    });
    return { files: await Promise.all(written), several };
  } catch (error) {
    // After a trap the library is unusable; the thread ends, and the next task starts a fresh one.
    if (error instanceof Error && error.name === 'RuntimeError') process.exit(1);
    return { problem: { type: 'DocumentFailed', detail: error instanceof Error ? error.message : String(error) } };
  }
}

/**
 * @param {EngineTask['operation']} operation
 * @param {Uint8Array[]} inputs
 * @param {string[]} names
 * @returns {Promise<Uint8Array[]>} the written documents
 */
async function perform({ method, params }, inputs, names) {
  const [first = new Uint8Array(), second = new Uint8Array()] = inputs;
  switch (method) {
    case 'flatten':
      return [await flatten(first)];
    case 'rotate':
      return [await rotate(first, params.rotations)];
    case 'delete-pages':
      return [await deletePages(first, params.pageIndices)];
    case 'split':
      return split(first, params.pageIndices);
    case 'merge':
      return [await merge(inputs)];
    case 'protect':
      return [await protect(first, params)];
    case 'unprotect':
      return [await unprotect(first, params.password)];
    case 'watermark':
      return [await watermark(first, { bytes: second, name: names[1] ?? '' }, params)];
  }
}
