import type { CellObject } from 'write-excel-file/node';
import { textOf } from '../reading/lines';
import { MAX_HEADS } from './heads';
import { formatOf, numberIn } from './numbers';
import type { Notation } from './numbers';
import type { SheetCell, SheetRow } from './page-rows';

/** In letters. */
const [MIN_WIDTH, MAX_WIDTH] = [8, 75];
/** In points. */
const LINE_HEIGHT = 15;
const [LINE_COLOR, HEAD_COLOR] = ['#A6A6A6', '#EDEDED'];

export interface Sheet {
  sheet: string;
  data: (CellObject | null)[][];
  columns: { width: number }[];
}

export function sheetOf(name: string, rows: readonly SheetRow[], notation: Notation): Sheet {
  const texts = rows.map((row) => row.map((cell) => textOf(cell.words)));
  const widths = widthsOf(texts);
  const data = rows.map((row, index) => {
    const own = texts[index] ?? [];
    const lines = own.map((text, column) => (isAlone(own, column) ? 1 : linesIn(text, widths[column] ?? 0)));
    const height = Math.max(1, ...lines);
    return row.map((cell, column) => {
      const isAboveNumbers = cell.kind === 'head' && isNumber(rows, texts, index, column, notation);
      const object = {
        ...contentOf(own[column] ?? '', notation),
        ...lookOf(cell),
        ...(isAboveNumbers && { align: 'right' as const }),
        ...(height > 1 && { wrap: true, alignVertical: 'top' as const, height: height * LINE_HEIGHT }),
      };
      return Object.keys(object).length > 0 ? object : null;
    });
  });
  return { sheet: name, data, columns: widths.map((width) => ({ width: width + 2 })) };
}

function contentOf(text: string, notation: Notation): CellObject {
  if (!text) return {};
  const number = numberIn(text, notation);
  if (!number) return { value: text, type: String };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  const format = formatOf(number);
  return { value, type: Number, ...(format && { format }) };
}

const lookOf = ({ words, kind, isRuled }: SheetCell): CellObject => ({
  ...((kind === 'head' || (words.length > 0 && words.every((word) => word.font.bold))) && { fontWeight: 'bold' }),
  ...(kind === 'head' && { backgroundColor: HEAD_COLOR }),
  ...(isRuled && { borderStyle: 'thin', borderColor: LINE_COLOR }),
});

/** Whether the first row below the heads has a number in this column. */
function isNumber(
  rows: readonly SheetRow[],
  texts: readonly string[][],
  head: number,
  column: number,
  notation: Notation,
): boolean {
  const below = rows.slice(head + 1, head + 1 + MAX_HEADS).findIndex((row) => row[column]?.kind === 'body');
  return below >= 0 && numberIn(texts[head + 1 + below]?.[column] ?? '', notation) !== undefined;
}

function widthsOf(rows: readonly (readonly string[])[]): number[] {
  const widths: number[] = [];
  for (const row of rows) {
    row.forEach((text, column) => {
      const width = isAlone(row, column) ? 0 : Math.min(MAX_WIDTH, widthOf(text));
      widths[column] = Math.max(widths[column] ?? MIN_WIDTH, width);
    });
  }
  return widths;
}

/** A line that has nothing beside it may reach over the next columns. */
const isAlone = (row: readonly string[], column: number): boolean =>
  column === 0 && !row[0]?.includes('\n') && row.slice(1).every((text) => !text);

const linesIn = (text: string, width: number): number =>
  text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(widthOf(line) / width)), 0);

/** Capital letters are wider than small ones, and Chinese ones twice as wide. */
function widthOf(text: string): number {
  const lengths = text.split('\n').map((line) => {
    const [wide, full] = [/[\p{Lu}mw%@]/gu, /\p{Lo}/gu].map((form) => line.match(form)?.length ?? 0);
    return line.length + 0.25 * (wide ?? 0) + (full ?? 0);
  });
  return Math.ceil(Math.max(...lengths));
}
