/*
 * Finds small squares made of lines and small round drawings, and adds a sign for each that has a
 * text to its right. Such a sign takes its lines out of the rules and reports its objects; without
 * a text, the lines stay.
 */
import { heightOf, holds, near, overlapDown, widthOf } from './area';
import type { Area } from './area';
import type { Word } from './lines';
import type { Rule, Shape, Shapes } from './shapes';
import { TICK_BOXES } from './tolerances';

type Boxes = Pick<Shapes, 'across' | 'down' | 'drawings'>;

/** Boxes and circles to tick as signs in front of their texts, and the lines that are left. */
export function withTickBoxes(
  words: readonly Word[],
  { across, down, drawings }: Boxes,
): Pick<Boxes, 'across' | 'down'> & { words: Word[]; objects: number[] } {
  const isSmall = (length: number): boolean => length > TICK_BOXES.smallest && length < TICK_BOXES.largest;
  const sides = across.filter(({ from, to }) => isSmall(to - from));
  const squares = sides.flatMap((top) => {
    const side = top.to - top.from;
    // A top 10 long at height 100 needs a line near 110 that begins at about the same x, both give
    // or take 1.5. The upright sides aren't looked at.
    const bottom = sides.find(({ at, from }) => near(at, top.at + side, 1.5) && near(from, top.from, 1.5));
    if (!bottom) return [];
    const box = { x0: top.from, x1: top.to, y0: top.at, y1: bottom.at };
    const marks = drawings.filter((drawing) => holds(box, drawing) && widthOf(drawing) <= side + 1);
    const objects = [top, bottom, ...marks].flatMap((part) => part.objects);
    return [{ text: marks.length > 0 ? '☒' : '☐', ...box, objects }];
  });
  // What is filled is an icon.
  const isCircle = ({ sides = 0, color }: Shape): boolean => sides > 1 && sides <= TICK_BOXES.mostArcs && !color;
  const circles = drawings
    .filter((area) => isCircle(area) && isSmall(widthOf(area)) && near(widthOf(area), heightOf(area), 1))
    .map((area) => ({ ...area, text: '◯' }));
  const ticks = [...squares, ...circles].flatMap(({ text, objects, x0, x1, ...box }) => {
    const area: Area = { x0, x1, ...box };
    // At size 10, a box that ends at 60 takes a word that begins before 80. The first match in the
    // given order counts, not the nearest.
    const word = words.find(
      (other) => overlapDown(other, area) > 0.5 * heightOf(area) && other.x0 > x0 && other.x0 - x1 < 2 * other.size,
    );
    // Height, size and font come from the word, so that the sign shares its line; just the sides
    // are those of the box.
    return word ? [{ objects, sign: { ...word, text, x0, x1, isJoined: false, line: undefined } }] : [];
  });
  const objects = new Set(ticks.flatMap((tick) => tick.objects));
  const isLeft = (rule: Rule): boolean => !rule.objects.every((object) => objects.has(object));
  return {
    words: [...words, ...ticks.map(({ sign }) => sign)],
    across: across.filter(isLeft),
    down: down.filter(isLeft),
    objects: [...objects],
  };
}
