import { around, holds } from '../reading/area';
import type { FigurePicture } from '../pictures/figure-pictures';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { textOf } from '../reading/lines';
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
} & ({ paragraph: Paragraph } | { table: Table } | { figure: FigurePicture; words: string } | { line: Area });

export interface Column extends Area {
  blocks: Block[];
}

export interface FilledPage extends Pick<BodyPage, 'content' | 'tables' | 'text' | 'labels' | 'parts'> {
  figures: readonly FigurePicture[];
}

/**
 * The parts of a page from top to bottom, each with its columns in the order of reading. `frame` is where the page's text
 * stands: a single column has its sides.
 */
export function partsOf({ content, text, labels, tables, figures, parts }: FilledPage, frame: Area): Column[][] {
  const lines = drawnLines(content, text, [...tables, ...figures]).filter(
    ({ y0 }) => y0 > frame.y0 && y0 < frame.y1 + MAX_BELOW,
  );
  const areas = parts.flat();
  const places = new Map<Area, Area | undefined>(
    [...text, ...tables, ...figures, ...lines].map((thing) => [thing, nearest(thing, areas)]),
  );
  let top = frame.y0;
  return parts.map((columns) => {
    const filled = columns.map((area) => {
      const isHere = (thing: Area): boolean => places.get(thing) === area;
      const sides = columns.length > 1 ? area : frame;
      const words = text.filter(isHere);
      const blocks = [
        ...paragraphsOf(words, { drawings: content.drawings, frame: sides }).map((paragraph) => ({
          area: around([paragraph]),
          paragraph,
        })),
        ...tables.filter(isHere).map((table) => ({ area: around([table]), table })),
        ...figures.filter(isHere).map((figure) => ({
          area: around([figure]),
          figure,
          words: textOf(labels.filter((label) => holds(figure, label))),
        })),
        ...lines.filter(isHere).map((line) => ({ area: line, line })),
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
