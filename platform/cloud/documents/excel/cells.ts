import type { CellObject } from 'write-excel-file/universal';
import { around, heightOf, widthOf } from '../area';
import type { Word } from '../reading/lines';
import { sum } from '../usual-values';
import { piecesOf } from './sheet-cells';
import type { SheetCell } from './sheet-cells';

/** In points: of usual letters, and of any. */
export const FONT_SIZE = 11;
const MIN_FONT_SIZE = 6;
const MAX_FONT_SIZE = 72;
/** Excel would read it as the sign with this number. */
const SIGN_BY_NUMBER = /_(?=x[\da-f]{4}_)/gi;
/** In points: a thicker line is drawn as Excel's next one. */
const THICK = 1.2;
/** In points: a step from the side of a cell, and the white between its sides and its text. */
const INDENT = 7;
const MARGIN = 9;
/** Above and below it, together. */
const PADDING = 2;
const MAX_STEPS = 100;
/** Nobody would see such letters, which stand on a picture of the page. */
const WHITE = 'ffffff';
/** Of a line, in sizes of its letters. */
const LEADING = 1.22;
const EAST_ASIAN_LEADING = 1.45;
const EAST_ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;
/** Other programs draw a text a little wider, and so are bold letters in place of others. */
const WIDER = 1.06;
const BLANK = 0.28;
/** Excel can't draw letters narrower, so they are smaller: else a number would have no room. */
const sizeIn = ({ size, font: { stretch = 1 } }: Word, scale: number): number =>
  Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, Math.round(2 * size * scale * Math.min(1, stretch)) / 2));

const stepsOf = ({ indent }: SheetCell, scale: number): number =>
  Math.min(MAX_STEPS, Math.max(0, Math.round((indent * scale) / INDENT)));

const heightOfLine = (words: readonly Word[], scale: number): number =>
  Math.max(
    0,
    ...words.map((word) => sizeIn(word, scale) * (EAST_ASIAN.test(word.text) ? EAST_ASIAN_LEADING : LEADING)),
  );

/** How many lines a text has in a cell that is so wide. */
function countLines(words: readonly Word[], room: number, scale: number): number {
  let count = 1;
  let end = 0;
  words.forEach((word, index) => {
    const width = widthOf(word) * scale * WIDER;
    if (end > 0 && end + width > room) [count, end] = [count + 1, 0];
    const white = (words[index + 1]?.x0 ?? 0) - word.x1;
    end += width + (white > 0 ? Math.min(white, BLANK * word.size) : BLANK * word.size) * scale;
  });
  return count;
}

/** In points: its lines are as wide as on the page, and a number has only one. */
export function widthNeeded(cell: SheetCell, scale: number): number {
  const lines = cell.lines.map((words) => widthOf(around(words)));
  const widths = [...cell.pictures.map(({ picture }) => widthOf(picture)), ...(cell.value ? [sum(lines)] : lines)];
  return Math.max(0, ...widths) * WIDER * scale + stepsOf(cell, scale) * INDENT + MARGIN;
}

/** In points, in a cell that is so wide. */
export function heightNeeded(cell: SheetCell, width: number, scale: number): number {
  const room = cell.isLine ? Infinity : width - MARGIN - stepsOf(cell, scale) * INDENT;
  const text = cell.lines.reduce((sum, words) => sum + countLines(words, room, scale) * heightOfLine(words, scale), 0);
  return cell.pictures.reduce((sum, { picture }) => sum + heightOf(picture) * scale, text) + PADDING;
}

export function cellOf(cell: SheetCell, scale: number): CellObject {
  const { ground } = cell;
  const steps = stepsOf(cell, scale);
  return {
    ...textOf(cell, ground, scale),
    ...(ground && { backgroundColor: `#${ground}` }),
    ...(cell.columns > 1 && { columnSpan: cell.columns }),
    ...(cell.rows > 1 && { rowSpan: cell.rows }),
    ...(steps > 0 && { indent: steps }),
    ...(!cell.isLine && !cell.value && { wrap: true }),
    ...{ align: cell.isLine ? 'left' : cell.align, alignVertical: 'top' },
    ...bordersOf(cell.strokes),
  };
}

/** It looks as its longest piece does on the page. */
function textOf({ lines, text, value }: SheetCell, behind = WHITE, scale: number): CellObject {
  const pieces = lines.flatMap(piecesOf);
  const [piece] = pieces.sort((a, b) => b.text.length - a.text.length);
  if (!piece) return {};
  const { font, line } = piece.word;
  const isLined = line && pieces.every(({ word }) => word.line === line);
  return {
    ...{ fontFamily: font.family, fontSize: sizeIn(piece.word, scale) },
    ...(font.bold && { fontWeight: 'bold' }),
    ...(font.italic && { fontStyle: 'italic' }),
    ...(isLined && { textDecoration: line === 'under' ? { underline: true } : { strikethrough: true } }),
    ...(font.color && font.color !== behind && { textColor: `#${font.color}` }),
    ...(value
      ? { value: value.value, type: Number, ...(value.format && { format: value.format }) }
      : { value: text.replace(SIGN_BY_NUMBER, '_x005F_'), type: String }),
  };
}

const bordersOf = (strokes: SheetCell['strokes'] = {}): CellObject =>
  Object.fromEntries(
    Object.entries(strokes).flatMap(([side, { color, thickness }]) => [
      [`${side}BorderStyle`, thickness > THICK ? 'medium' : 'thin'],
      [`${side}BorderColor`, `#${color}`],
    ]),
  );
