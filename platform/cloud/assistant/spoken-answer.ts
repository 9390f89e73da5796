import { ORDINALS } from './reading/pages';

/** How people take up what they are offered, instead of pressing its button. */
export const YES = /^\W*(?:yes|yeah|yep|yup|sure|ok(?:ay)?|please|do (?:it|that|so)|go ahead|add it|definitely)\b/i;
export const NO = /^\W*(?:no|nah|nope|not now|later|don['’]?t)(?:,? (?:thanks?|thank you|please|thx))?\W*$/i;
const ALL = /^\W*(?:all|both|everything|all of (?:them|it|these|those))\W*$/i;
const PLACE = new RegExp(`^\\W*(?:the )?(${ORDINALS.join('|')}|last)(?: (?:one|option|answer))?\\W*$`, 'i');

/** The places of the answers that a text picks; none when it says something of its own. */
export function placesPicked(text: string, count: number): number[] {
  if (ALL.test(text)) return [...Array(count).keys()];
  const word = PLACE.exec(text)?.[1]?.toLowerCase() ?? '';
  const place = word === 'last' ? count - 1 : ORDINALS.indexOf(word);
  return place === -1 || place >= count ? [] : [place];
}
