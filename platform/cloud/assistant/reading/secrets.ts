import type { Found } from '../meaning/places';

/** Letters with digits or signs among them, as in "Elm#4x"; "Weekend!!!" has none. */
const hasMixedSigns = (word: string): boolean => /\p{L}/u.test(word) && /\d|[!#$%&*_+=§@][^!?.]/.test(word);
/** Addresses and paper sizes. */
const ADDRESS = /[./@]\p{L}+$|^a\d$|^pdf/iu;

/** "Winter and then 2024" */
const GOES_ON = /^ (?:and|then|plus)\b[^.,;]*\d/i;

/** Whether a text has something like a password, or a part of one, that no setting has taken. */
export const hasSecretLeft = (text: string, used: readonly Found[]): boolean =>
  used.some(({ slot, end }) => slot.kind === 'code' && GOES_ON.test(text.slice(end, end + 30))) ||
  [...text.matchAll(/\S{4,}/g)].some(
    ({ 0: word, index }) =>
      hasMixedSigns(word) &&
      !ADDRESS.test(word) &&
      !used.some(({ start, end }) => start < index + word.length && index < end),
  );
