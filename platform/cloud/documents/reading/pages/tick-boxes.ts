/*
 * Finds small squares and circles that stand in front of a word and turns each into a word of its
 * own that holds a box sign. Squares are put together from short level rules, circles come from
 * the drawings, and both then pass the same test for what lies in them and beside them. Letters
 * that served as ticks leave the words, and the new signs are appended at the end. Shapes used up
 * this way are handed back as taken.
 */
import { heightOf, holds, near, overlapDown, widthOf } from '../../area';
import type { Area } from '../../area';
import type { Word } from '../lines';
import type { Drawn, Rule, Shape, Shapes } from './shapes';
import { TICK_BOXES } from '../tolerances';
import type { Written } from './word-marks';

const WHITE = 'ffffff';
/** Letters that tick a box. */
const MARK = /^[✓-✘×xX●•■]$/u;

interface Box extends Area {
  signs: [open: string, ticked: string];
  objects: readonly number[];
}

/** Boxes and circles to tick as signs in front of their texts. */
export function withTickBoxes(words: readonly Word[], shapes: Shapes): Written {
  const { across, down, drawings } = shapes;
  const isSmall = (length: number): boolean => length > TICK_BOXES.smallest && length < TICK_BOXES.largest;
  const sides = across.filter(({ from, to }) => isSmall(to - from));
  const squares = sides.flatMap((top): Box[] => {
    const side = top.to - top.from;
    // A top at 100 from 50 to 60 has a side of 10, so its bottom must lie within about 2 of 110
    // and start near 50.
    const bottom = sides.find(({ at, from }) => near(at, top.at + side, side / 5) && near(from, top.from, 1.5));
    const area = { x0: top.from, x1: top.to, y0: top.at, y1: bottom?.at ?? 0 };
    const isSide = ({ at, from, to }: Rule): boolean =>
      (near(at, top.from, 1.5) || near(at, top.to, 1.5)) && near(from, area.y0, 1.5) && near(to, area.y1, 1.5);
    const lines = bottom ? [top, bottom, ...down.filter(isSide)] : [];
    return bottom ? [{ ...area, signs: ['☐', '☒'], objects: lines.flatMap(({ objects }) => objects) }] : [];
  });
  // What is filled is an icon, or the mark of a circle; what lies on a larger drawing is a part of it.
  const isCircle = ({ sides: arcs = 0, color }: Shape): boolean => arcs > 1 && arcs <= TICK_BOXES.mostArcs && !color;
  // The extra 1 keeps a circle from counting as a part of itself.
  const isPart = (area: Shape): boolean =>
    drawings.some((other) => widthOf(other) > widthOf(area) + 1 && holds(other, area));
  const circles = drawings
    .filter((area) => isCircle(area) && isSmall(widthOf(area)) && near(widthOf(area), heightOf(area), 1))
    .filter((area) => !isPart(area))
    .map((area): Box => ({ ...area, signs: ['◯', '◉'] }));
  const ticks = [...squares, ...circles].flatMap(({ signs: [open, ticked], objects, ...box }) => {
    // What is white lies behind the box.
    const marks = drawings.filter(
      (mark) =>
        mark.color !== WHITE &&
        !mark.objects.some((each) => objects.includes(each)) &&
        holds(box, mark) &&
        widthOf(mark) <= widthOf(box) + 1,
    );
    const { x0, x1 } = box;
    const letters = words.filter((word) => MARK.test(word.text) && holds(box, word));
    // A letter in a frame, or in the circle of “©”.
    if (words.some((other) => !letters.includes(other) && holds(box, other))) return [];
    // With a box that ends at 60 and words of size 10, the text must begin before 80. Without such
    // a word the box gives no sign and its shapes stay.
    const word = words.find(
      (other) =>
        !letters.includes(other) &&
        overlapDown(other, box) > 0.5 * heightOf(box) &&
        other.x0 > x0 &&
        other.x0 - x1 < 2 * other.size,
    );
    const text = marks.length + letters.length > 0 ? ticked : open;
    const drawn = [...objects, ...marks.flatMap((mark) => mark.objects)];
    // The sign copies its neighbour, so it shares that word's height and size, and only its width
    // is the box's.
    return word
      ? [{ objects: drawn, letters, sign: { ...word, text, x0, x1, isJoined: false, line: undefined, objects: [] } }]
      : [];
  });
  const objects = new Set(ticks.flatMap((tick) => tick.objects));
  // A rule joined from several objects stays unless all of them belong to boxes.
  const taken = Object.values(shapes).flatMap((drawn: Drawn[]) =>
    drawn.filter((each) => each.objects.every((object) => objects.has(object))),
  );
  const marks = new Set(ticks.flatMap(({ letters }) => letters));
  return {
    words: [...words.filter((word) => !marks.has(word)), ...ticks.map(({ sign }) => sign)],
    taken: new Set(taken),
  };
}
