import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import type { Chart } from './charts';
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
const [LINE_COLOR, HEAD_COLOR] = ['#A6A6A6', '#EDEDED'];

interface Sheet {
  data: (CellObject | null)[][];
  columns: { width: number }[];
  images: Image[];
}

/** `usualSize` is that of most letters of the document. */
export function sheetOf(found: readonly SheetRow[], notation: Notation, usualSize: number): Sheet {
  const rows = found.flatMap(inPossibleCells);
  const widths = widthsOf(rows);
  const images: Image[] = [];
  const data = rows.map(({ cells, chart }, index): (CellObject | null)[] => {
    if (chart) {
      // With an empty column between a table and the chart beside it.
      const image = imageOf(chart, { row: index + 1, column: cells.length === 0 ? 1 : cells.length + 2 });
      images.push(image);
      if (cells.length === 0) return [{ height: image.height }];
    }
    const lines = cells.map(({ text, kind }, column) => (kind ? linesIn(text, widths[column] ?? 0) : 1));
    const count = isAlone(cells) ? 1 : Math.max(...lines);
    const objects = cells.map((cell) => ({
      ...contentOf(cell.text, notation),
      ...lookOf(cell),
      // A number has room to the text beside it.
      ...(cell.kind && (cell.isRight ?? numberIn(cell.text, notation)) && { align: 'right' as const, indent: 1 }),
      ...(count > 1 && {
        wrap: true,
        alignVertical: 'top' as const,
        height: Math.min(count * ROW_HEIGHT, MAX_ROW_HEIGHT),
      }),
      ...(!cell.kind && headlineOf(cell, usualSize)),
    }));
    return cells.some(({ kind }) => kind) ? objects : spread(objects, cells, widths);
  });
  return { data, columns: widths.map((width) => ({ width: width + 3 })), images };
}

/** What is too long for a cell goes on in the rows below. */
function inPossibleCells(row: SheetRow): SheetRow[] {
  const parts = row.cells.map(({ text }) => text.match(PART_OF_TEXT) ?? []);
  const count = Math.max(1, ...parts.map(({ length }) => length));
  if (count === 1) return [row];
  return Array.from({ length: count }, (_, part) => ({
    ...(part === 0 && row),
    cells: row.cells.map((cell, column) => ({ ...cell, text: parts[column]?.[part] ?? '' })),
  }));
}

function imageOf(chart: Chart, anchor: Image['anchor']): Image {
  const scale = Math.min(1, MAX_ROW_HEIGHT / heightOf(chart));
  return {
    content: new Blob([new Uint8Array(chart.data)]),
    contentType: chart.type === 'png' ? 'image/png' : 'image/jpeg',
    width: Math.round(widthOf(chart) * scale),
    height: Math.round(heightOf(chart) * scale),
    dpi: 72,
    anchor,
    description: chart.text,
  };
}

/** The texts of a line, each so far to the right that the one before it has room. */
function spread(
  objects: readonly CellObject[],
  cells: readonly SheetCell[],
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

const lookOf = ({ isBold, kind, isRuled, ground, color }: SheetCell): CellObject => ({
  ...((kind === 'head' || isBold) && { fontWeight: 'bold' }),
  ...(kind === 'head' && { backgroundColor: HEAD_COLOR }),
  ...(ground && { backgroundColor: `#${ground}` }),
  ...(color && { textColor: `#${color}` }),
  ...(isRuled && { borderStyle: 'thin', borderColor: LINE_COLOR }),
});

function headlineOf({ size = 0 }: SheetCell, usualSize: number): CellObject {
  if (size < usualSize * HEADLINE) return {};
  const fontSize = Math.min(MAX_FONT_SIZE, Math.round((FONT_SIZE * size) / usualSize));
  return { fontSize, height: Math.ceil((fontSize * ROW_HEIGHT) / FONT_SIZE) };
}

/** Only tables need columns of a certain width: a line of text may reach over the next ones. */
function widthsOf(rows: readonly SheetRow[]): number[] {
  const widths: number[] = [];
  for (const { cells } of rows) {
    cells.forEach(({ text, kind }, column) => {
      const width = kind && !isAlone(cells) ? Math.min(MAX_WIDTH, textWidth(text)) : 0;
      widths[column] = Math.max(widths[column] ?? MIN_WIDTH, width);
    });
  }
  return widths;
}

/** A line that has nothing beside it. */
const isAlone = ([first, ...others]: readonly SheetCell[]): boolean =>
  others.every(({ text }) => !text) && !first?.text.includes('\n');
