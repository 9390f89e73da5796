import { isEveryday } from '../meaning/everyday';
import type { Found } from '../meaning/places';

/** "Oberkirchen", "Dufour & Fils": words in capitals within a sentence. */
const NAMES = /(?<=[\p{L}\d,;] )\p{Lu}[\p{L}'’-]+(?: (?:& )?\p{Lu}[\p{L}'’-]+)*/gu;

/** The names in a text that no setting has taken. */
export const namesLeft = (text: string, used: readonly Found[]): string[] =>
  [...text.matchAll(NAMES)].flatMap(({ 0: name, index }) =>
    name.split(/ (?:& )?/).some(isEveryday) || used.some(({ start, end }) => start < index + name.length && index < end)
      ? []
      : name,
  );
