import type { Draft } from '../draft';
import { pagesOf, placeOf } from '../reading/page-numbers';

const BESIDE = String.raw`^\W*(?:(?:please|pls|just|now|can you|could you) )*`;
const BEHIND = String.raw`(?: (?:again|now|please|pls))*\W*$`;
const command = (said: string): RegExp => new RegExp(BESIDE + said + BEHIND, 'i');

const REMOVE = command(
  '(?:(?:remove|delete|drop|skip|take out|throw out|get rid of) (.+?)|(?:take|throw|leave) (.+?) out)',
);
const SWAP = command('(?:swap|switch|exchange) (.+?)');
const MOVE = command('(?:put|move) (.+?) (?:to|at) the (?:very )?(?:(?:beginning|start|front|top)|(end|bottom))');

/** "Protect PDF" is also called "protect". */
const callsOf = (name: string): string[] => [name, name.replace(/\b(?:pdfs?|pages?)\b/g, '').trim()];

/** The places of the steps that a list names as the screen calls them, or by their numbers; none if it names anything else. */
function placesIn(list: string, draft: Draft, isNumbered = /\bsteps?\b/.test(list)): number[] {
  const places = list.split(/, and |, | and | & | with /).flatMap((each) => {
    const call = each.replace(/^(?:the|my|this|that) /, '').replace(/^steps? (?:no\.? |number |#)?| steps?$/g, '');
    // "One step" is any.
    const [first = '', ...others] = /^(?:\d+|one|two|three) steps?$/.test(each) ? [] : call.split(' ');
    const numbers = isNumbered && placeOf(first) !== undefined ? pagesOf([first, ...others]) : [];
    if (numbers.length > 0) return numbers.map((place) => (place < 0 ? draft.length + place : place));
    const found = draft.ids.flatMap((id, at) => (callsOf(draft.nameOf(id).toLowerCase()).includes(call) ? at : []));
    return found.length === 1 ? (found[0] ?? -1) : -1;
  });
  return places.every((place) => draft.ids[place] !== undefined) ? places : [];
}

/** Does what a text says of steps by their places or names, if it says nothing else; answers whether it does. */
export function obeyExactly(text: string, draft: Draft): boolean {
  const said = text.toLowerCase();
  const [, out, other = out] = REMOVE.exec(said) ?? [];
  const gone = other === undefined ? [] : placesIn(other, draft);
  draft.remove(...gone);
  const [, both = ''] = SWAP.exec(said) ?? [];
  const [one = 0, two, ...more] = placesIn(both, draft, true).sort((a, b) => a - b);
  if (two !== undefined && more.length === 0) {
    draft.move(two, one);
    draft.move(one + 1, two);
    return true;
  }
  const [, step = '', end] = MOVE.exec(said) ?? [];
  const [from] = placesIn(step, draft, true);
  if (from !== undefined) draft.move(from, end === undefined ? 0 : draft.length - 1);
  return gone.length > 0 || from !== undefined;
}
