/*
 * Checks which changed settings may be named in an event, and when quitting counts as abandoning
 * the set-up.
 */
import { expect, it, vi } from 'vitest';
import { reportOnboardingAbandoned } from './onboarding-abandoned';
import { reportableSettingKeys } from './reported-settings';

it('reports changed preferences in the order given, and nothing else', () => {
  // Every object inherits "constructor", so a careless lookup by name would find something for it.
  const changed = ['savedWorkflows', 'theme', 'schemaVersion', 'notASetting', 'constructor', 'executionMode'];
  expect(reportableSettingKeys(changed)).toEqual(['theme', 'executionMode']);
});

// The 4 is Cancelled on the wire. Step 0 must still be sent, while null leaves the property out.
it.each([
  [true, 1, []],
  [false, 0, [['Onboarding', { last_step_index: 0 }, 4]]],
  [false, null, [['Onboarding', {}, 4]]],
])('a set-up that is done: %s, last seen at step %s', (completed, step, events) => {
  const track = vi.fn(async () => undefined);
  reportOnboardingAbandoned(completed, step, { track });
  expect(track.mock.calls).toEqual(events);
});
