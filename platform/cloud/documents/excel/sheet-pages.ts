import { documentBody } from '../reading/document-body';
import { joinWords } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import type { FigurePicture } from '../pictures/figure-pictures';
import type { Notation } from './numbers';
import { lineRow, pageRows } from './page-rows';
import type { SheetRow } from './sheet-rows';

interface ExcelPage {
  content: PageContent;
  charts: FigurePicture[];
}

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  rows: SheetRow[];
  /** What stands below the text of its pages. */
  foot: SheetRow[];
}

export function sheetPages(pages: readonly ExcelPage[], notation: Notation): SheetPages[] {
  const { running, body } = documentBody(pages.map(({ content }) => content));
  const sheets: SheetPages[] = [];
  const said = new Set<string>();
  body.forEach((page, index) => {
    // What returns on each page is said once; the number of the page is the sheet's name.
    const isNew = ({ counted }: Pick<RunningLine, 'counted'>): boolean => {
      const text = joinWords(counted);
      return text !== PAGE && !said.has(text) && said.add(text).has(text);
    };
    const notes = page.notes.map((note) => ({ words: [note], counted: [note] }));
    const head = (running[index]?.head ?? []).filter(isNew).map(lineRow);
    const foot = [...(running[index]?.foot ?? []), ...notes].filter(isNew).map(lineRow);
    const rows = [...head, ...pageRows(page, pages[index]?.charts ?? [], notation)];
    const sheet = sheets.at(-1);
    if (sheet && page.isContinued) {
      for (const row of rows) sheet.rows.push(row);
      sheet.foot.push(...foot);
      sheet.lastPage = index + 1;
    } else if (rows.length + foot.length > 0) sheets.push({ firstPage: index + 1, lastPage: index + 1, rows, foot });
  });
  return sheets;
}
