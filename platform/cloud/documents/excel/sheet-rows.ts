import type { FigurePicture } from '../pictures/figure-pictures';
import { heightOf, widthOf } from '../reading/area';
import { textOf, wordsIn } from '../reading/blocks';
import type { Block, Cell, Figure, Row, Table } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { headRows, isNumeric } from './heads';
import type { Notation } from './numbers';

/** In points, at least. */
export const ROW_HEIGHT = 15;
const COLUMN_WIDTH = 60;

export interface SheetCell {
  text: string;
  isBold?: boolean;
  /** Of its letters, in the document. */
  size?: number | undefined;
  /** What the cell is in a table. */
  kind?: 'head' | 'body';
  align?: 'left' | 'center' | 'right';
  strokes?: Cell['strokes'];
  /** How many columns and rows it takes. */
  span?: readonly [columns: number, rows: number];
  /** Six hexadecimal digits. */
  ground?: string | undefined;
  color?: string | undefined;
  /** It reaches over the rows below, which are left free for it. */
  picture?: FigurePicture & { text: string };
}

/** A line of text is a single cell, unless it consists of things that stand apart. */
export type SheetRow = (SheetCell | undefined)[];

/** What is the same for all of a document. */
export interface SheetContext {
  notation: Notation;
  pictures: ReadonlyMap<Figure, FigurePicture>;
}

/** In sizes of a letter: texts further apart than the first don't follow each other in a sentence; white of a line's height. */
const [APART, ROOM] = [2, 0.8];
/** Of 255. */
const LIGHT = 170;

/** Where the page has room for a line, the sheet has an empty row. */
export function sheetRows(blocks: readonly Block[], context: SheetContext): SheetRow[] {
  let above: Block | undefined;
  return blocks.flatMap((block) => {
    const rows = rowsOf(block, context);
    const size = wordsIn([block])[0]?.size ?? ROW_HEIGHT;
    const isApart = rows.length > 0 && above && block.y0 - above.y1 > size * ROOM;
    if (rows.length > 0) above = block;
    return isApart ? [[], ...rows] : rows;
  });
}

function rowsOf(block: Block, context: SheetContext): SheetRow[] {
  switch (block.kind) {
    case 'paragraph':
      return block.lines.map((line) => lineRow(line.words));
    case 'turned':
      return [[{ text: block.word.text }]];
    case 'line':
      return [];
    case 'figure': {
      const picture = context.pictures.get(block);
      const rows = Array.from({ length: Math.ceil(heightOf(block) / ROW_HEIGHT) }, (): SheetRow => []);
      // What stands beside it begins in a free column.
      const free = Array<undefined>(Math.floor(widthOf(block) / COLUMN_WIDTH)).fill(undefined);
      rows[0] = picture ? [{ text: '', picture: { ...picture, text: textOf([block]) } }, ...free] : [];
      return rows;
    }
    case 'table':
      // A frame around a text is no table.
      return isData(block) ? tableRows(block, context) : block.rows.flatMap((row) => besideEachOther(row, context));
  }
}

const isData = ({ isLayout, columns, rows }: Table): boolean =>
  !isLayout &&
  columns.length > 1 &&
  rows.every(({ cells }) =>
    cells.every(({ blocks }) => blocks.every(({ kind }) => kind === 'paragraph' || kind === 'turned')),
  );

/** With an empty column between them. */
const besideEachOther = ({ cells }: Row, context: SheetContext): SheetRow[] =>
  cells.reduce<SheetRow[]>((left, cell) => {
    const right = sheetRows(cell.blocks, context);
    if (left.length === 0 || right.length === 0) return left.length === 0 ? right : left;
    const width = Math.max(...left.map((row) => row.length)) + 1;
    return Array.from({ length: Math.max(left.length, right.length) }, (_, index) => {
      const [own = [], other = []] = [left[index], right[index]];
      return other.length > 0 ? [...own, ...Array<undefined>(width - own.length).fill(undefined), ...other] : own;
    });
  }, []);

export function lineRow(words: readonly Word[]): SheetRow {
  const pieces: Word[][] = [];
  let last: Word | undefined;
  for (const word of words) {
    if (last && word.x0 - last.x1 < last.size * APART) pieces.at(-1)?.push(word);
    else pieces.push([word]);
    last = word;
  }
  return pieces.map((piece) => ({ text: joinWords(piece), ...lookOf(piece) }));
}

const lookOf = (words: readonly Word[]): Pick<SheetCell, 'isBold' | 'size'> => ({
  isBold: words.length > 0 && words.every((word) => word.font.bold),
  size: words[0]?.size,
});

function tableRows(table: Table, { notation }: SheetContext): SheetRow[] {
  const heads = headRows(table, notation);
  const numeric = table.columns.map((_, column) => isNumeric(table.rows.slice(heads), column, notation));
  return table.rows.map(({ cells }, index) => {
    const row: SheetRow = table.columns.map(() => undefined);
    for (const { column, columns, rows, blocks, strokes, ground } of cells) {
      const [words, text, first] = [wordsIn(blocks), textOf(blocks), blocks.at(0)];
      const word = words.at(0);
      const color = word?.font.color;
      const align = first?.kind === 'paragraph' && first.align !== 'justified' ? first.align : 'left';
      // What stands above numbers, or in place of one.
      const isRight = numeric[column] === true && columns === 1 && (index < heads || /^[-–—―.]+$/.test(text));
      row[column] = {
        text,
        ...lookOf(words),
        kind: index < heads ? 'head' : 'body',
        align: isRight ? 'right' : align,
        strokes,
        span: [columns, rows],
        ground: ground ?? word?.ground,
        // Light text can only be read on its ground.
        color: color && (ground ?? word.ground ?? !isLight(color)) ? color : undefined,
      };
    }
    return row;
  });
}

const isLight = (color: string): boolean =>
  [0, 2, 4].every((place) => Number.parseInt(color.slice(place, place + 2), 16) > LIGHT);
