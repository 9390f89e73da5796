import { open } from 'node:fs/promises';
import { eachFile, statsOf } from './listing';
import type { DiskPath } from './listing';
import { inTime, orNull } from './patience';

/** The longest pause of a scanner between two pages; a file that has been unchanged for longer is taken as it is. */
const LONGEST_PAUSE_MS = 60_000;
/** Marks the end of a PDF; some programs write a little more after it. */
const END_MARK = '%%EOF';
const END_BYTES = 1_024;

/** New files that are still empty, or PDFs without their end: scanners and copiers begin a file before it is complete. */
export async function listPausedFiles(folder: string, names: readonly string[]): Promise<string[]> {
  const paused = await eachFile(folder, names, isPaused);
  return names.filter((_, index) => paused[index]);
}

async function isPaused(file: DiskPath): Promise<boolean> {
  const found = await statsOf(file);
  // `Math.abs`, since the clock of a network drive may be ahead.
  if (!found || Math.abs(Date.now() - found.mtimeMs) > LONGEST_PAUSE_MS) return false;
  if (found.size === 0) return true;
  if (!/\.pdf$/i.test(file.toString())) return false;
  const end = await inTime(readEnd(file, found.size)).catch(orNull);
  return end !== null && !end.includes(END_MARK);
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
