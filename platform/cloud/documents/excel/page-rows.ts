import { around, heightOf, holds, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import type { BodyPage } from '../reading/document-body';
import { linesOf, textOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { byColumn } from '../reading/tables';
import type { Table } from '../reading/tables';
import type { FigurePicture } from '../pictures/figure-pictures';
import { withText } from './charts';
import type { Chart } from './charts';
import { headRows, isNumeric } from './heads';
import type { Notation } from './numbers';

export interface SheetCell {
  text: string;
  isBold: boolean;
  /** Of its letters, in the document. */
  size?: number;
  /** What the cell is in a table. */
  kind?: 'head' | 'body';
  isRuled?: boolean;
  /** As numbers are. */
  isRight?: boolean;
  /** Six hexadecimal digits. */
  ground?: string;
  color?: string;
}

export interface SheetRow {
  /** A line of text is a single one, unless it consists of things that stand apart. */
  cells: SheetCell[];
  /** Alone in its row, or beside a table that begins above it. */
  chart?: Chart;
}

interface Block extends Area {
  /** Of its letters. */
  size: number;
  rows: SheetRow[];
  isTable?: boolean;
}

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
const ROOM = 0.8;
/** In points, at least. */
export const ROW_HEIGHT = 15;
/** Of 255. */
const LIGHT = 170;

/** Tables as they are, and between them charts and the lines of text, one column of the page after the other. */
export function pageRows(page: BodyPage, pictures: readonly FigurePicture[], notation: Notation): SheetRow[] {
  const { tables, labels, columns } = page;
  const isOnChart = (word: Word): boolean => pictures.some((picture) => holds(picture, word));
  const text = [...page.text, ...labels.filter((label) => !isOnChart(label))];
  const places = columns.length > 0 ? columns : [around([...tables, ...labels])];
  const [tablesIn, picturesIn] = [byColumn(tables, places), byColumn(pictures, places)];
  return byColumn(text, places).flatMap((words, column) => {
    const blocks = [
      ...(tablesIn[column] ?? []).map((table) => tableBlock(table, notation)),
      ...(picturesIn[column] ?? []).map((picture) => chartBlock(withText(picture, labels))),
      ...linesOf(words).map((line): Block => ({ ...around([line]), size: sizeOf(line.words), rows: [lineRow(line)] })),
    ];
    return besideEachOther(blocks.sort((a, b) => a.y0 - b.y0)).flatMap((block, index, all) =>
      isApart(all[index - 1], block) ? [{ cells: [] }, ...block.rows] : block.rows,
    );
  });
}

const chartBlock = (chart: Chart): Block => ({ ...around([chart]), size: 0, rows: [{ cells: [], chart }] });

/** Where the page has room for a line, the sheet has an empty row. */
const isApart = (above: Block | undefined, block: Block): boolean => !!above && block.y0 - above.y1 > block.size * ROOM;

const sizeOf = ([word]: readonly Word[]): number => word?.size ?? 0;

const cellOf = (words: readonly Word[]): SheetCell => ({
  text: textOf(words),
  isBold: words.length > 0 && words.every((word) => word.font.bold),
  size: sizeOf(words),
});

function tableBlock(table: Table, notation: Notation): Block {
  const heads = headRows(table, notation);
  const numeric = table.columns.map((_, column) => isNumeric(table.rows.slice(heads), column, notation));
  const rows = table.rows.map((row, index): SheetRow => {
    const grounds = new Set(row.flatMap((words) => (words[0] ? [words[0].ground] : [])));
    const [common] = grounds.size === 1 ? grounds : [];
    const cells = row.map((words, column): SheetCell => {
      const cell = cellOf(words);
      const isHead = index < heads;
      // What stands above numbers, or in place of one.
      const isRight = numeric[column] === true && (isHead || /^[-–—―.]+$/.test(cell.text));
      const ground = words[0]?.ground ?? common;
      const color = words[0]?.font.color;
      // Light text can only be read on its ground.
      const look = { ...(ground && { ground }), ...(color && (ground ?? !isLight(color)) && { color }) };
      return { ...cell, ...look, kind: isHead ? 'head' : 'body', isRuled: table.isRuled, ...(isRight && { isRight }) };
    });
    return { cells };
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
  return { cells: pieces.map(cellOf) };
}

/** A table to the right of another stands there in the sheet as well, with an empty column between them. */
function besideEachOther(blocks: readonly Block[]): Block[] {
  const result: Block[] = [];
  for (const block of blocks) {
    const left = result.at(-1);
    const isBeside =
      left?.isTable &&
      overlapAcross(left, block) < 0 &&
      overlapDown(left, block) > Math.min(heightOf(left), heightOf(block)) / 2;
    const chart = block.rows[0]?.chart;
    const row = left && Math.max(0, Math.floor(((block.y0 - left.y0) / heightOf(left)) * left.rows.length));
    if (left && row !== undefined && isBeside && chart && hasRoom(left.rows.slice(row), chart)) {
      left.rows.splice(row, 1, { cells: [], ...left.rows[row], chart });
    } else if (!left || !isBeside || !block.isTable) result.push(block);
    else result.splice(-1, 1, left.x0 < block.x0 ? beside(left, block) : beside(block, left));
  }
  return result;
}

/** Whether a chart ends before the rows do that it stands beside. */
const hasRoom = (rows: readonly SheetRow[], chart: Chart): boolean =>
  rows.every((row) => !row.chart) && rows.length * ROW_HEIGHT > heightOf(chart);

function beside(left: Block, right: Block): Block {
  const width = Math.max(...left.rows.map(({ cells }) => cells.length)) + 1;
  const rows = Array.from({ length: Math.max(left.rows.length, right.rows.length) }, (_, index): SheetRow => {
    const [cells = [], other] = [left.rows[index]?.cells, right.rows[index]?.cells];
    const room = Array.from({ length: width - cells.length }, (): SheetCell => ({ text: '', isBold: false }));
    return { cells: other ? [...cells, ...room, ...other] : cells };
  });
  return { ...left, ...around([left, right]), rows };
}
