import type { CellObject } from 'write-excel-file/universal';
import { escaped, withoutControls } from '../markup-text';
import { heightOf, near, widthOf } from '../reading/area';
import type { Word } from '../reading/lines';
import { sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { piecesOf } from './sheet-cells';
import type { SheetCell } from './sheet-cells';

/** A cell, and its text in pieces if they don't look alike. */
export type RichCell = CellObject & { pieces?: string };

type Look = Pick<CellObject, 'fontWeight' | 'fontStyle' | 'textDecoration' | 'textColor'> &
  Required<Pick<CellObject, 'fontFamily' | 'fontSize'>>;

/** In points: of usual letters, and of any. */
export const FONT_SIZE = 11;
const [MIN_FONT_SIZE, MAX_FONT_SIZE] = [6, 72];
/** Excel would read it as the sign with this number. */
const SIGN_BY_NUMBER = /_(?=x[\da-f]{4}_)/gi;
/** In points: a thicker line is drawn as Excel's next one. */
const THICK = 1.2;
/** Of 255: by how much a text differs from what is behind it. */
const CONTRAST = 12;
/** In points: a step from the side of a cell, and the white between its sides and its text. */
const [INDENT, MARGIN] = [7, 6];
/** Above and below it, together. */
const PADDING = 2;
const MAX_STEPS = 100;
/** Of a line, in sizes of its letters. */
const [LEADING, HIGH_LEADING, EAST_ASIAN] = [1.15, 1.22, 1.45];
const leadingOf = ({ text, font }: Word): number => {
  if (/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)) return EAST_ASIAN;
  return /^Ca/.test(font.family) ? HIGH_LEADING : LEADING;
};
/** How much narrower or wider than those of its font letters can be. */
const [LEAST, MOST] = [0.78, 1.15];
/** Other programs draw a text a little wider. */
const WIDER = 1.03;
const BLANK = 0.28;
/** In points: shorter texts stay in one line, and others if their column is nearly as wide. */
const [LONG, MORE] = [120, 40];
/** By how much the letters of one text differ in size, unless it is meant. */
const SAME_SIZE = 0.15;

/** Excel can't draw letters wider, so they are larger. */
const sizeIn = ({ size, font: { stretch = 1 } }: Word, scale: number): number => {
  const own = Math.round(10 * size * scale * Math.min(MOST, Math.max(LEAST, stretch))) / 10;
  return Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, own));
};

const stepsOf = ({ align, indent }: SheetCell, scale: number): number =>
  align === 'left' ? Math.min(MAX_STEPS, Math.max(0, Math.round((indent * scale) / INDENT))) : 0;

const isTurned = ({ lines }: SheetCell): boolean => !!lines[0]?.[0]?.angle;

const heightOfLine = (words: readonly Word[], scale: number): number =>
  Math.max(0, ...words.map((word) => sizeIn(word, scale) * leadingOf(word)));

/** How many lines a text has in a cell that is so wide. */
function countLines(words: readonly Word[], room: number, scale: number): number {
  let [count, end] = [1, 0];
  for (const word of words) {
    const width = widthOf(word) * scale * WIDER;
    if (end > 0 && end + width > room) [count, end] = [count + 1, 0];
    end += width + word.size * scale * BLANK;
  }
  return count;
}

/** In points, of which so many are there: a long text can have more lines than on the page. */
export function widthNeeded(cell: SheetCell, scale: number, room = 0): number {
  const around = Math.max(0, ...cell.pictures.map(({ picture }) => widthOf(picture)));
  const text = isTurned(cell) || cell.lines.length === 0 ? 0 : widthOf(cell);
  const needed = Math.max(around, text) * WIDER * scale + stepsOf(cell, scale) * INDENT + MARGIN;
  return cell.value || around > text ? needed : Math.min(needed, Math.max(LONG * scale, room + MORE));
}

/** In points, in a cell that is so wide. */
export function heightNeeded(cell: SheetCell, width: number, scale: number): number {
  if (isTurned(cell)) return heightOf(cell) * scale + MARGIN;
  const room = width - MARGIN - stepsOf(cell, scale) * INDENT;
  const text = cell.lines.reduce((sum, words) => sum + countLines(words, room, scale) * heightOfLine(words, scale), 0);
  return cell.pictures.reduce((sum, { picture }) => sum + heightOf(picture) * scale, text) + PADDING;
}

