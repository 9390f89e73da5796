import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import type { Cell } from '../reading/blocks';
import { formatOf, numberIn } from './numbers';
import type { Notation } from './numbers';
import type { Sides } from './sheet-columns';
import type { SheetCell, SheetPicture, SheetRow } from './sheet-rows';
import { linesIn } from './text-width';

/** In points: of usual letters, of any, and of rows. */
const [FONT_SIZE, MIN_FONT_SIZE, MAX_FONT_SIZE] = [11, 6, 24];
const [ROW_HEIGHT, MAX_ROW_HEIGHT] = [15, 400];
/** How wide a digit of usual size is, which is Excel's measure for columns. */
const DIGIT = 5.25;
/** What a cell holds at most, up to the end of a word: half of Excel's letters, which counts rare signs twice. */
const PART_OF_TEXT = /\S[^]{0,16000}(?!\S)|\S[^]{0,16000}/gu;
/** Excel would read it as the sign with this number. */
const SIGN_BY_NUMBER = /_(?=x[\da-f]{4}_)/gi;
/** The signs of lists in a font for signs. */
const BULLET = /[\uF0B7\uF0A7]/g;
/** In points: a thicker line is drawn as Excel's next one. */
const THICK = 1.2;
/** White above a row that is as high as a part of a usual one becomes an empty row. */
const WHITE = 0.6;
/** Of 255. */
const LIGHT = 170;

interface Sheet {
  data: (CellObject | null)[][];
  columns: { width: number }[];
  images: Image[];
}

/** `usualSize` is that of most letters of the document: the sheet is as much larger as its own usual letters are. */
export function sheetOf(
  found: readonly SheetRow[],
  columns: readonly Sides[],
  notation: Notation,
  usualSize: number,
): Sheet {
  const scale = FONT_SIZE / usualSize;
  const rows = found.flatMap((row, at) => {
    const white = (row.y0 - (found[at - 1]?.y1 ?? row.y0)) * scale;
    return [
      ...(white > WHITE * ROW_HEIGHT ? [{ ...row, cells: [], y1: row.y0, y0: row.y0 - white }] : []),
      ...inPossibleCells(row),
    ];
  });
  const numbers = rows.flatMap(({ cells }) =>
    cells.filter(({ text, span }) => span[0] === 1 && numberIn(text, notation)),
  );
  const widths = columns.map((column, at) => {
    // A number without enough room becomes “###”.
    const needed = numbers.flatMap((cell) =>
      cell.column === at ? ((cell.text.length + 2) * fontSizeOf(cell.words, scale)) / FONT_SIZE : [],
    );
    return Math.max(2, (widthOf({ ...column, y0: 0, y1: 0 }) * scale) / DIGIT, ...needed);
  });
  const data = rows.map((row): (CellObject | null)[] => {
    const result = columns.map((): CellObject | null => null);
    const height = Math.min(MAX_ROW_HEIGHT, Math.max(ROW_HEIGHT, heightIn(row, widths, scale)));
    for (const cell of row.cells)
      result[cell.column] = {
        ...result[cell.column],
        ...cellOf(cell, notation, scale),
        ...(height > ROW_HEIGHT && { height }),
      };
    for (const { band = [], ground } of row.cells)
      for (const column of band) result[column] ??= { backgroundColor: `#${ground ?? 'ffffff'}` };
    return result;
  });
  withoutOverlap(data);
  const images = rows.flatMap(({ cells }, row) =>
    cells.flatMap(({ pictures = [], column }) =>
      pictures.map((picture) => imageOf(picture, scale, { row: row + 1, column: column + 1 })),
    ),
  );
  return { data, columns: widths.map((width) => ({ width })), images };
}

/** Cells that reach over others hide them. */
function withoutOverlap(data: readonly (CellObject | null)[][]): void {
  data.forEach((row, at) =>
    row.forEach((cell, column) => {
      if (!cell) return;
      const { columnSpan = 1, rowSpan = 1 } = cell;
      const below = data.slice(at, at + rowSpan).flatMap((other) => other.slice(column, column + columnSpan));
      if (below.filter(Boolean).length > 1 || data.length < at + rowSpan)
        Object.assign(cell, { columnSpan: 1, rowSpan: 1 });
    }),
  );
}

