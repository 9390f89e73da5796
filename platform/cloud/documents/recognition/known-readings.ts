import { createHash } from 'node:crypto';
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import type { Picture } from '../pdfium';

/** Names the folder with what the service has read lately, for the processes of its requests. */
export const READINGS = 'ORVEND_READINGS';

const WORD = z.object({
  ...{ x0: z.number(), y0: z.number(), x1: z.number(), y1: z.number() },
  ...{ text: z.string(), confidence: z.number(), line: z.string() },
});
const READING = z.object({
  words: z.array(z.array(WORD)),
  document: z.base64().transform((text) => Buffer.from(text, 'base64')),
});
type Reading = Pick<z.output<typeof READING>, 'words'> & { document: Buffer };

/**
 * Reads pictures unless that was done before in the same way: the steps of a workflow get the same scans one after the
 * other. What is read is the same either way, so that no search misses anything by it.
 */
export async function readOnce(
  pictures: readonly Picture[],
  settings: readonly unknown[],
  read: () => Promise<Reading>,
): Promise<Reading> {
  const folder = process.env[READINGS];
  if (!folder) return read();
  const hash = createHash('sha256').update(JSON.stringify(settings));
  for (const { data, width, height } of pictures) hash.update(`${width} ${height} `).update(data);
  const path = join(folder, hash.digest('hex'));
  try {
    return READING.parse(JSON.parse(await readFile(path, 'utf8')));
  } catch {
    const reading = await read();
    // Whoever can't keep it has read it all the same.
    await keep(folder, path, { ...reading, document: reading.document.toString('base64') }).catch(() => undefined);
    return reading;
  }
}

async function keep(folder: string, path: string, reading: z.input<typeof READING>): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const unfinished = `${path}.${process.pid}`;
  try {
    await writeFile(unfinished, JSON.stringify(reading));
    await rename(unfinished, path);
  } catch {
    // The last room of a full disk belongs to the results.
    await rm(unfinished, { force: true });
  }
}
