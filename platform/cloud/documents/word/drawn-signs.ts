import { heightOf, near, overlapDown, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import type { Rule } from '../reading/shapes';

/** In points: how large boxes to tick are. */
const [SMALLEST, LARGEST] = [6.5, 16];
/** Lines to write on are at least that long; a page with more of them is a drawing. */
const MIN_LINE = 40;
const MAX_LINES = 60;
/** From a line of text to the line that underlines it, in points. */
const UNDERLINE = 4;

/** The page with its boxes and circles to tick as signs in front of their texts. */
export const withTickBoxes = (page: PageContent): PageContent => ({
  ...page,
  words: [...page.words, ...tickBoxes(page)],
});

function tickBoxes({ drawings, across, words }: PageContent): Word[] {
  const squares = across.flatMap((top): Area[] => {
    const side = top.to - top.from;
    if (side < SMALLEST || side > LARGEST) return [];
    const isBottom = (other: Rule): boolean => near(other.at, top.at + side, 1.5) && near(other.from, top.from, 1.5);
    return across.some(isBottom) ? [{ x0: top.from, x1: top.to, y0: top.at, y1: top.at + side }] : [];
  });
  const isRound = (area: Area): boolean =>
    widthOf(area) > SMALLEST && widthOf(area) < LARGEST && near(widthOf(area), heightOf(area), 1);
  return [
    ...squares.map((area) => ({ area, text: '☐' })),
    ...drawings.filter(isRound).map((area) => ({ area, text: '◯' })),
  ].flatMap(({ area, text }) => {
    const word = words.find(
      (other) =>
        overlapDown(other, area) > 0.5 * heightOf(area) && other.x0 > area.x0 && other.x0 - area.x1 < 2 * other.size,
    );
    return word ? [{ ...word, ...area, y0: word.y0, y1: word.y1, text, isJoined: false }] : [];
  });
}

/** The lines to write on, and those that part a text; what only underlines words is none of them. */
export function drawnLines({ across, bars }: PageContent, words: readonly Word[], taken: readonly Area[]): Area[] {
  const isFree = ({ from, to, at }: Rule): boolean =>
    to - from > MIN_LINE &&
    !taken.some((area) => at > area.y0 - 3 && at < area.y1 + 3 && to > area.x0 && from < area.x1);
  const isUnderline = ({ from, to, at }: Rule): boolean => {
    const above = words.filter((word) => {
      const foot = word.base ?? word.y1;
      return at > foot - word.size * 0.5 && at < foot + UNDERLINE && word.x0 > from - 2 && word.x1 < to + 2;
    });
    return above.some((word) => to - word.x1 < word.size);
  };
  // Grounds of lines of code and the like stand beside each other.
  const isSide = ({ from, to, at }: Rule): boolean =>
    bars.some((bar) => {
      const middle = (from + to) / 2;
      return bar.x0 < middle && bar.x1 > middle && (near(at, bar.y0, 1.5) || near(at, bar.y1, 1.5));
    });
  const lines = across.filter((rule) => isFree(rule) && !isUnderline(rule) && !isSide(rule));
  return lines.length > MAX_LINES ? [] : lines.map(({ from, to, at }) => ({ x0: from, x1: to, y0: at, y1: at }));
}
