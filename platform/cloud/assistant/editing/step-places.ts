import type { Draft } from '../draft';
import { placeOf } from '../reading/page-numbers';

/** "One step at a time" names none. */
const STEPS = /\bsteps? (?:no\.? |number |#)?([\w, ]+)|\b(?!one\b|two\b|three\b)(\w+) step\b(?! \d)/i;
const REMOVES = /\b(?:no need|kick|take|throw|remove|delete|drop|skip|without|out|away|off|gone?)\b/i;

/** Takes out the steps that a text names by their places: "take steps 2 and 3 out". */
export function placesIn(text: string, draft: Draft): boolean {
  const [, list, one] = STEPS.exec(text) ?? [];
  const named = (list ?? one ?? '').toLowerCase().split(/,| and | to | /);
  const places: number[] = [];
  for (const word of named) {
    const place = placeOf(word.trim());
    if (place === undefined && word.trim()) break;
    if (place !== undefined) places.push(place === -1 ? draft.length - 1 : place);
  }
  const isRemoval = (places[0] ?? draft.length) < draft.length && REMOVES.test(text);
  if (isRemoval) draft.remove(...places);
  return isRemoval;
}

const ONLY_REMOVES =
  /^\W*(?:(?:please|pls|just|now|can you|could you) )*(?:remove|delete|drop|skip|take out|throw out|get rid of) (.+?)(?: (?:again|now|please|pls))*\W*$/i;

/** "Protect PDF" is also called "protect". */
const callsOf = (name: string): string[] => [name, name.replace(/\b(?:pdfs?|pages?)\b/g, '').trim()];

/** The kinds of the steps that shall go, where a text says nothing else and calls them as the screen does. */
export function removalsIn(text: string, draft: Draft): string[] {
  const [, list = ''] = ONLY_REMOVES.exec(text.toLowerCase()) ?? [];
  const ids = list.split(/, and |, | and | & /).map((each) => {
    const call = each.replace(/^(?:the|my|this|that) /, '').replace(/^steps? (?:no\.? |number |#)?| steps?$/g, '');
    const place = /\bsteps?\b/.test(list) ? placeOf(call) : undefined;
    if (place !== undefined) return draft.ids.at(place);
    return draft.ids.find((id) => call !== '' && callsOf(draft.nameOf(id).toLowerCase()).includes(call));
  });
  // Which of two alike is meant, their places tell.
  const isClear = ids.every((id) => id !== undefined && draft.ids.indexOf(id) === draft.indexOf(id));
  return isClear ? ids.map((id) => `remove ${id}`) : [];
}
