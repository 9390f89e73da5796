/*
 * Expects no faults from the judge for each plain request, then puts every ordered pair of
 * different wishes into each template. The steps wanted for a pair aren't listed: they come from
 * saying the wishes alone, so both sides follow a change in how one wish is read.
 */
import { describe, expect, it } from 'vitest';
import { judge } from './testing/judge';
import { PLAIN_REQUESTS } from './testing/plain-requests';
import { Rehearsal, idsOf } from './testing/rehearsal';

it.each(PLAIN_REQUESTS.map((request) => [request.said, request] as const))('%s', async (_, request) => {
  expect((await judge(request)).faults).toEqual([]);
});

describe('any two wishes', () => {
  const wishes = [
    'make them searchable',
    'compress them',
    'put them into one file',
    'add a password',
    'rotate them left',
    'delete page 2',
    'black out all phone numbers',
    'add our logo',
  ];
  // Each call has a rehearsal of its own, so nothing carries over between pairs. Sorting leaves
  // the order of steps out of the comparison, but not duplicates.
  const stepsAfter = async (...messages: string[]): Promise<string[]> => {
    const rehearsal = new Rehearsal({});
    for (const message of messages) await rehearsal.say(message);
    return idsOf(rehearsal.steps()).toSorted();
  };

  it.each<[template: string, wanted: 'both' | 'second']>([
    ['A and B', 'both'],
    ['A, B', 'both'],
    ['A B', 'both'],
    ['A but first B', 'both'],
    ['A, no wait, first B', 'both'],
    ['A // also B', 'both'],
    ['A, no wait, B', 'second'],
    ['A... sorry, i meant B', 'second'],
    ['A. Forget that, B', 'second'],
    ['A // no, B', 'second'],
    ['A // actually no, B', 'second'],
    ['A // B instead', 'second'],
  ])('%s: %s', async (template, wanted) => {
    for (const one of wishes) {
      for (const other of wishes.filter((each) => each !== one)) {
        // B is filled in second, so a wish with a capital B would be hit itself.
        const said = template.replace('A', one).replace('B', other);
        const alone = [...(wanted === 'both' ? await stepsAfter(one) : []), ...(await stepsAfter(other))];
        expect(await stepsAfter(...said.split(' // ')), said).toEqual(alone.toSorted());
      }
    }
  });
});
