import { around, holds } from '../reading/area';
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
import type { SheetCell, SheetRow } from './sheet-rows';
import { besideEachOther } from './side-by-side';
import type { Block } from './side-by-side';

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
const ROOM = 0.8;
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
