import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { MAX_BLOCK_MS, endure } from '../../e2e/stress/local-engine-endurance';

const fixture = (name: string): string =>
  fileURLToPath(new URL(`../../platform/paxlin/fixtures/${name}`, import.meta.url));

// Other tests hold up the event loop for moments, so this test allows blocks this many times longer than the strict
// limit, which the stress script checks. Work that really blocks the loop takes longer still.
const BUSY_MACHINE = 5;

it('keeps working beside hostile files and stops, with a main loop that keeps turning', { retry: 2 }, async () => {
  const { done, stopped, hostile, longestBlockMs } = await endure(40, [fixture('form.pdf'), fixture('hier.pdf')]);
  expect([done + stopped, hostile]).toEqual([36, 4]);
  expect(longestBlockMs).toBeLessThan(BUSY_MACHINE * MAX_BLOCK_MS);
});
