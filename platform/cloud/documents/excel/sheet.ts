import type { CellObject } from 'write-excel-file/node';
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
  const widths = widthsOf(rows);
  const data = rows.map((row) => {
    const lines = row.map(({ text, kind }, column) => (kind ? linesIn(text, widths[column] ?? 0) : 1));
    const height = isAlone(row) ? 1 : Math.max(...lines);
    const cells = row.map((cell) => ({
      ...contentOf(cell.text, notation),
      ...lookOf(cell),
      ...(height > 1 && { wrap: true, alignVertical: 'top' as const, height: height * LINE_HEIGHT }),
    }));
    return row.some(({ kind }) => kind) ? cells : spread(cells, row, widths);
  });
  return { sheet: name, data, columns: widths.map((width) => ({ width: width + 2 })) };
}

/** The texts of a line, each so far to the right that the one before it has room. */
function spread(cells: readonly CellObject[], row: SheetRow, widths: readonly number[]): (CellObject | null)[] {
  const result: (CellObject | null)[] = [];
  cells.forEach((cell, index) => {
    result.push(cell);
    if (index === cells.length - 1) return;
    const needed = widthOf(row[index]?.text ?? '');
    for (
      let room = widths[result.length - 1] ?? MIN_WIDTH;
      room < needed;
      room += widths[result.length - 1] ?? MIN_WIDTH
    ) {
      result.push(null);
    }
  });
  return result;
}

function contentOf(text: string, notation: Notation): CellObject {
  if (!text) return {};
  const number = numberIn(text, notation);
  if (!number) return { value: text, type: String };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  const format = formatOf(number, text);
  return { value, type: Number, ...(format && { format }) };
}

const lookOf = ({ isBold, kind, isRuled, isRight, ground, color }: SheetCell): CellObject => ({
  ...((kind === 'head' || isBold) && { fontWeight: 'bold' }),
  ...(kind === 'head' && { backgroundColor: HEAD_COLOR }),
  ...(ground && { backgroundColor: `#${ground}` }),
  ...(color && { textColor: `#${color}` }),
  ...(isRight && { align: 'right' }),
  ...(isRuled && { borderStyle: 'thin', borderColor: LINE_COLOR }),
});

/** Only tables need columns of a certain width: a line of text may reach over the next ones. */
function widthsOf(rows: readonly SheetRow[]): number[] {
  const widths: number[] = [];
  for (const row of rows) {
    row.forEach(({ text, kind }, column) => {
      const width = kind && !isAlone(row) ? Math.min(MAX_WIDTH, widthOf(text)) : 0;
      widths[column] = Math.max(widths[column] ?? MIN_WIDTH, width);
    });
  }
  return widths;
}

/** A line that has nothing beside it. */
const isAlone = (row: SheetRow): boolean => row.slice(1).every(({ text }) => !text) && !row[0]?.text.includes('\n');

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
