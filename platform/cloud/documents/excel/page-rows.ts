import { around, heightOf, holds, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { joinWords, linesOf, textOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { byColumn } from '../reading/tables';
import type { Table } from '../reading/tables';
import { headRows, isNumeric } from './heads';
import type { Notation } from './numbers';

export interface SheetCell {
  text: string;
  isBold: boolean;
  /** What the cell is in a table. */
  kind?: 'head' | 'body';
  isRuled?: boolean;
  /** As numbers are. */
  isRight?: boolean;
  /** Six hexadecimal digits. */
  ground?: string;
  color?: string;
}

/** A line of text is a single cell, unless it consists of things that stand apart. */
export type SheetRow = SheetCell[];

interface Block extends Area {
  /** Of its letters. */
  size: number;
  rows: SheetRow[];
  isTable?: boolean;
}

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
const ROOM = 0.8;
/** Of 255. */
const LIGHT = 170;
/** In letters. */
const TEXT_LENGTH = 100;

/**
 * Tables as they are, and between them the lines of text, one column of the page after the other. The labels of charts
 * come last: they would tear tables apart.
 */
export function pageRows({ content, tables, text, labels, columns }: BodyPage, notation: Notation): SheetRow[] {
  const isOnPicture = (word: Word): boolean => content.pictures.some((picture) => holds(picture, word));
  const places = columns.length > 0 ? columns : [around([...tables, ...labels])];
  const tablesIn = byColumn(tables, places);
  const rows = byColumn([...text, ...labels.filter(isOnPicture)], places).flatMap((words, column) => {
    const blocks = [
      ...(tablesIn[column] ?? []).map((table) => tableBlock(table, notation)),
      ...linesOf(words).map((line): Block => ({ ...around([line]), size: sizeOf(line.words), rows: [lineRow(line)] })),
    ];
    return besideEachOther(blocks.sort((a, b) => a.y0 - b.y0)).flatMap((block, index, all) =>
      isApart(all[index - 1], block) ? [[], ...block.rows] : block.rows,
    );
  });
  const chartRows = packed(linesOf(labels.filter((word) => !isOnPicture(word))));
  return chartRows.length > 0 ? [...rows, [], ...chartRows] : rows;
}

/** Short lines one after the other, as long as a line of text. */
function packed(lines: readonly Line[]): SheetRow[] {
  const texts: string[] = [];
  for (const { words } of lines) {
    const text = [texts.at(-1) ?? '', joinWords(words)].join(' ').trim();
    if (texts.length > 0 && text.length < TEXT_LENGTH) texts.splice(-1, 1, text);
    else texts.push(joinWords(words));
  }
  return texts.map((text) => [{ text, isBold: false }]);
}

/** Where the page has room for a line, the sheet has an empty row. */
const isApart = (above: Block | undefined, block: Block): boolean => !!above && block.y0 - above.y1 > block.size * ROOM;

const sizeOf = ([word]: readonly Word[]): number => word?.size ?? 0;

const cellOf = (words: readonly Word[]): SheetCell => ({
  text: textOf(words),
  isBold: words.length > 0 && words.every((word) => word.font.bold),
});

function tableBlock(table: Table, notation: Notation): Block {
  const heads = headRows(table, notation);
  const numeric = table.columns.map((_, column) => isNumeric(table.rows.slice(heads), column, notation));
  const rows = table.rows.map((row, index) => {
    const grounds = new Set(row.flatMap((words) => (words[0] ? [words[0].ground] : [])));
    const [common] = grounds.size === 1 ? grounds : [];
    return row.map((words, column): SheetCell => {
      const cell = cellOf(words);
      const isHead = index < heads;
      // What stands above numbers, or in place of one.
      const isRight = numeric[column] === true && (isHead || /^[-–—―.]+$/.test(cell.text));
      const ground = words[0]?.ground ?? common;
      const color = words[0]?.font.color;
      // Light text can only be read on its ground.
      const look = { ...(ground && { ground }), ...(color && (ground ?? !isLight(color)) && { color }) };
      return { ...cell, ...look, kind: isHead ? 'head' : 'body', isRuled: table.isRuled, isRight };
    });
  });
  return { ...around([table]), size: sizeOf(table.rows.flat(2)), rows, isTable: true };
}

const isLight = (color: string): boolean =>
  [0, 2, 4].every((place) => Number.parseInt(color.slice(place, place + 2), 16) > LIGHT);

export function lineRow({ words }: Pick<Line, 'words'>): SheetRow {
  const pieces: Word[][] = [];
  let last: Word | undefined;
  for (const word of words) {
    if (last && word.x0 - last.x1 < last.size * APART) pieces.at(-1)?.push(word);
    else pieces.push([word]);
    last = word;
  }
  return pieces.map(cellOf);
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
    const room = Array.from({ length: width - row.length }, (): SheetCell => ({ text: '', isBold: false }));
    return other ? [...row, ...room, ...other] : row;
  });
  return { ...left, ...around([left, right]), rows };
}
