import type { PageTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import type { Line } from '../reading/lines';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import { lineRow, sheetRows } from './sheet-rows';
import type { SheetContext, SheetRow } from './sheet-rows';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  rows: SheetRow[];
  /** What stands below the text of its pages. */
  foot: SheetRow[];
}

export function sheetPages(pages: readonly PageTree[], context: SheetContext): SheetPages[] {
  const sheets: SheetPages[] = [];
  const said = new Set<string>();
  // What returns on each page is said once; the number of the page is the sheet's name.
  const isNew = ({ counted }: RunningLine): boolean => {
    const text = joinWords(counted);
    return text !== PAGE && !said.has(text) && said.add(text).has(text);
  };
  const rowOf = ({ words }: Line): SheetRow => lineRow(words);
  pages.forEach(({ running, parts, isContinued }, index) => {
    const foot = running.foot.filter(isNew).map(rowOf);
    const text = parts.flat().flatMap(({ blocks }) => sheetRows(blocks, context));
    const rows = [...running.head.filter(isNew).map(rowOf), ...text];
    const sheet = sheets.at(-1);
    if (sheet && isContinued) {
      for (const row of rows) sheet.rows.push(row);
      sheet.foot.push(...foot);
      sheet.lastPage = index + 1;
    } else if (rows.length + foot.length > 0) sheets.push({ firstPage: index + 1, lastPage: index + 1, rows, foot });
  });
  return sheets;
}
