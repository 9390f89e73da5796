/*
 * Plays each listed request to a rehearsed assistant and compares the steps and tool calls, joined
 * into one string, with the expected text.
 */
import { expect, it } from 'vitest';
import { EVERYDAY_REQUESTS, FOLLOW_UPS, OPEN_WORKFLOW_REQUESTS } from './testing/everyday-requests';
import { Rehearsal } from './testing/rehearsal';

/** The steps if a message changed them, and the other tools that it called. */
async function say(rehearsal: Rehearsal, text: string): Promise<string> {
  const { steps, isEdited, calls, faults } = await rehearsal.say(text);
  if (isEdited) expect(faults).toEqual([]);
  // An edit that leaves no steps and calls no tool joins to an empty string, so it too reads
  // "nothing".
  return [...(isEdited ? [steps] : []), ...calls].join('; ') || 'nothing';
}

it.each(EVERYDAY_REQUESTS)('%s → %s', async (request, expected) => {
  expect(await say(new Rehearsal({}), request)).toBe(expected);
});

it.each(OPEN_WORKFLOW_REQUESTS)('with %s open: %s → %s', async (before, request, expected) => {
  expect(await say(new Rehearsal({ before }), request)).toBe(expected);
});

it.each(FOLLOW_UPS)('with %s open: %s … %s → %s', async (before, first, second, expected) => {
  const rehearsal = new Rehearsal({ before });
  // The first answer is not compared, but faults in its edit still fail the test.
  await say(rehearsal, first);
  expect(await say(rehearsal, second)).toBe(expected);
});
