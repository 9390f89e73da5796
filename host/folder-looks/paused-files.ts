import { open } from 'node:fs/promises';
import { extname } from 'node:path';
import { eachFile, statsOf } from './listing';
import type { DiskPath } from './listing';
import { inTime, orNull } from './patience';

const END_OF_ZIP = 'PK\x05\x06';
const END_OF_JPEG = '\xff\xd9';
/** What marks the end of a file, by its extension; some programs write a little more after it. */
const END_MARKS: ReadonlyMap<string, string> = new Map([
  ['.pdf', '%%EOF'],
  ['.jpg', END_OF_JPEG],
  ['.jpeg', END_OF_JPEG],
  ['.png', 'IEND'],
  ...['.docx', '.docm', '.xlsx', '.xlsm', '.pptx'].map((extension) => [extension, END_OF_ZIP] as const),
]);
const END_BYTES = 1_024;

/** Files that are still empty or lack their end: scanners and copiers begin a file before it is complete. */
export async function listPausedFiles(folder: string, names: readonly string[]): Promise<string[]> {
  const paused = await eachFile(folder, names, isPaused);
  return names.filter((_, index) => paused[index]);
}

async function isPaused(file: DiskPath): Promise<boolean> {
  const found = await statsOf(file);
  if (!found) return false;
  if (found.size === 0) return true;
  const mark = END_MARKS.get(extname(file.toString()).toLowerCase());
  if (mark === undefined) return false;
  const end = await inTime(readEnd(file, found.size)).catch(orNull);
  return end !== null && !end.includes(mark, 0, 'latin1');
}

async function readEnd(path: DiskPath, size: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const end = Buffer.alloc(Math.min(size, END_BYTES));
    await file.read(end, 0, end.length, size - end.length);
    return end;
  } finally {
    await file.close();
  }
}
