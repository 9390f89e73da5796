import { expect, it } from 'vitest';
import { surviveOutage } from '../../e2e/usage-outage.mjs';

it('events outlive an outage and the processes that raised them', async () => {
  const { spooled } = await surviveOutage(6);
  expect(spooled).toBeGreaterThan(100);
}, 60_000);
