import type { CellObject } from 'write-excel-file/universal';
import { around, near } from '../reading/area';
import { escaped, withoutControls } from '../markup-text';
import { linesOf as pageLines } from '../reading/lines';
import type { Word } from '../reading/lines';
import { sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import type { Cell } from '../reading/blocks';
import type { Slot } from './grid';
import { piecesOf } from './sheet-texts';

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
const WIDER = 1.01;
/** By how much the letters of one text differ in size, unless it is meant. */
const SAME_SIZE = 0.15;

/** Excel can't draw letters wider, so they are larger. */
const sizeIn = ({ size, font: { stretch = 1 } }: Word, scale: number): number => {
  const own = Math.round(10 * size * scale * Math.min(MOST, Math.max(LEAST, stretch))) / 10;
  return Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, own));
};

const wordsIn = ({ texts }: Pick<Slot, 'texts'>): PlacedWord[] => texts.flatMap(({ lines }) => lines.flat());
const stepsOf = ({ x0, texts: [text] }: Slot, scale: number): number =>
  text?.align === 'left' ? Math.max(0, Math.round(((text.x0 - x0) * scale - 1) / INDENT)) : 0;
const isTurned = ({ texts }: Slot): boolean => texts.some(({ lines }) => lines[0]?.[0]?.angle !== undefined);

/** In points: a text that needs a place of its own shall have as much room as on the page, and so take as many lines. */
export function roomNeeded(slot: Slot, scale: number): { width: number; height: number; lines: number } {
  if (isTurned(slot) || slot.texts.length === 0) return { width: 0, height: 0, lines: 0 };
  const words = wordsIn(slot);
  const isWhole = slot.texts.some(({ cell, value }) => cell ?? value);
  const lines = slot.texts.some(({ cell }) => cell) ? pageLines(words).length : slot.texts.length;
  const { x0, x1 } = around(words);
  return {
    width: isWhole ? (x1 - x0) * WIDER * scale + stepsOf(slot, scale) * INDENT + MARGIN : 0,
    height: lines * Math.max(...words.map((word) => sizeIn(word, scale) * leadingOf(word))),
    lines,
  };
}

/** Nothing where there is nothing to see. */
export function cellOf(slot: Slot, scale: number): RichCell | undefined {
  const { texts, strokes, ground, ...place } = slot;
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
    ...(texts[0] && { align: texts[0].align }),
    ...(steps > 0 && { indent: steps }),
    ...(roomNeeded(slot, scale).lines > 1 && { wrap: true }),
    ...(isTurned(slot) && { textRotation: Math.sin(first?.angle ?? 0) > 0 ? -90 : 90 }),
    ...(first && { alignVertical: texts[0]?.cell?.height ?? 'top' }),
    ...bordersOf(strokes),
  };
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
