import { OBJECT } from '../page-objects';
import type { PageObject } from '../page-objects';
import { near, overlapAcross, overlapDown } from '../area';
import type { Area } from '../area';
import { withCells, wordsIn } from '../reading/texts/blocks';
import type { Cell } from '../reading/texts/blocks';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/pages/page-content';
import { levelArea, uprightArea } from '../reading/pages/shapes';
import type { Rule } from '../reading/pages/shapes';
import type { TextBox } from './text-boxes';

/** In points: how far the lines around a table reach out of it. */
const BORDER = 2;

/**
 * Tables have the lines and grounds that nothing else is drawn with or on; of all others, these stay in the picture behind
 * them. Answers what draws the former as well; `shown` is all that the picture may show.
 */
export function withOwnLines(
  boxes: readonly TextBox[],
  { upright, across, down, grounds, pictures, drawings }: PageContent,
  objects: readonly PageObject[],
  shown: ReadonlySet<number>,
): { boxes: TextBox[]; drawn: number[] } {
  const numbersOf = (shapes: readonly { objects: readonly number[] }[]) =>
    new Set(shapes.flatMap((shape) => shape.objects));
  const lines = numbersOf([...across, ...down, ...grounds]);
  const others = numbersOf([...pictures, ...drawings]);
  const things = objects.map(({ type, bounds }, index) => ({
    index,
    isLine: lines.has(index),
    isOther: others.has(index) || (type === OBJECT.text && shown.has(index)),
    ...upright.toArea(bounds),
  }));
  const drawn: number[] = [];
  const own = boxes.map((box): TextBox => {
    const [table] = box;
    if (table?.kind !== 'table') return box;
    const { x0, x1, y0, y1 } = table;
    const inner = { x0: x0 + BORDER, x1: x1 - BORDER, y0: y0 + BORDER, y1: y1 - BORDER };
    const inside = things.filter((thing) => isWithin(thing, table));
    const isOn = (thing: Area): boolean => overlapAcross(inner, thing) >= 0 && overlapDown(inner, thing) >= 0;
    // A line at which no cell ends is none of the table's.
    const isLoose = (rules: readonly Rule[], areaOf: (rule: Rule) => Area, edges: readonly number[]): boolean =>
      rules.some((rule) => isOn(areaOf(rule)) && !edges.some((edge) => near(edge, rule.at, BORDER)));
    // A word that stands on another ground than its cell has a cell of its own.
    const cells = table.rows.flatMap((row) => row.cells);
    const isOdd = ({ ground, isMarked }: Word, cell: Cell): boolean => !!ground && !isMarked && ground !== cell.ground;
    const hasLines = cells.some(({ strokes, ground }) => ground ?? Object.keys(strokes).length > 0);
    if (
      !hasLines ||
      cells.some((cell) => wordsIn(cell.blocks).some((word) => isOdd(word, cell))) ||
      isLoose(across, levelArea, [y1, ...table.rows.map((row) => row.y0)]) ||
      isLoose(down, uprightArea, [x1, ...table.columns]) ||
      things.some((thing) => isOn(thing) && (thing.isOther || (thing.isLine && !inside.includes(thing))))
    )
      return [withCells(table, (cell) => ({ ...cell, strokes: {}, ground: undefined }))];
    drawn.push(...inside.filter(({ isLine }) => isLine).map(({ index }) => index));
    return box;
  });
  return { boxes: own, drawn };
}

const isWithin = (thing: Area, { x0, y0, x1, y1 }: Area): boolean =>
  thing.x0 > x0 - BORDER && thing.y0 > y0 - BORDER && thing.x1 < x1 + BORDER && thing.y1 < y1 + BORDER;
