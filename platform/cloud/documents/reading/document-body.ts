import { holds, near } from './area';
import { textOf } from './lines';
import type { Line, Word } from './lines';
import type { PageContent } from './page-content';
import { runningLines } from './running-lines';
import type { RunningLines } from './running-lines';
import { layoutOf } from './tables';
import type { Layout, Rows, Table } from './tables';
import { withWholeNumbers } from './whole-numbers';

/** Without the lines that return on each page, and without the rows that now stand at an earlier page's table. */
export interface BodyPage extends Layout {
  content: PageContent;
  /** The page begins with the rest of the table before it. */
  isContinued: boolean;
}

/** How far down a page a table reaches that goes on over it; a shorter one had room for more rows. */
const FULL = 0.7;

/** The pages as one document: tables that go on over several are whole. */
export function documentBody(found: readonly PageContent[]): { running: RunningLines[]; body: BodyPage[] } {
  const numbered = withWholeNumbers(found.map(({ words }) => words));
  const pages = found.map((page, index) => ({ ...page, words: numbered[index] ?? [] }));
  const running = runningLines(pages).map((lines, index) => besideTables(lines, pages[index]));
  /** The table at the end of the page before, which may go on here. */
  let open: Table | undefined;
  const body = pages.map((page, index): BodyPage => {
    const returning = new Set(wordsIn(running[index]));
    const content = { ...page, words: page.words.filter((word) => !returning.has(word)) };
    const { tables, ...rest } = layoutOf(content);
    const [first] = tables;
    const last = tables.at(-1);
    const isContinued = !!open && !!first && !rest.text.some((word) => word.y1 < first.y0) && goesOn(open, first);
    if (open && first && isContinued) {
      const rows = withoutHead(first.rows, open.rows);
      open.rows.push(...rows);
      if (first.heights) open.heights?.push(...first.heights.slice(first.rows.length - rows.length));
      else delete open.heights;
    }
    const isFull = !!last && last.y1 > page.upright.height * FULL && !rest.text.some((word) => word.y0 > last.y1);
    if (!isFull) open = undefined;
    else if (!isContinued || tables.length > 1) open = last;
    return { content, tables: isContinued ? tables.slice(1) : tables, ...rest, isContinued };
  });
  return { running, body };
}

const wordsIn = (lines: RunningLines | undefined): Word[] =>
  [...(lines?.head ?? []), ...(lines?.foot ?? [])].flatMap((line) => line.words);

/** The rows of a drawn table return with the whole of it, or they are none of the page's head and foot. */
function besideTables(lines: RunningLines, page: PageContent | undefined): RunningLines {
  const returning = new Set(wordsIn(lines));
  const tables = (page?.drawnTables ?? []).filter((table) =>
    page?.words.some((word) => !returning.has(word) && holds(table, word)),
  );
  const isBeside = (line: Line): boolean => !tables.some((table) => holds(table, line));
  return { ...lines, head: lines.head.filter(isBeside), foot: lines.foot.filter(isBeside) };
}

const goesOn = (table: Table, next: Table): boolean =>
  table.columns.length === next.columns.length &&
  near(table.x0, next.x0, 15) &&
  near(table.x1, next.x1, 15) &&
  !beginsAnew(table.rows, next.rows);

/** Bold heads that the table before doesn't have. */
const beginsAnew = ([head = [], second = []]: Rows, [next = [], below = []]: Rows): boolean =>
  [head, next].every(isBold) && ![second, below].some(isBold) && contentOf(head) !== contentOf(next);

const isBold = (row: Rows[number]): boolean => row.flat().every((word) => word.font.bold);

const contentOf = (row: Rows[number] | undefined): string => (row ?? []).map(textOf).join('\t');

/** A table repeats its head on each page; rows with the same figures as others are rows nevertheless. */
function withoutHead(rows: Rows, before: Rows): Rows {
  const isHead = (row: Rows[number]): boolean => isBold(row) || !row.flat().some((word) => /\d/.test(word.text));
  const first = rows.findIndex((row, index) => !isHead(row) || contentOf(row) !== contentOf(before[index]));
  return first < 0 ? [] : rows.slice(first);
}
