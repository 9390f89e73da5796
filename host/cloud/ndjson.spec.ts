/*
 * Checks that `readNdjson` copes with a line that arrives in thousands of chunks, and that its
 * size limit ends a stream that never does.
 */
import { expect, it } from 'vitest';
import { readNdjson } from './ndjson';

const readAll = async (chunks: AsyncIterable<Uint8Array>): Promise<unknown[]> => {
  const values = [];
  for await (const value of readNdjson(chunks, () => undefined)) values.push(value);
  return values;
};

it('reads a long line in the time that its length takes, and gives up on an endless one', async () => {
  const piece = Buffer.alloc(1_000, 'x');
  const longLine = async function* (pieces: number) {
    yield Buffer.from('{"text":"');
    for (let count = 0; count < pieces; count++) yield piece;
    yield Buffer.from('"}\n{}');
  };
  const start = process.cpuUsage();
  // 15,000 pieces of 1,000 bytes make 15,000,000, just below the limit of 16,777,216.
  expect(await readAll(longLine(15_000))).toEqual([{ text: 'x'.repeat(15_000_000) }, {}]);
  await expect(readAll(longLine(Infinity))).rejects.toThrow('sent an answer without an end');
  // Processor time in microseconds, so 5 seconds for both readings together; waiting doesn't
  // count.
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
});
