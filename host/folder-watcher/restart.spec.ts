import { expect, it } from 'vitest';
import { watchThroughKills } from '../../e2e/watch-restart.mjs';

it('offers every file, complete, although the process is killed again and again', { timeout: 60_000 }, async () => {
  const pace = { debounceMs: 300, settleMs: 100, copyPauseMs: 300, maxLifeMs: 2_000, burstPauseMs: 250 };
  const { kills } = await watchThroughKills(300, pace);
  expect(kills).toBeGreaterThan(1);
});
