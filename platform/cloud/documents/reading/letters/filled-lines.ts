import { newWidth } from './letter-widths';
import { near, overlapAcross, widthOf } from '../../area';
import { isFigure } from '../lines';
import type { Word } from '../lines';

const LINE = /_{3,}$/;
/** In letter sizes: how far above or below such a line an answer stands, how far from its next word, and an amount from its end. */
const AWAY = 0.6;
const BLANK = 1;
const END = 1.5;

/** Answers that stand on a line of underscores become underlined words between what is left of it. */
export function withFilledLines(words: readonly Word[]): Word[] {
  const lines = words.filter(({ text }) => LINE.test(text));
  const answered = new Set<Word>();
  const isOn = (word: Word, line: Word, place: Pick<Word, 'x0' | 'x1'> = line): boolean =>
    overlapAcross(place, word) > widthOf(word) / 2 &&
    near(word.base ?? word.y1, line.base ?? line.y1, AWAY * line.size);
  const filled = words.flatMap((line) => {
    if (!lines.includes(line)) return [line];
    // The sum below a column has a double line.
    if (lines.some((other) => other.y0 < line.y0 && isOn(line, other))) return [];
    const strokes = LINE.exec(line.text)?.[0].length ?? 0;
    const label = line.text.slice(0, -strokes);
    const stroke = newWidth({ ...line, text: '_' }) ?? widthOf(line) / line.text.length;
    const place = { x0: label ? line.x1 - strokes * stroke : line.x0, x1: line.x1 };
    const answers = words
      .filter((word) => !lines.includes(word) && !answered.has(word) && isOn(word, line, place))
      .sort((a, b) => a.x0 - b.x0);
    if (answers.length === 0) return [line];
    const [amount] = answers.filter((word) => isFigure(word) && place.x1 - word.x1 < END * word.size);
    const parts: Word[] = label ? [{ ...line, text: label, x1: place.x0 }] : [];

    const addLine = (x0: number, x1: number): void => {
      const text = '_'.repeat(Math.max(0, Math.round((x1 - x0) / stroke)));
      if (text && !amount) parts.push({ ...line, text, x0, x1, isJoined: parts.length > 0 || line.isJoined === true });
    };
    let x = place.x0;
    for (const word of answers) {
      const isNext = x > place.x0 && word.x0 - x < BLANK * word.size;
      if (!isNext) addLine(x, word.x0);
      answered.add(word);
      // On the line, not raised above it.
      const { y0, y1, base = y1 } = line;
      const objects = [...(word.objects ?? []), ...(line.objects ?? [])];
      parts.push({ ...word, y0, y1, base, objects, line: 'under', isJoined: !isNext && parts.length > 0 });
      x = word.x1;
    }
    addLine(x, place.x1);
    return parts;
  });
  return filled.filter((word) => !answered.has(word));
}
