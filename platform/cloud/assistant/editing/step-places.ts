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
