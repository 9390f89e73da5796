import { median } from '../../usual-values';
import { overlapAcross, widthOf } from '../../area';
import type { Area } from '../../area';
import { wordsIn } from '../texts/blocks';
import type { Figure, Row, Table } from '../texts/blocks';
import { withoutLeaders } from '../texts/leaders';
import { joinWords } from '../lines';
import type { PageContent } from '../pages/page-content';
import { PageReader } from './page-tree';
import type { Column } from './page-tree';
import { runningLines } from '../texts/running-lines';
import type { RunningLines } from '../texts/running-lines';
import { isOpen, isSmall } from '../tables/table-rows';
import { withWholeNumbers } from '../texts/whole-numbers';

type Sides = Pick<Area, 'x0' | 'x1'>;

export interface PageTree {
  content: PageContent;
  /** What returns on other pages. */
  running: RunningLines;
  /** From top to bottom, each with the columns that stand beside each other. */
  parts: Column[][];
  /** What lies behind all that. */
  ground: Figure | undefined;
  /** The page begins with the rest of the table before it, whose rows stand there. */
  isContinued: boolean;
}

export interface DocumentTree {
  pages: PageTree[];
  frames: PageFrames;
}

/** How far down a page a table reaches that goes on over it; a shorter one had room for more rows. */
const FULL = 0.7;

/** The pages as one document: tables that go on over several are whole. */
export function documentTree(found: readonly PageContent[]): DocumentTree {
  const numbered = withWholeNumbers(found.map(({ words }) => withoutLeaders(words)));
  const contents = found.map((page, index) => ({ ...page, words: numbered[index] ?? [] }));
  const readers = contents.map((page) => new PageReader(page));
  const running = runningLines(readers.map((reader) => reader.rest));
  readers.forEach((reader, index) => reader.leaveOut(running[index] as RunningLines));
  const frames = pageFrames(
    readers.map(({ area }) => area),
    contents.map(({ upright }) => upright.width),
  );
  /** The table at the end of the page before, which may go on here. */
  let open: Table | undefined;
  const pages = readers.map((reader, index): PageTree => {
    const content = contents[index] as PageContent;
    const lines = running[index] as RunningLines;
    const parts = reader.parts(frames.frames[index] ?? { x0: 0, x1: content.upright.width });
    const [first] = parts[0]?.[0]?.blocks ?? [];
    const isContinued = !!open && first?.kind === 'table' && goesOn(open, first);
    if (open && isContinued) {
      const rows = withoutHead(first.rows, open.rows);
      open.hasHeadOnce ||= rows.length === first.rows.length;
      open.rows.push(...withRest(open.rows, rows));
      parts[0]?.[0]?.blocks.shift();
    }
    const last = parts.at(-1)?.at(-1)?.blocks.at(-1);
    // The whole page may have been rows of one table.
    if (last?.kind === 'table' && !last.isLayout && last.y1 > content.upright.height * FULL) open = last;
    else if (last || !isContinued) open = undefined;
    return { content, running: lines, parts, ground: reader.ground, isContinued };
  });
  return { pages, frames };
}

/** Whether each column stands below the same one: what begins it may be shorter or longer than on the page before. */
function goesOn(table: Table, next: Table): boolean {
  const [above, below] = [table, next].map(({ columns, x1 }) =>
    columns.map((x0, index) => ({ x0, x1: columns[index + 1] ?? x1 })),
  ) as [Sides[], Sides[]];
  const isBelow = (column: Sides, other: Sides | undefined): boolean =>
    !!other && overlapAcross(column, other) > Math.min(widthOf(column), widthOf(other)) / 2;
  return above.length === below.length && above.length > 1 && below.every((side, index) => isBelow(side, above[index]));
}

/** The end of a page may cut a row: its texts go on in the first one of the next, which is left out here. */
function withRest(before: readonly Row[], rows: readonly Row[]): readonly Row[] {
  const last = before.at(-1)?.cells ?? [];
  const next = rows[0]?.cells ?? [];
  const filled = last.filter(({ blocks }) => blocks.length > 0);
  const goOn = next.flatMap(({ blocks }, at) => {
    const end = wordsIn(last[at]?.blocks ?? []).at(-1);
    const start = wordsIn(blocks)[0];
    return start ? [!!end && (isSmall(start) || isOpen(end))] : [];
  });
  const isRest = goOn.length > 0 && goOn.length < filled.length && goOn.every(Boolean);
  if (!isRest || last.length !== next.length) return rows;
  for (const [at, cell] of last.entries()) cell.blocks = [...cell.blocks, ...(next[at]?.blocks ?? [])];
  return rows.slice(1);
}

const contentOf = (row: Row | undefined): string =>
  (row?.cells ?? []).map((cell) => joinWords(wordsIn(cell.blocks))).join('\t');

/** A table repeats its head on each page; rows with the same figures as others are rows nevertheless, unless they are bold. */
function withoutHead(rows: readonly Row[], before: readonly Row[]): Row[] {
  const isBold = ({ cells }: Row): boolean =>
    wordsIn(cells.flatMap(({ blocks }) => blocks)).every(({ font }) => font.bold);
  const isHead = (row: Row): boolean => !/\d/.test(contentOf(row)) || isBold(row);
  const first = rows.findIndex((row, index) => !isHead(row) || contentOf(row) !== contentOf(before[index]));
  return first < 0 ? [] : rows.slice(first);
}

/** In points: what stands further out moves in. */
export const MIN_MARGIN = 24;

export interface PageFrames {
  /** Where each page has text, if it has any. */
  frames: readonly (Area | undefined)[];
  /** Where the text of most pages begins, and where that of a full page ends. */
  top: number;
  bottom: number;
}

/** Where text stands on each page that has any; on a page with little, its sides are those of its neighbours. */
export function pageFrames(areas: readonly (Area | undefined)[], widths: readonly number[]): PageFrames {
  const own = areas.map((area, index) => {
    const right = (widths[index] ?? 0) - MIN_MARGIN;
    const within = (x: number): number => Math.max(MIN_MARGIN, Math.min(right, x));
    return area && { ...area, x0: within(area.x0), x1: within(area.x1) };
  });
  const filled = own.filter((frame) => frame !== undefined);
  const usual = median(filled.map(widthOf));
  const left = median(filled.map(({ x0 }) => x0));
  const frames = own.map((frame, index) => {
    if (!frame || widthOf(frame) > usual * 0.95) return frame;
    const x0 = Math.min(frame.x0, left);
    return { ...frame, x0, x1: Math.max(frame.x1, Math.min(widths[index] ?? 0, x0 + usual)) };
  });
  return {
    frames,
    top: median(filled.map(({ y0 }) => y0)),
    bottom: filled.map(({ y1 }) => y1).sort((a, b) => b - a)[Math.floor(filled.length / 8)] ?? 0,
  };
}
