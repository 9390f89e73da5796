import type { CellObject } from 'write-excel-file/universal';
import { around, near, widthOf } from '../reading/area';
import { escaped, withoutControls } from '../markup-text';
import type { Word } from '../reading/lines';
import { sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { drawnWidth, wrappedLines } from '../placed/line-ends';
import type { Cell } from '../reading/blocks';
import type { Slot } from './grid';
import { piecesOf } from './sheet-texts';

/** A cell, and its text in pieces if they don't look alike. */
export type RichCell = CellObject & { pieces?: string | undefined };

type Look = Pick<CellObject, 'fontWeight' | 'fontStyle' | 'textDecoration' | 'textColor'> &
  Required<Pick<CellObject, 'fontFamily' | 'fontSize'>>;

/** In points: of usual letters, and of any. */
export const FONT_SIZE = 11;
const [MIN_FONT_SIZE, MAX_FONT_SIZE] = [6, 72];
/** What a cell holds at most, up to the end of a word: half of Excel's letters, which counts rare signs twice. */
const PART_OF_TEXT = /\S[^]{0,16000}(?!\S)|\S[^]{0,16000}/gu;
/** Excel would read it as the sign with this number. */
const SIGN_BY_NUMBER = /_(?=x[\da-f]{4}_)/gi;
/** In points: a thicker line is drawn as Excel's next one. */
const THICK = 1.2;
/** Of 255: by how much a text differs from what is behind it. */
const CONTRAST = 12;
/** In points: a step from the side of a cell, and the white between its sides and its text. */
const [INDENT, MARGIN] = [7, 5];
/** Of a line, in sizes of its letters. */
const [LEADING, HIGH_LEADING, EAST_ASIAN] = [1.15, 1.22, 1.45];
const leadingOf = ({ text, font }: Word): number => {
  if (/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)) return EAST_ASIAN;
  return /^Ca/.test(font.family) ? HIGH_LEADING : LEADING;
};
/** How much narrower or wider than those of its font letters can be. */
const [LEAST, MOST] = [0.78, 1.15];
/** Other programs draw a text a little wider. */
const ROOM = 0.99;
/** By how much the letters of one text differ in size, unless it is meant. */
const SAME_SIZE = 0.15;

/** Excel can't draw letters wider, so they are larger. */
const sizeIn = ({ size, font: { stretch = 1 } }: Word, scale: number): number =>
  Math.min(
    MAX_FONT_SIZE,
    Math.max(MIN_FONT_SIZE, Math.round(2 * size * scale * Math.min(MOST, Math.max(LEAST, stretch))) / 2),
  );

const wordsIn = ({ texts }: Pick<Slot, 'texts'>): PlacedWord[] => texts.flatMap(({ lines }) => lines.flat());
const stepsOf = ({ indent }: Slot, scale: number): number => Math.round((indent * scale - 1) / INDENT);

/** How wide the cell has to be, in points: for its number or its longest word. */
export function widthNeeded(slot: Slot, scale: number): number {
  const widths = slot.texts.flatMap(({ cell, value, turn, lines }) => {
    if (turn ?? !(cell ?? value)) return [];
    return lines.flatMap((words) => [
      ...words.map(drawnWidth),
      // A text that took one line shall have one.
      near(around(words).y0, around(words).y1, 1.5 * (words[0]?.size ?? 0)) ? widthOf(around(words)) : 0,
      value ? words.reduce((sum, word) => sum + drawnWidth(word), 0) : 0,
    ]);
  });
  return widths.length > 0 ? (Math.max(...widths) / ROOM) * scale + stepsOf(slot, scale) * INDENT + MARGIN : 0;
}

/** How many lines the text of a cell takes there; what has no cell of its own goes on beside it. */
export function linesOf(slot: Slot, width: number, scale: number): number {
  const room = { width: (width - MARGIN - stepsOf(slot, scale) * INDENT) / scale, indent: 0 };
  return slot.texts
    .flatMap(({ lines, cell, value, turn }) =>
      lines.map((words) => (cell && !value && !turn ? wrappedLines(words, 0, room, ROOM).length : 1)),
    )
    .reduce((sum, count) => sum + count, 0);
}

export const heightNeeded = (slot: Slot, lines: number, scale: number): number =>
  slot.texts.some(({ turn }) => turn)
    ? 0
    : lines * Math.max(0, ...wordsIn(slot).map((word) => sizeIn(word, scale) * leadingOf(word)));

/** Nothing where there is nothing to see. */
export function cellOf(slot: Slot, lines: number, scale: number): RichCell | undefined {
  const { texts, strokes, ground, align, ...place } = slot;
  if (texts.length === 0 && !ground && Object.keys(strokes).length === 0) return undefined;
  const words = wordsIn(slot);
  const [first] = words;
  const behind = ground ?? (first?.isMarked ? first.ground : undefined);
  const [columns, rows, steps] = [place.right - place.left, place.bottom - place.top, stepsOf(slot, scale)];
  return {
    ...contentOf(slot, behind, scale),
    ...(behind && { backgroundColor: `#${behind}` }),
    ...(columns > 1 && { columnSpan: columns }),
    ...(rows > 1 && { rowSpan: rows }),
    ...(texts.length > 0 && { align }),
    ...(steps > 0 && { indent: steps }),
    ...(lines > 1 && { wrap: true }),
    ...(texts[0]?.turn && { textRotation: texts[0].turn }),
    ...(first && { alignVertical: texts[0]?.cell?.height ?? 'top' }),
    ...bordersOf(strokes),
  };
}

/** What is too long for a cell goes on in the rows below. */
export function inPossibleCells(row: (RichCell | undefined)[]): (RichCell | undefined)[][] {
  const parts = row.map((cell) => (typeof cell?.value === 'string' && cell.value.match(PART_OF_TEXT)) || [cell?.value]);
  const count = Math.max(...parts.map(({ length }) => length));
  if (count === 1) return [row];
  return Array.from({ length: count }, (_, part) =>
    row.map((cell, at) => {
      const [value = '', rowSpan = 1] = [parts[at]?.[part], cell?.rowSpan];
      return cell && { ...cell, value, rowSpan: part < count - 1 ? 1 : rowSpan, pieces: undefined };
    }),
  );
}

/** How light a colour looks, of 255. */
export const lightOf = (color: string): number =>
  [0.3, 0.59, 0.11].reduce((sum, share, at) => sum + share * Number.parseInt(color.slice(2 * at, 2 * at + 2), 16), 0);

function contentOf({ texts }: Slot, behind = 'ffffff', scale: number): RichCell {
  const usual = sizeOf(wordsIn({ texts }));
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
  const pieces = piecesOf(texts.flatMap(({ lines }) => lines)).map(({ text, word }) => ({
    text: text.replace(SIGN_BY_NUMBER, '_x005F_'),
    look: lookOf(word),
    xml: pieceXml(lookOf(word), word.script),
  }));
  const [first] = pieces;
  const [value] = texts.length === 1 ? texts.flatMap((text) => text.value ?? []) : [];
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

const bordersOf = (strokes: Cell['strokes']): CellObject =>
  Object.fromEntries(
    Object.entries(strokes).flatMap(([side, { color, thickness }]) => [
      [`${side}BorderStyle`, thickness > THICK ? 'medium' : 'thin'],
      [`${side}BorderColor`, `#${color}`],
    ]),
  );
