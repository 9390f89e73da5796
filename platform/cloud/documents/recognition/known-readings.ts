import { createCipheriv, createDecipheriv, createHash } from 'node:crypto';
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
  const key = hash.digest();
  const path = join(folder, createHash('sha256').update(key).digest('hex'));
  try {
    return READING.parse(JSON.parse(opened(await readFile(path), key)));
  } catch {
    const reading = await read();
    // Whoever can't keep it has read it all the same.
    const text = JSON.stringify({ ...reading, document: reading.document.toString('base64') });
    await keep(folder, path, sealed(text, key)).catch(() => undefined);
    return reading;
  }
}

const CIPHER = 'aes-256-gcm';
/** Each key seals a single text. */
const START = Buffer.alloc(12);
const TAG_BYTES = 16;

/** All requests share the folder, so what it holds opens only for those that have the same pictures. */
function sealed(text: string, key: Buffer): Buffer {
  const cipher = createCipheriv(CIPHER, key, START);
  return Buffer.concat([cipher.update(text), cipher.final(), cipher.getAuthTag()]);
}

function opened(bytes: Buffer, key: Buffer): string {
  const cipher = createDecipheriv(CIPHER, key, START, { authTagLength: TAG_BYTES });
  cipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  return Buffer.concat([cipher.update(bytes.subarray(0, -TAG_BYTES)), cipher.final()]).toString();
}

async function keep(folder: string, path: string, reading: Buffer): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const unfinished = `${path}.${process.pid}`;
  try {
    await writeFile(unfinished, reading);
    await rename(unfinished, path);
  } catch {
    // The last room of a full disk belongs to the results.
    await rm(unfinished, { force: true });
  }
}
