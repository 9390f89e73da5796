import { expect, it } from 'vitest';
import { EVENTS_AT_START, surviveOutage } from '../../e2e/stress/usage-outage';

it('events outlive an outage and the processes that raised them', async () => {
  const { spooled } = await surviveOutage(6);
  // Nothing can be delivered, so the events of all three launches stay in the spool.
  expect(spooled).toBeGreaterThanOrEqual(3 * EVENTS_AT_START);
});
