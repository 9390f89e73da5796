import { holds, near } from './area';
import { textOf } from './lines';
import type { PageContent } from './page-content';
import { runningLines, without } from './running-lines';
import type { RunningLines } from './running-lines';
import { tablesOf } from './tables';
import type { Rows, Table } from './tables';

export interface BodyPage {
  /** Without the lines that return on each page, and without the rows that now stand at an earlier page's table. */
  content: PageContent;
  tables: Table[];
  /** The page begins with the rest of the table before it. */
  isContinued: boolean;
}

/** The pages as one document: tables that go on over several are whole. */
export function documentBody(pages: readonly PageContent[]): { running: RunningLines[]; body: BodyPage[] } {
  const running = runningLines(pages);
  const body: BodyPage[] = [];
  /** The table at the end of the page before, which may go on here. */
  let open: Table | undefined;
  pages.forEach((page, index) => {
    const content = without(page, [...(running[index]?.head ?? []), ...(running[index]?.foot ?? [])]);
    const tables = tablesOf(content);
    const text = content.words.filter((word) => !tables.some((table) => holds(table, word)));
    const [first] = tables;
    const last = tables.at(-1);
    const isContinued = !!open && !!first && !text.some((word) => word.y1 < first.y0) && goesOn(open, first);
    if (open && first && isContinued) {
      open.rows.push(...withoutHead(first.rows, open.rows));
      body.push({ content: without(content, [first]), tables: tables.slice(1), isContinued });
    } else body.push({ content, tables, isContinued });
    if (!last || text.some((word) => word.y0 > last.y1)) open = undefined;
    else if (!isContinued || tables.length > 1) open = last;
  });
  return { running, body };
}

const goesOn = (table: Table, next: Table): boolean =>
  table.columns.length === next.columns.length && near(table.x0, next.x0, 15) && near(table.x1, next.x1, 15);

/** A table repeats its head on each page. */
function withoutHead(rows: Rows, before: Rows): Rows {
  const contentOf = (row: Rows[number] | undefined): string => (row ?? []).map(textOf).join('\t');
  const repeated = rows.findIndex((row, index) => contentOf(row) !== contentOf(before[index]));
  return repeated < 0 ? [] : rows.slice(repeated);
}
