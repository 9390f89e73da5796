import type { Clause } from '../reading/clauses';
import type { Changes } from './changes';

// Not "the smallest first".
const FIRST = /\b(?:(?<!est (?:\w+ )?)first|(?:to|at) the (?:start|beginning|front|top)|beginning)\b/i;
const LAST = /\b(?:last|(?:to|at) the end|finally)\b/i;

/** Where a step shall stand, if a text says so. */
export const endIn = (text: string): 'first' | 'last' | undefined =>
  FIRST.test(text) ? 'first' : LAST.test(text) ? 'last' : undefined;

/** "Take step 2 out", "step 3 should be first". Answers whether a clause speaks of places. */
export function editByPlace({ text, terms, stance }: Clause, changes: Changes): boolean {
  const { draft } = changes;
  const numbers = terms.filter(({ kind }) => kind === 'step');
  const places = numbers
    .flatMap(({ value }) => value.split(',').map(Number))
    .map((place) => (place === -1 ? draft.length - 1 : place));
  const [one = -1] = places;
  const end = endIn(text);
  if (places.length === 0) return false;
  // "Take the last one away"
  if (stance.label === 'dont' || /\b(?:away|out|off|remove|delete|drop)\b/i.test(text)) draft.remove(...places);
  else if (end) draft.move(one, end === 'first' ? 0 : draft.length);
  else return false;
  for (const term of numbers) changes.used.add(term);
  return true;
}

/** "Compress them before the merging": the step that was spoken of last goes there. */
export function placeBeside({ text, what }: Clause, changes: Changes): boolean {
  const joint = /^(before|after)\b/i.exec(text)?.[1]?.toLowerCase();
  const id = changes.touched.findLast((each) => each !== what.label) ?? '';
  const [from, to] = [changes.draft.indexOf(id), changes.draft.indexOf(what.label)];
  if (!joint || from === -1 || to === -1) return false;
  if (joint === 'before' ? from > to : from < to) changes.draft.move(from, to);
  return true;
}
