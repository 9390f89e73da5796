import { around, heightOf, holds, overlapAcross, overlapDown } from '../reading/area';
import type { FigurePicture } from '../pictures/figure-pictures';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { textOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';
import type { Table } from '../reading/tables';
import { drawnLines } from './drawn-signs';

/** In points: a line further below the text belongs to the foot of the page. */
const MAX_BELOW = 8;

/** Something that stands in a column. */
export type Block = {
  area: Area;
  /** The white above it, in points (less than none where the boxes of lines overlap), and the sides of its column. */
  gap: number;
  left: number;
  right: number;
} & (
  | { paragraph: Paragraph }
  | { table: Table; lines: readonly Area[] }
  | { figure: FigurePicture; words: string; beside?: Beside }
  | { line: Area }
  | { turned: Word }
);

/** Whether it takes room in its column, as texts that run up or down don't. */
export const isLevel = (block: Block): boolean => !('turned' in block);

/** A figure with text or a table beside it hangs at the head of these. */
export interface Beside {
  /** How far below it stands, in points. */
  down: number;
  /** Whether the others keep clear of it by themselves: tables, and text on its right, which is indented. */
  isClear: boolean;
}

export interface Column extends Area {
  blocks: Block[];
}

export interface FilledPage extends Pick<BodyPage, 'content' | 'tables' | 'text' | 'labels' | 'notes' | 'parts'> {
  figures: readonly FigurePicture[];
}

/**
 * The parts of a page from top to bottom, each with its columns in the order of reading. `frame` is where the page's text
 * stands: a single column has its sides.
 */
export function partsOf(page: FilledPage, frame: Area): Column[][] {
  const { content, text, labels, notes, tables, figures } = page;
  // A page may hold nothing but a text that runs aslant.
  const parts = page.parts.length > 0 || notes.length === 0 ? page.parts : [[around(notes)]];
  const open = tables.filter((table) => !table.isRuled);
  const words = [...text, ...open.flatMap((table) => table.rows.flat(2))];
  const drawn = drawnLines(content, words, [...tables.filter((table) => table.isRuled), ...figures]).filter(
    ({ y0 }) => y0 > frame.y0 && y0 < frame.y1 + MAX_BELOW,
  );
  const lines = drawn.filter((line) => !open.some((table) => holds(table, line)));
  const areas = parts.flat();
  const places = new Map<Area, Area | undefined>(
    [...text, ...tables, ...figures, ...lines, ...notes].map((thing) => [thing, nearest(thing, areas)]),
  );
  let top = frame.y0;
  return parts.map((columns) => {
    const filled = columns.map((area) => {
      const isHere = (thing: Area): boolean => places.get(thing) === area;
      const sides = columns.length > 1 ? area : frame;
      const things = [
        ...paragraphsOf(text.filter(isHere), { drawings: content.drawings, frame: sides }).map((paragraph) => ({
          area: around([paragraph]),
          paragraph,
        })),
        ...tables.filter(isHere).map((table) => ({
          area: around([table]),
          table,
          lines: drawn.filter((line) => !table.isRuled && holds(table, line)),
        })),
        ...figures.filter(isHere).map((figure) => ({
          area: around([figure]),
          figure,
          words: textOf(labels.filter((label) => holds(figure, label))),
        })),
        ...lines.filter(isHere).map((line) => ({ area: line, line })),
      ];
      const blocks = [
        ...things.map((thing) => ('figure' in thing ? hanging(thing, things) : thing)),
        ...notes.filter(isHere).map((turned) => ({ area: middleOf(turned), turned })),
      ].sort((a, b) => a.area.y0 - b.area.y0);
      return {
        ...area,
        x0: sides.x0,
        x1: sides.x1,
        blocks: blocks.map((block, index): Block => {
          const above = index > 0 ? Math.max(...blocks.slice(0, index).map((other) => other.area.y1)) : top;
          return { ...block, left: sides.x0, right: sides.x1, gap: block.area.y0 - above };
        }),
      };
    });
    top = Math.max(...columns.map((column) => column.y1));
    return filled;
  });
}

/** It moves with the text beside it. */
function middleOf({ x0, x1, y0, y1 }: Area): Area {
  const middle = (y0 + y1) / 2;
  return { x0, x1, y0: middle, y1: middle };
}

type Placed = { area: Area };

function hanging<T extends Placed>(figure: T, all: readonly (Placed & object)[]): T & { beside?: Beside } {
  const { area } = figure;
  const others = all.filter(
    (other) =>
      !('figure' in other) &&
      overlapAcross(other.area, area) <= 0 &&
      overlapDown(other.area, area) > Math.min(heightOf(other.area), heightOf(area)) * 0.5,
  );
  if (others.length === 0) return figure;
  const top = Math.min(...others.map((other) => other.area.y0));
  const isClear = others.some((other) => 'table' in other) || others.every((other) => other.area.x0 >= area.x1);
  const beside = { down: Math.max(0, area.y0 - top), isClear };
  return { ...figure, beside, area: { ...area, y0: top - 0.1, y1: top - 0.1 } };
}

/** Everything belongs to an area, also what lies between two of them: nothing gets lost. */
function nearest(thing: Area, areas: readonly Area[]): Area | undefined {
  const [x, y] = [(thing.x0 + thing.x1) / 2, (thing.y0 + thing.y1) / 2];
  const distance = (area: Area): number =>
    Math.max(0, area.x0 - x, x - area.x1) + Math.max(0, area.y0 - y, y - area.y1);
  return areas.reduce<Area | undefined>(
    (best, area) => (best && distance(best) <= distance(area) ? best : area),
    undefined,
  );
}
