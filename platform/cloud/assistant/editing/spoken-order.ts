import { POSSIBLE } from '../certainty';
import { read } from '../meaning/reader';

/** "Before it does anything else" */
const BEFORE_ALL =
  /\b(?:at the (?:very )?(?:start|beginning)|(?:before|ahead of) (?:\w+ ){0,3}(?:all|anything|everything|the others?)(?: else)?)\b/gi;
/** "First ocr, then black out the names", but not "first, ocr" */
const BORDER = /(?<!\bfirst)[,.;:!?\n]+(?=\s|$)|\s(?=(?:and|but|then|before|after|once)\s)|\s[&+]\s/i;
/** "The first" is a page, or somebody. */
const FIRST = /(?<!\bthe )\bfirst\b(?! (?:\w+ )?pages?\b)/i;
const LAST = /\b(?:finally|lastly|last of all|(?<!pages? )(?:at|to) the (?:very )?end)\b/i;

/** When each step is to happen, as a text tells it. */
export interface SpokenOrder {
  /** Undefined for a step that the text doesn't name; below 0 for what comes before all others. */
  readonly placeOf: (id: string) => number | undefined;
  /** Whether it says more than "this and that". */
  readonly isExplicit: boolean;
}

/** Steps happen in the order in which they are named, unless a text says otherwise: "black out the names after the ocr". */
export function spokenOrderIn(text: string): SpokenOrder {
  const clauses = text
    .replace(BEFORE_ALL, 'first')
    .split(BORDER)
    .map((clause, index, { length }) => {
      const [, turned] = /^\s*(?:and |but |then )*(before|after|once)\b/i.exec(clause) ?? [];
      // "Before you merge them, …" and "… after the ocr"
      const isTurned = turned !== undefined && (turned.toLowerCase() === 'before') === (index === 0);
      const place = isTurned ? (index === 0 ? 1.5 : index - 1.5) : index;
      return {
        readings: read(clause, {}),
        place: FIRST.test(clause) ? place - 2 * length : LAST.test(clause) ? place + 2 * length : place,
      };
    });
  return {
    placeOf: (id) => {
      const chances = clauses.map(({ readings }) => readings.get(`add ${id}`) ?? 0);
      const most = Math.max(...chances);
      return most > POSSIBLE ? clauses[chances.indexOf(most)]?.place : undefined;
    },
    isExplicit: FIRST.test(text) || LAST.test(text) || /\b(?:then|before|after(?:wards)?|once)\b/i.test(text),
  };
}
