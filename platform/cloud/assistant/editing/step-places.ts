import type { Draft } from '../draft';
import { placeOf } from '../reading/page-numbers';

/** "One step at a time" names none. */
const STEPS = /\bsteps? (?:no\.? |number |#)?([\w, ]+)|\b(?!one\b|two\b|three\b)(\w+) step\b(?! \d)/i;
const REMOVES = /\b(?:no need|kick|take|throw|remove|delete|drop|skip|without|out|away|off|gone?)\b/i;
const [TO_FRONT, TO_END] = [/\b(?:first|start|beginning|front|top)\b/i, /\b(?:last|end)\b/i];

/** Takes out or moves steps that a text names by their places: "take steps 2 and 3 out", "step 3 should be first". */
export function placesIn(text: string, draft: Draft): boolean {
  const [all = '', list, one] = STEPS.exec(text) ?? [];
  const named = (list ?? one ?? '').toLowerCase().split(/,| and | to | /);
  const places: number[] = [];
  for (const word of named) {
    const place = placeOf(word.trim());
    if (place === undefined && word.trim()) break;
    if (place !== undefined) places.push(place === -1 ? draft.length - 1 : place);
  }
  const [first] = places;
  if (first === undefined || first >= draft.length) return false;
  const rest = text.replace(all, '').trim() || all;
  if (REMOVES.test(text)) draft.remove(...places);
  else if (TO_FRONT.test(rest)) draft.move(first, 0);
  else if (TO_END.test(rest)) draft.move(first, draft.length);
  else return false;
  return true;
}