/** As high as its texts need, or as its row was on the page. */
function heightIn({ cells, y0, y1 }: SheetRow, widths: readonly number[], scale: number): number {
  const heights = cells.map(({ text, words, isWrapped, column, span: [columns] }) => {
    const size = fontSizeOf(words, scale);
    const room = widths.slice(column, column + columns).reduce((sum, width) => sum + width, 0);
    return (isWrapped ? linesIn(text, (room * FONT_SIZE) / size) : 1) * size * (ROW_HEIGHT / FONT_SIZE);
  });
  return Math.ceil(Math.max(...heights, cells.some(({ isInTable }) => isInTable) ? (y1 - y0) * scale : 0));
}

const fontSizeOf = ([word]: SheetCell['words'], scale: number): number =>
  word ? Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, Math.round(word.size * scale))) : FONT_SIZE;

function cellOf(cell: SheetCell, notation: Notation, scale: number): CellObject {
  const { text, words, align, isInTable, isWrapped, strokes = {}, ground, span } = cell;
  const [columnSpan, rowSpan] = span;
  const [fontSize, color] = [fontSizeOf(words, scale), words[0]?.font.color];
  const isAll = (style: 'bold' | 'italic'): boolean => words.length > 0 && words.every(({ font }) => font[style]);
  return {
    ...contentOf(text, notation),
    ...(isAll('bold') && { fontWeight: 'bold' }),
    ...(isAll('italic') && { fontStyle: 'italic' }),
    ...(fontSize !== FONT_SIZE && { fontSize }),
    ...(ground && { backgroundColor: `#${ground}` }),
    // Light text can only be read on its ground.
    ...(color && (ground ?? !isLight(color)) && { textColor: `#${color}` }),
    ...(columnSpan > 1 && { columnSpan }),
    ...(rowSpan > 1 && { rowSpan }),
    ...(align && { align }),
    ...(align === 'right' && isInTable && { indent: 1 }),
    ...(isWrapped && { wrap: true }),
    ...(isInTable && { alignVertical: 'center' as const }),
    ...bordersOf(strokes),
  };
}

const isLight = (color: string): boolean =>
  [0, 2, 4].every((place) => Number.parseInt(color.slice(place, place + 2), 16) > LIGHT);

/** What is too long for a cell goes on in the rows below. */
function inPossibleCells(row: SheetRow): SheetRow[] {
  const parts = row.cells.map(({ text }) => text.match(PART_OF_TEXT) ?? []);
  const count = Math.max(1, ...parts.map(({ length }) => length));
  if (count === 1) return [row];
  return Array.from({ length: count }, (_, part) => ({
    ...row,
    cells: row.cells.map((cell, at) => ({ ...cell, text: parts[at]?.[part] ?? '' })),
  }));
}

const imageOf = (picture: SheetPicture, scale: number, anchor: Image['anchor']): Image => ({
  content: new Blob([new Uint8Array(picture.data)]),
  contentType: picture.type === 'png' ? 'image/png' : 'image/jpeg',
  width: Math.round(widthOf(picture) * scale),
  height: Math.round(heightOf(picture) * scale),
  dpi: 72,
  anchor,
  description: picture.text,
});

function contentOf(text: string, notation: Notation): CellObject {
  if (!text) return {};
  const number = numberIn(text, notation);
  if (!number) return { value: text.replace(SIGN_BY_NUMBER, '_x005F_').replace(BULLET, '•'), type: String };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  const format = formatOf(number, text);
  return { value, type: Number, ...(format && { format }) };
}

const bordersOf = (strokes: Cell['strokes']): CellObject =>
  Object.fromEntries(
    Object.entries(strokes).flatMap(([side, { color, thickness }]) => [
      [`${side}BorderStyle`, thickness > THICK ? 'medium' : 'thin'],
      [`${side}BorderColor`, `#${color}`],
    ]),
  );
