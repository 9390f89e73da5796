import { readFile } from 'node:fs/promises';

/** Where the list of words stands among the parts of a model. */
const WORD_LIST = 19;
const known = new Map<string, Promise<Buffer>>();

/** One of Tesseract's models without its list of words: that takes seconds to load, and tells nothing of single lines. */
export function quickModel(path: string): Promise<Buffer> {
  const model = known.get(path) ?? readFile(path).then(withoutWords);
  known.set(path, model);
  return model;
}

/** Such a file begins with the number of its parts and where each of them lies, if it is there. */
function withoutWords(model: Buffer): Buffer {
  const starts = Array.from({ length: model.readInt32LE(0) }, (_, part) => Number(model.readBigInt64LE(4 + 8 * part)));
  const parts = starts.map((start, part) =>
    start < 0 || part === WORD_LIST
      ? undefined
      : model.subarray(start, Math.min(model.length, ...starts.filter((other) => other > start))),
  );
  const head = Buffer.from(model.subarray(0, 4 + 8 * starts.length));
  let end = head.length;
  parts.forEach((part, index) => {
    head.writeBigInt64LE(BigInt(part ? end : -1), 4 + 8 * index);
    end += part?.length ?? 0;
  });
  return Buffer.concat([head, ...parts.filter((part) => part !== undefined)]);
}
