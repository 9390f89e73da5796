import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import type { Stroke } from '../reading/blocks';
import { formatOf, numberIn } from './numbers';
import type { Notation } from './numbers';
import { ROW_HEIGHT } from './sheet-rows';
import type { SheetCell, SheetRow } from './sheet-rows';
import { linesIn, textWidth } from './text-width';

/** In letters. */
const [MIN_WIDTH, MAX_WIDTH] = [8, 75];
/** In points. */
const [FONT_SIZE, MAX_FONT_SIZE, MAX_ROW_HEIGHT] = [11, 24, 400];
/** What a cell holds at most, up to the end of a word: half of Excel's letters, which counts rare signs twice. */
const PART_OF_TEXT = /\S[^]{0,16000}(?!\S)|\S[^]{0,16000}/gu;
/** Excel would read it as the sign with this number. */
const SIGN_BY_NUMBER = /_(?=x[\da-f]{4}_)/gi;
/** How much larger than usual the letters of a headline are at least. */
const HEADLINE = 1.15;
/** In points: a thicker line is drawn as Excel's next one. */
const THICK = 1.2;

interface Sheet {
  data: (CellObject | null)[][];
  columns: { width: number }[];
  images: Image[];
}

/** `usualSize` is that of most letters of the document. */
export function sheetOf(found: readonly SheetRow[], notation: Notation, usualSize: number): Sheet {
  const rows = found.flatMap(inPossibleCells);
  const widths = widthsOf(rows);
  const data = rows.map((row): (CellObject | null)[] => {
    const lines = row.map((cell, column) => (cell?.kind ? linesIn(cell.text, widthOver(cell, column, widths)) : 1));
    const count = isAlone(row) ? 1 : Math.max(1, ...lines);
    const objects = row.map((cell) => (cell ? cellOf(cell, count, notation, usualSize) : null));
    return row.some((cell) => cell?.kind) ? objects : spread(objects, row, widths);
  });
  const images = rows.flatMap((row, index) =>
    row.flatMap((cell, column) =>
      cell?.picture ? [imageOf(cell.picture, { row: index + 1, column: column + 1 })] : [],
    ),
  );
  return { data, columns: widths.map((width) => ({ width: width + 3 })), images };
}

function cellOf(cell: SheetCell, lineCount: number, notation: Notation, usualSize: number): CellObject {
  const { text, kind, align, isBold, ground, color, span: [columnSpan, rowSpan] = [1, 1] } = cell;
  // A number has room to the text beside it.
  const isRight = kind && (align === 'right' || numberIn(text, notation));
  return {
    ...contentOf(text, notation),
    ...(isBold && { fontWeight: 'bold' }),
    ...(ground && { backgroundColor: `#${ground}` }),
    ...(color && { textColor: `#${color}` }),
    ...(columnSpan > 1 && { columnSpan }),
    ...(rowSpan > 1 && { rowSpan }),
    ...bordersOf(cell),
    ...(isRight ? { align: 'right' as const, indent: 1 } : kind && align === 'center' && { align }),
    ...(lineCount > 1 && {
      wrap: true,
      alignVertical: 'top' as const,
      height: Math.min(lineCount * ROW_HEIGHT, MAX_ROW_HEIGHT),
    }),
    ...(!kind && headlineOf(cell, usualSize)),
  };
}

/** What is too long for a cell goes on in the rows below. */
function inPossibleCells(row: SheetRow): SheetRow[] {
  const parts = row.map((cell) => cell?.text.match(PART_OF_TEXT) ?? []);
  const count = Math.max(1, ...parts.map(({ length }) => length));
  if (count === 1) return [row];
  return Array.from({ length: count }, (_, part) =>
    row.map((cell, column) => cell && { ...cell, text: parts[column]?.[part] ?? '' }),
  );
}

const imageOf = (picture: NonNullable<SheetCell['picture']>, anchor: Image['anchor']): Image => ({
  content: new Blob([new Uint8Array(picture.data)]),
  contentType: picture.type === 'png' ? 'image/png' : 'image/jpeg',
  width: Math.round(widthOf(picture)),
  height: Math.round(heightOf(picture)),
  dpi: 72,
  anchor,
  description: picture.text,
});

/** The texts of a line, each so far to the right that the one before it has room. */
function spread(
  objects: readonly (CellObject | null)[],
  cells: SheetRow,
  widths: readonly number[],
): (CellObject | null)[] {
  const result: (CellObject | null)[] = [];
  objects.forEach((object, index) => {
    result.push(object);
    if (index === objects.length - 1) return;
    const needed = textWidth(cells[index]?.text ?? '');
    let room = widths[result.length - 1] ?? MIN_WIDTH;
    while (room < needed) {
      result.push(null);
      room += widths[result.length - 1] ?? MIN_WIDTH;
    }
  });
  return result;
}

function contentOf(text: string, notation: Notation): CellObject {
  if (!text) return {};
  const number = numberIn(text, notation);
  if (!number) return { value: text.replace(SIGN_BY_NUMBER, '_x005F_'), type: String };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  const format = formatOf(number, text);
  return { value, type: Number, ...(format && { format }) };
}

function bordersOf({ strokes = {} }: SheetCell): CellObject {
  const border = (side: 'top' | 'right' | 'bottom' | 'left', stroke: Stroke): CellObject => ({
    [`${side}BorderStyle`]: stroke.thickness > THICK ? 'medium' : 'thin',
    [`${side}BorderColor`]: `#${stroke.color}`,
  });
  const { top, right, bottom, left } = strokes;
  return {
    ...(top && border('top', top)),
    ...(right && border('right', right)),
    ...(bottom && border('bottom', bottom)),
    ...(left && border('left', left)),
  };
}

function headlineOf({ size = 0 }: SheetCell, usualSize: number): CellObject {
  if (size < usualSize * HEADLINE) return {};
  const fontSize = Math.min(MAX_FONT_SIZE, Math.round((FONT_SIZE * size) / usualSize));
  return { fontSize, height: Math.ceil((fontSize * ROW_HEIGHT) / FONT_SIZE) };
}

const widthOver = ({ span: [columns] = [1, 1] }: SheetCell, column: number, widths: readonly number[]): number =>
  widths.slice(column, column + columns).reduce((sum, width) => sum + width, 0);

/** Only tables need columns of a certain width: a line of text may reach over the next ones. */
function widthsOf(rows: readonly SheetRow[]): number[] {
  const widths: number[] = [];
  for (const row of rows) {
    row.forEach((cell, column) => {
      const isOwn = cell?.kind && !isAlone(row) && (cell.span?.[0] ?? 1) === 1;
      const width = isOwn ? Math.min(MAX_WIDTH, textWidth(cell.text)) : 0;
      widths[column] = Math.max(widths[column] ?? MIN_WIDTH, width);
    });
  }
  return widths;
}

/** A line that has nothing beside it. */
const isAlone = ([first, ...others]: SheetRow): boolean =>
  others.every((cell) => !cell?.text) && !first?.text.includes('\n');
