/*
 * Checks the file name order in three ways: by fixed examples, by random names that test the rules
 * a sort relies on, and by the processor time for a large list.
 */
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { naturalSortCompare } from './natural-sort';

describe('naturalSortCompare', () => {
  it.each([
    [
      ['file10.pdf', 'file2.pdf', 'file1.pdf'],
      ['file1.pdf', 'file2.pdf', 'file10.pdf'],
    ],
    [
      ['b', '', 'Alpha', 'a'],
      ['', 'a', 'Alpha', 'b'],
    ],
    [
      ['img12part2', 'img2part10', 'img2part2', 'img12part1'],
      ['img2part2', 'img2part10', 'img12part1', 'img12part2'],
    ],
    [
      ['file08', 'file007', 'file7'],
      ['file007', 'file7', 'file08'],
    ],
    // Beyond what a number holds exactly.
    [
      ['s900719925474099301', 's900719925474099300'],
      ['s900719925474099300', 's900719925474099301'],
    ],
    // The shorter of two runs comes first, whatever follows it.
    [
      ['ab-1', 'ab1'],
      ['ab1', 'ab-1'],
    ],
    [
      ['\u{1F600}', '\uFB01'],
      ['\uFB01', '\u{1F600}'],
    ],
  ])('orders %j', (names, expected) => {
    // The sort is stable, so names that compare as equal, such as "file007" and "file7", keep the
    // order they were given in.
    expect(names.sort(naturalSortCompare)).toEqual(expected);
  });

  it('is an order: it can be swapped, and it never goes in circles', () => {
    // The last two characters sort differently by code unit (0xD83D before 0xFB01) than by code
    // point.
    const name = fc
      .array(fc.constantFrom('0', '1', '07', '10', 'a', 'B', ' ', '-', '\u{1F600}', '\uFB01'))
      .map((parts) => parts.join(''));
    fc.assert(
      fc.property(name, name, name, (a, b, c) => {
        // `0 -` rather than a minus sign, because `toBe` tells -0 from 0 and equal names would
        // fail.
        expect(Math.sign(naturalSortCompare(a, b))).toBe(0 - Math.sign(naturalSortCompare(b, a)));
        if (naturalSortCompare(a, b) <= 0 && naturalSortCompare(b, c) <= 0) {
          expect(naturalSortCompare(a, c)).toBeLessThanOrEqual(0);
        }
      }),
      { numRuns: 2000 },
    );
  });

  it('orders 100,000 names in a few seconds', () => {
    // The multiplier scatters the numbers without repeating one, and the runs of nines reach 39
    // digits.
    const names = Array.from({ length: 100_000 }, (_, i) => `Scan ${(i * 7919) % 100_003} ${'9'.repeat(i % 40)}.pdf`);
    // The processor's time, not the clock's: other tests run beside this one.
    const start = process.cpuUsage();
    names.sort(naturalSortCompare);
    // `cpuUsage` counts microseconds, so the limit is six seconds.
    expect(process.cpuUsage(start).user).toBeLessThan(6_000_000);
  });
});
