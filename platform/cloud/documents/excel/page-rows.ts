import { around, heightOf, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { linesOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { byColumn } from '../reading/tables';
import type { Table } from '../reading/tables';
import { headRows } from './heads';
import type { Notation } from './numbers';

export interface SheetCell {
  words: Word[];
  /** What the cell is in a table. */
  kind?: 'head' | 'body';
  isRuled?: boolean;
}

/** A line of text is a single cell, unless it consists of things that stand apart. */
export type SheetRow = SheetCell[];

interface Block extends Area {
  rows: SheetRow[];
  isTable?: boolean;
}

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
const ROOM = 0.8;
const LEADER = /^[.…·_]+$/;

/** Tables as they are, and between them the lines of text, one column of the page after the other. */
export function pageRows({ tables, text, labels, columns }: BodyPage, notation: Notation): SheetRow[] {
  const places = columns.length > 0 ? columns : [around([...tables, ...labels])];
  const [tablesIn, labelsIn] = [byColumn(tables, places), byColumn(labels, places)];
  return byColumn(text, places).flatMap((words, column) => {
    const lines = [...linesOf(words), ...linesOf(labelsIn[column] ?? [])];
    const blocks = [
      ...(tablesIn[column] ?? []).map((table) => tableBlock(table, notation)),
      ...lines.map((line): Block => ({ ...around([line]), rows: [lineRow(line)] })),
    ];
    return besideEachOther(blocks.sort((a, b) => a.y0 - b.y0)).flatMap((block, index, all) =>
      isApart(all[index - 1], block) ? [[], ...block.rows] : block.rows,
    );
  });
}

/** Where the page has room for a line, the sheet has an empty row. */
function isApart(above: Block | undefined, block: Block): boolean {
  const [word] = block.rows.flat().flatMap((cell) => cell.words);
  return !!above && !!word && block.y0 - above.y1 > word.size * ROOM;
}

function tableBlock(table: Table, notation: Notation): Block {
  const heads = headRows(table, notation);
  const rows = table.rows.map((row, index) =>
    row.map((words): SheetCell => ({ words, kind: index < heads ? 'head' : 'body', isRuled: table.isRuled })),
  );
  return { ...around([table]), rows, isTable: true };
}

export function lineRow({ words }: Line): SheetRow {
  const cells: SheetCell[] = [];
  let last: Word | undefined;
  for (const word of words) {
    // Dots that lead to a number at the right side are a gap.
    if (LEADER.test(word.text) && words.length > 1) continue;
    if (last && word.x0 - last.x1 < last.size * APART) cells.at(-1)?.words.push(word);
    else cells.push({ words: [word] });
    last = word;
  }
  return cells;
}

/** A table to the right of another stands there in the sheet as well, with an empty column between them. */
function besideEachOther(blocks: readonly Block[]): Block[] {
  const result: Block[] = [];
  for (const block of blocks) {
    const left = result.at(-1);
    const isBeside =
      left?.isTable &&
      block.isTable &&
      overlapAcross(left, block) < 0 &&
      overlapDown(left, block) > Math.min(heightOf(left), heightOf(block)) / 2;
    if (!left || !isBeside) result.push(block);
    else result.splice(-1, 1, left.x0 < block.x0 ? beside(left, block) : beside(block, left));
  }
  return result;
}

function beside(left: Block, right: Block): Block {
  const width = Math.max(...left.rows.map((row) => row.length)) + 1;
  const rows = Array.from({ length: Math.max(left.rows.length, right.rows.length) }, (_, index): SheetRow => {
    const [row = [], other] = [left.rows[index], right.rows[index]];
    const room = Array.from({ length: width - row.length }, (): SheetCell => ({ words: [] }));
    return other ? [...row, ...room, ...other] : row;
  });
  return { ...around([left, right]), rows, isTable: true };
}
