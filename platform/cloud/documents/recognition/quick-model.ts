import { open, symlink, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** Where the list of words stands among the parts of a model. */
const WORD_LIST = 19;
/** What Tesseract looks for beside a model: the way up of a page, and a font without shapes. */
const COMPANIONS = ['osd.traineddata', 'pdf.ttf'];

/**
 * Puts one of Tesseract's models into a folder without its list of words, which is nearly all of it: that takes more than a second to
 * load, each time, and the words are the same.
 */
export async function putQuickModel(path: string, folder: string): Promise<void> {
  await writeFile(join(folder, basename(path)), await withoutWords(path));
  for (const name of COMPANIONS) await symlink(join(dirname(path), name), join(folder, name));
}

/** Such a file begins with the number of its parts and where each of them lies, if it is there. */
async function withoutWords(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const read = async (start: number, end: number): Promise<Buffer> =>
      (await file.read(Buffer.alloc(end - start), 0, end - start, start)).buffer;
    const { size } = await file.stat();
    const count = (await read(0, 4)).readInt32LE();
    const head = await read(0, 4 + 8 * count);
    const starts = Array.from({ length: count }, (_, part) => Number(head.readBigInt64LE(4 + 8 * part)));
    const parts = [head];
    let length = head.length;
    for (const [index, start] of starts.entries()) {
      const isLeft = start < 0 || index === WORD_LIST;
      head.writeBigInt64LE(BigInt(isLeft ? -1 : length), 4 + 8 * index);
      if (isLeft) continue;
      const part = await read(start, Math.min(size, ...starts.filter((other) => other > start)));
      parts.push(part);
      length += part.length;
    }
    return Buffer.concat(parts);
  } finally {
    await file.close();
  }
}
