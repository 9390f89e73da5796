import { it } from 'vitest';
import { watchThroughKills } from '../../e2e/stress/watch-restart';

it('offers every file, complete, although the process is killed again and again', async () => {
  // A slow copy pauses for longer on a busy machine, so these waiting times are longer than usual.
  const pace = { debounceMs: 300, settleMs: 700, copyPauseMs: 300, maxLifeMs: 3_000, burstPauseMs: 200 };
  await watchThroughKills(300, pace);
});
