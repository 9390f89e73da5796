import { median } from '../usual-values';
import { around, near } from './area';
import type { Word } from './lines';

/** Fewer letters may also be signs in a formula. */
const FEWEST = 5;
/** Between two letters of a word that is set wide, in sizes of them; cells of a table are further apart. */
const MAX_GAP = 0.8;
/** How much wider the gap between two words is. */
const WIDER = 1.7;

/** Joins the letters of headings that are set wide. */
export function joinSpacedLetters(words: readonly Word[]): Word[] {
  const result: Word[] = [];
  let letters: Word[] = [];
  const finish = (): void => {
    result.push(...(letters.length < FEWEST ? letters : joined(letters)));
    letters = [];
  };
  for (const word of words) {
    const last = letters.at(-1);
    const isNext = last && near(word.y1, last.y1, 1) && word.x0 > last.x1 && word.x0 - last.x1 < MAX_GAP * word.size;
    if (!isNext) finish();
    if (/^\p{L}$/u.test(word.text)) letters.push(word);
    else {
      finish();
      result.push(word);
    }
  }
  finish();
  return result;
}

function joined(letters: readonly Word[]): Word[] {
  const gaps = letters.slice(1).map((word, index) => word.x0 - (letters[index]?.x1 ?? 0));
  const usual = median(gaps);
  const result: Word[] = [];
  letters.forEach((letter, index) => {
    const last = result.at(-1);
    if (last && (gaps[index - 1] ?? 0) < usual * WIDER) {
      Object.assign(last, around([last, letter]), { text: last.text + letter.text });
    } else result.push({ ...letter });
  });
  return result;
}
