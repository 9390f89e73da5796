import type { Row } from 'write-excel-file/node';
import { textOf } from '../reading/lines';
import { cellOf, numberIn } from './cells';
import type { Notation } from './cells';
import type { SheetRow } from './page-rows';

/** In letters. */
const [MIN_WIDTH, MAX_WIDTH] = [8, 75];
/** In points. */
const LINE_HEIGHT = 15;
const FEW_ROWS = 5;

export interface Sheet {
  sheet: string;
  data: Row[];
  columns: { width: number }[];
}

export function sheetOf(name: string, rows: readonly SheetRow[], notation: Notation): Sheet {
  const texts = rows.map(({ cells }) => cells.map(textOf));
  const widths = widthsOf(texts);
  const data = rows.map(({ table, cells }, index): Row => {
    const row = texts[index] ?? [];
    const height = Math.max(
      1,
      ...row.map((text, column) => (isAlone(row, column) ? 1 : linesIn(text, widths[column] ?? 0))),
    );
    const isHead =
      !!table && isHeadOf(row, texts.slice(index + 1, index + 1 + FEW_ROWS), notation) && table.rows[0] === cells;
    return cells.map((words, column) => {
      const cell = cellOf(words, notation);
      if (!cell) return cell;
      const isAboveNumbers = isHead && isNumber(texts[index + 1]?.[column], notation);
      return {
        ...cell,
        ...(isHead && { fontWeight: 'bold' as const }),
        ...(isAboveNumbers && { align: 'right' as const }),
        ...(height > 1 && { wrap: true, alignVertical: 'top' as const, height: height * LINE_HEIGHT }),
      };
    });
  });
  return { sheet: name, data, columns: widths.map((width) => ({ width: width + 2 })) };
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

/** Names above columns that hold numbers. */
const isHeadOf = (head: readonly string[], below: readonly (readonly string[])[], notation: Notation): boolean =>
  !head.some((text) => isNumber(text, notation)) &&
  head.some((text, column) => text && below.some((row) => isNumber(row[column], notation)));

const isNumber = (text: string | undefined, notation: Notation): boolean => !!text && !!numberIn(text, notation);

/** Capital letters are wider than small ones, and Chinese ones twice as wide. */
function widthOf(text: string): number {
  const lengths = text.split('\n').map((line) => {
    const [wide, full] = [/[\p{Lu}mw%@]/gu, /\p{Lo}/gu].map((form) => line.match(form)?.length ?? 0);
    return line.length + 0.25 * (wide ?? 0) + (full ?? 0);
  });
  return Math.ceil(Math.max(...lengths));
}
