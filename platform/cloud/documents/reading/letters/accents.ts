import type { Box, Character } from '../../pdfium';

/** Accents that older typesetters draw apart from their letters, with the sign that makes one letter of both. */
const MARKS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...{ '`': '\u0300', '´': '\u0301', ˆ: '\u0302', '˜': '\u0303', '¯': '\u0304', '˘': '\u0306', '˙': '\u0307' },
    ...{ '¨': '\u0308', '˚': '\u030A', '˝': '\u030B', ˇ: '\u030C', '¸': '\u0327', '˛': '\u0328' },
  }),
);
/** The library may put an accent at the end of its line: how many characters away its letter is at most. */
const REACH = 150;

/** The letters as one reads them: “é” instead of “´” and “e” at one place. */
export function withAccents(characters: readonly Character[]): Character[] {
  const changed = new Map<Character, Character | undefined>();
  characters.forEach((accent, at) => {
    const mark = MARKS.get(accent.text);
    if (!mark) return;
    const near = characters.slice(Math.max(0, at - REACH), at + REACH + 1);
    // The letter in the line above may be as close.
    const [found] = near
      .map((letter) => ({ letter, text: withMark(letter.text, mark), distance: distanceTo(accent, letter) }))
      .filter(({ text, distance }) => text && distance < Infinity)
      .sort((a, b) => a.distance - b.distance);
    if (!found) return;
    const { letter, text } = found;
    changed.set(letter, { ...letter, text, accent: accent.index }).set(accent, undefined);
  });
  if (changed.size === 0) return [...characters];
  return characters.flatMap((character) => (changed.has(character) ? (changed.get(character) ?? []) : character));
}

/** Both as one letter; empty where there is none. */
function withMark(letter: string, mark: string): string {
  const text = /^\p{L}$/u.test(letter) ? (letter.replace('ı', 'i') + mark).normalize('NFC') : '';
  return text.length === 1 ? text : '';
}

const heightOf = ([, bottom, , top]: Box): number => top - bottom;

/** How far up or down a letter is that shares its middle with the accent; infinite where it's further away than a letter. */
function distanceTo({ ink, angle }: Character, letter: Character): number {
  const [left, bottom, right, top] = ink;
  const [l, b, r, t] = letter.ink;
  const x = (left + right - l - r) / 2;
  const y = (bottom + top - b - t) / 2;
  const along = x * Math.cos(angle) + y * Math.sin(angle);
  const up = Math.abs(y * Math.cos(angle) - x * Math.sin(angle));
  return Math.abs(along) < 0.15 * heightOf(letter.box) && up < 0.7 * heightOf(letter.box) ? up : Infinity;
}