export function cellOf(cell: SheetCell, isLine: boolean, scale: number): RichCell {
  const words = cell.lines.flat();
  const [first] = words;
  const isMarked =
    !cell.isFree && first?.ground && words.every((word) => word.isMarked && word.ground === first.ground);
  const ground = cell.ground ?? (isMarked ? first.ground : undefined);
  const steps = stepsOf(cell, scale);
  return {
    ...textOf(cell, ground, scale),
    ...(ground && { backgroundColor: `#${ground}` }),
    ...(cell.columns > 1 && !isLine && { columnSpan: cell.columns }),
    ...(cell.rows > 1 && { rowSpan: cell.rows }),
    ...(steps > 0 && { indent: steps }),
    ...(!isLine && { wrap: true }),
    ...(isTurned(cell) && { textRotation: Math.sin(first?.angle ?? 0) > 0 ? -90 : 90 }),
    ...{ align: cell.align, alignVertical: cell.strokes && Object.keys(cell.strokes).length > 0 ? 'center' : 'top' },
    ...bordersOf(cell.strokes),
  };
}

/** How light a colour looks, of 255. */
const lightOf = (color: string): number =>
  [0.3, 0.59, 0.11].reduce((sum, share, at) => sum + share * Number.parseInt(color.slice(2 * at, 2 * at + 2), 16), 0);

function textOf({ lines, value }: SheetCell, behind = 'ffffff', scale: number): RichCell {
  const usual = sizeOf(lines.flat());
  const lookOf = ({ font, line, size, ...word }: Word): Look => ({
    ...{
      fontFamily: font.family,
      fontSize: sizeIn({ ...word, font, size: near(size / usual, 1, SAME_SIZE) ? usual : size }, scale),
    },
    ...(font.bold && { fontWeight: 'bold' as const }),
    ...(font.italic && { fontStyle: 'italic' as const }),
    ...(line && { textDecoration: line === 'under' ? { underline: true } : { strikethrough: true } }),
    ...(font.color && Math.abs(lightOf(font.color) - lightOf(behind)) > CONTRAST && { textColor: `#${font.color}` }),
  });
  const pieces = piecesOf(lines).map(({ text, word }) => ({
    text: text.replace(SIGN_BY_NUMBER, '_x005F_'),
    look: lookOf(word),
    xml: pieceXml(lookOf(word), word.script),
  }));
  const [first] = pieces;
  if (value) return { ...first?.look, value: value.value, type: Number, ...(value.format && { format: value.format }) };
  const isMixed = pieces.some(({ xml }) => xml !== first?.xml);
  const written = pieces.map(({ text, xml }) => `<r>${xml}<t xml:space="preserve">${escaped(text)}</t></r>`);
  return {
    ...first?.look,
    ...(first && { value: pieces.map(({ text }) => text).join(''), type: String }),
    ...(isMixed && { pieces: withoutControls(written.join('')) }),
  };
}

/** How Excel writes the look of a part of a text. */
function pieceXml(look: Look, script: PlacedWord['script']): string {
  const marks = [
    look.fontWeight && '<b/>',
    look.fontStyle && '<i/>',
    look.textDecoration && ('underline' in look.textDecoration ? '<u/>' : '<strike/>'),
    script && `<vertAlign val="${script}script"/>`,
    `<sz val="${look.fontSize}"/>`,
    look.textColor && `<color rgb="FF${look.textColor.slice(1).toUpperCase()}"/>`,
    `<rFont val="${escaped(look.fontFamily)}"/>`,
  ];
  return `<rPr>${marks.filter(Boolean).join('')}</rPr>`;
}

const bordersOf = (strokes: SheetCell['strokes'] = {}): CellObject =>
  Object.fromEntries(
    Object.entries(strokes).flatMap(([side, { color, thickness }]) => [
      [`${side}BorderStyle`, thickness > THICK ? 'medium' : 'thin'],
      [`${side}BorderColor`, `#${color}`],
    ]),
  );
