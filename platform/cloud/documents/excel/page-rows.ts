import { around, overlapAcross, overlapDown, heightOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { linesOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { byColumn } from '../reading/tables';
import type { Table } from '../reading/tables';

/** The words of each cell; a line of text has a single one, unless it consists of things that stand apart. */
export interface SheetRow {
  cells: Word[][];
  /** The table that the row belongs to. */
  table?: Table;
}

interface Block extends Area {
  rows: SheetRow[];
}

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
const LEADER = /^[.…·_]+$/;

/** Tables as they are, and between them the lines of text, one column of the page after the other. */
export function pageRows({ tables, text, labels, columns }: BodyPage): SheetRow[] {
  const places = columns.length > 0 ? columns : [around([...tables, ...labels])];
  const tablesIn = byColumn(tables, places);
  return byColumn([...text, ...labels], places).flatMap((words, column) => {
    const blocks = [
      ...(tablesIn[column] ?? []).map((table): Block => ({ ...areaOf(table), rows: rowsOf(table) })),
      ...linesOf(words).map((line): Block => ({ ...areaOf(line), rows: [lineRow(line)] })),
    ];
    return besideEachOther(blocks.sort((a, b) => a.y0 - b.y0)).flatMap(({ rows }) => rows);
  });
}

const rowsOf = (table: Table): SheetRow[] => table.rows.map((cells) => ({ cells, table }));
const areaOf = (area: Area): Area => around([area]);

export function lineRow({ words }: Line): SheetRow {
  const cells: Word[][] = [];
  let last: Word | undefined;
  for (const word of words) {
    // Dots that lead to a number at the right side are a gap.
    if (LEADER.test(word.text) && words.length > 1) continue;
    if (last && word.x0 - last.x1 < last.size * APART) cells.at(-1)?.push(word);
    else cells.push([word]);
    last = word;
  }
  return { cells };
}

/** A table to the right of another stands there in the sheet as well, with an empty column between them. */
function besideEachOther(blocks: readonly Block[]): Block[] {
  const result: Block[] = [];
  for (const block of blocks) {
    const left = result.at(-1);
    const isBeside =
      left?.rows[0]?.table &&
      block.rows[0]?.table &&
      overlapAcross(left, block) < 0 &&
      overlapDown(left, block) > Math.min(heightOf(left), heightOf(block)) / 2;
    if (!left || !isBeside) result.push(block);
    else result.splice(-1, 1, left.x0 < block.x0 ? beside(left, block) : beside(block, left));
  }
  return result;
}

function beside(left: Block, right: Block): Block {
  const width = Math.max(...left.rows.map(({ cells }) => cells.length)) + 1;
  const rows = Array.from({ length: Math.max(left.rows.length, right.rows.length) }, (_, index): SheetRow => {
    const [row, other] = [left.rows[index], right.rows[index]];
    const table = row?.table ?? other?.table;
    const cells = row?.cells ?? [];
    const room = Array.from({ length: width - cells.length }, (): Word[] => []);
    return { ...(table && { table }), cells: other ? [...cells, ...room, ...other.cells] : cells };
  });
  return { ...around([left, right]), rows };
}
