import type { FigurePicture } from '../pictures/figure-pictures';
import type { Figure } from '../reading/blocks';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import { columnsFor, sheetColumns } from './sheet-columns';
import type { Sides } from './sheet-columns';
import { PLAIN, lineRow, picturesOf, rowsBeside } from './sheet-rows';
import type { SheetRow } from './sheet-rows';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  columns: Sides[];
  rows: SheetRow[];
}

export function sheetPages(
  { pages, frames }: DocumentTree,
  pictures: ReadonlyMap<Figure, FigurePicture>,
): SheetPages[] {
  const said = new Set<string>();
  // What returns on each page is said once; the number of the page is the sheet's name.
  const isNew = ({ counted }: RunningLine): boolean => {
    const text = joinWords(counted);
    return text !== PAGE && !said.has(text) && said.add(text).has(text);
  };
  const starts = pages.flatMap(({ isContinued }, index) => (isContinued ? [] : [index]));
  return starts.flatMap((start, at): SheetPages[] => {
    const own = pages.slice(start, starts[at + 1]);
    const blocks = own.flatMap(({ parts }) => parts.flat().flatMap((column) => column.blocks));
    const columns = sheetColumns(blocks, frames.frames[start] ?? { x0: 0, x1: 0 });
    const context = { columns, pictures, grounds: own.flatMap(({ content }) => content.grounds) };
    const linesOf = (side: 'head' | 'foot'): SheetRow[] =>
      own.flatMap(({ running }) => running[side].filter(isNew).map(({ words }) => lineRow(words, context)));
    const text = own.flatMap(({ ground, parts }) => {
      const found = parts.flatMap((columns) => rowsBeside(columns, context));
      for (const picture of ground ? picturesOf([ground], context) : []) {
        const row = found.findLast(({ y0 }) => y0 <= picture.y0) ?? found[0];
        row?.cells.push({ ...PLAIN, column: columnsFor([picture], context)[0] ?? 0, pictures: [picture] });
      }
      return found;
    });
    const rows = [...linesOf('head'), ...text, ...linesOf('foot')];
    return rows.length > 0 ? [{ firstPage: start + 1, lastPage: start + own.length, columns, rows }] : [];
  });
}
