/*
 * Tests which region `regionOf` takes from the environment, and that a German one shows in the
 * text of a printed workbook.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { text } from '../../../paxlin/fixtures/judges';
import { sheetFile } from '../testing/office-files';
import { startCases } from '../testing/run-cases';
import { regionOf } from './region';

// Otherwise the German `LC_ALL` would stay set for the tests that follow.
afterEach(() => vi.unstubAllEnvs());

it('prints a sheet with the dates and amounts of the person’s region', async () => {
  // Has to be set before the runner starts.
  vi.stubEnv('LC_ALL', 'de_DE.UTF-8');
  const runner = await startCases();
  await runner.run({
    ...{ name: 'a German sheet', method: 'to-pdf', fileName: 'prices.xlsx' },
    document: () => Promise.resolve(sheetFile([[1234.5, new Date('2026-02-03')]])),
    judge: ([result]) => expect(text(result!.bytes)).toMatch(/1234,5\s+03\.02\.2026/),
  });
  await runner.close();
});

// `LC_ALL` goes before `LC_NUMERIC`, and that before `LANG`. In the last case "C" hides the German
// `LANG`, so there is no region.
it.each([
  [{ LANG: 'en_US.UTF-8', LC_NUMERIC: 'fr_CH.UTF-8' }, 'fr-CH'],
  [{ LANG: 'ca_ES@valencia' }, 'ca-ES'],
  [{ LANG: 'C.UTF-8' }, undefined],
  [{ LANG: 'de_DE', LC_ALL: 'C' }, undefined],
])('takes the region from %o', (env, region) => expect(regionOf(env)).toBe(region));
