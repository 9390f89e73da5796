/*
 * Round-trip checks for both unpackers, with packers from the fixtures producing the input,
 * followed by checks that damaged or oversized data is refused.
 */
import { expect, it } from 'vitest';
import { packLzw, packRuns } from '../../fixtures/old-packings';
import { unpackLzw, unpackRuns } from './old-packings';

const MOST = 1_000_000;
/** Runs and sequences of all lengths, longer than a table of codes lasts. */
const letters = Array.from({ length: 60_000 }, (_, at) =>
  String.fromCharCode((at * at * 7) % 251).repeat(1 + (at % 5)),
);
const LONG = letters.join('') + '\0'.repeat(5_000);

it.each(['', 'a', 'aaaaaaaaaa', LONG])('unpacks all that was packed (%#)', (text) => {
  for (const early of [0, 1] as const) {
    const packed = Buffer.from(packLzw(text, early), 'latin1');
    expect(unpackLzw(packed, early === 1, MOST)?.toString('latin1') === text).toBe(true);
  }
  expect(unpackRuns(Buffer.from(packRuns(text), 'latin1'))?.toString('latin1') === text).toBe(true);
});

it('says of damaged data that it is, and fills no memory', () => {
  // The first nine bits give code 511, while the table only reaches 257, so nothing can be looked
  // up. The lone 200 below announces a repeated byte that never comes.
  expect(unpackLzw(Buffer.from('ffffffff', 'hex'), true, MOST)).toBeUndefined();
  expect(unpackRuns(Buffer.from([200]))).toBeUndefined();
  expect(() => unpackLzw(Buffer.from(packLzw(LONG, 1), 'latin1'), true, 10_000)).toThrow(RangeError);
});
