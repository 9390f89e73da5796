import { widthOf } from './area';
import type { Area } from './area';
import type { Line, Word } from './lines';

/** Whether a line ended because the next word had no room in this width; figures never go on below. */
export const wraps = (line: Area, next: Word | undefined, width: number): boolean =>
  !!next && /^\P{N}*\p{L}\P{N}*$/u.test(next.text) && widthOf(line) + widthOf(next) + next.size * 0.25 > width;

/** Whether most of the lines of a cell are one text; where each ends with a figure, they are entries. */
export function isRunning(lines: readonly Line[], width: number): boolean {
  if (lines.every(({ words }) => /\d$/.test(words.at(-1)?.text ?? ''))) return false;
  const count = lines.filter((line, index) => wraps(line, lines[index + 1]?.words[0], width)).length;
  return count > 0 && count >= (lines.length - 1) / 2;
}
