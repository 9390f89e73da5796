import type { FigurePicture } from '../placed/figure-pictures';
import { around, heightOf } from '../area';
import type { Area } from '../area';
import { figuresIn, textOf as labelOf, wordsIn } from '../reading/texts/blocks';
import type { Block, Cell, Figure } from '../reading/texts/blocks';
import { SCRIPTS } from '../reading/lines';
import type { Word } from '../reading/lines';
import { runningText, styledRuns } from '../reading/texts/paragraphs';
import type { PlacedWord } from '../reading/texts/text-lines';
import { mostFrequent } from '../usual-values';
import type { CellValue } from './cell-value';

/** One cell of a sheet, or several that are one; its area is that of its words. */
export interface SheetCell extends Area, Partial<Pick<Cell, 'strokes' | 'ground'>> {
  column: number;
  columns: number;
  rows: number;
  text: string;
  /** As they were broken on purpose; Excel breaks the others. */
  lines: readonly (readonly PlacedWord[])[];
  /** Below its text. */
  pictures: readonly { picture: FigurePicture; text: string }[];
  align: 'left' | 'center' | 'right';
  /** In points: how far it begins behind the others of its column. */
  indent: number;
  value?: CellValue | undefined;
  /** Whether it is a text of one line, which goes on over the empty cells beside it. */
  isLine?: boolean;
}

/** In points: a text further behind the others of its column has only this one to stand in. */
const DEEPEST = 60;
/** In points: the white between two columns. */
const BESIDE = 7;
/** In points: a watermark has larger letters. */
const MOST_TURNED = 11;
/** Bullets by the names that symbol fonts give them. */
const BULLETS = /[\uF0A7\uF0B7]/g;

/** Without lines and a colour of its own. */
export const isPlain = ({ ground, strokes = {} }: SheetCell): boolean => !ground && Object.keys(strokes).length === 0;

/** What stands in a cell. */
export function sheetCell(
  blocks: readonly Block[],
  pictures: ReadonlyMap<Figure, FigurePicture>,
  place: Partial<Pick<Cell, 'column' | 'columns' | 'rows' | 'strokes' | 'ground'>> = {},
): SheetCell {
  const shown = figuresIn(blocks).flatMap((figure) => {
    const picture = pictures.get(figure);
    return picture ? [{ picture, text: labelOf([figure]) }] : [];
  });
  const lines = blocks.flatMap(linesIn).filter(({ length }) => length > 0);
  const aligns = new Set(blocks.map((block) => (block.kind === 'paragraph' ? block.align : 'left')));
  const [align] = aligns.size === 1 ? aligns : [];
  return {
    ...around([...lines.flat(), ...shown.map(({ picture }) => picture)]),
    ...{ column: 0, columns: 1, rows: 1, indent: 0 },
    align: align === 'justified' || !align ? 'left' : align,
    ...{ lines, pictures: shown, text: textOf(lines) },
    ...place,
  };
}

function linesIn(block: Block): PlacedWord[][] {
  if (block.kind === 'figure' || block.kind === 'line') return [];
  if (block.kind === 'table') return block.rows.map(({ cells }) => wordsIn(cells.flatMap(({ blocks }) => blocks)));
  if (block.kind === 'turned') return [[upright(block.word)]];
  const words = runningText(block.lines);
  const [first] = words;
  return [block.hasBullet && first ? [{ ...first, text: '•' }, ...words] : words];
}

/** What runs up or down on the page is read as all else. */
const upright = (word: Word): Word => ({
  ...word,
  ...{ x1: word.x0 + heightOf(word), size: Math.min(word.size, MOST_TURNED) },
});

/** Neighbours that look alike; the mark of a note is no digit of the number beside it. */
export const piecesOf = (words: readonly PlacedWord[]): { text: string; word: PlacedWord }[] =>
  styledRuns(
    words.map((word) => {
      const script = word.script && SCRIPTS[word.script];
      const text = word.text.replace(BULLETS, '•');
      return { ...word, text: script ? text.replace(/\d/g, (digit) => script[Number(digit)] ?? '') : text };
    }),
  );

const textOf = (lines: SheetCell['lines']): string =>
  lines
    .map((words) => piecesOf(words).reduce((all, { text, word }) => all + (all && word.tab ? '  ' : '') + text, ''))
    .join('\n');

/** The cells of a column stand at the same side, as most of them do on the page. */
export function aligned(rows: readonly SheetCell[][]): SheetCell[][] {
  const columns: SheetCell[][] = [];
  for (const cell of rows.flat()) if (cell.text && cell.columns === 1) (columns[cell.column] ??= []).push(cell);
  const sides = columns.map((cells) => {
    const counts = new Map<SheetCell['align'], number>();
    for (const { align } of cells) counts.set(align, (counts.get(align) ?? 0) + 1);
    const usual = mostFrequent(counts) ?? 'left';
    // Amounts of one length begin at one place as well.
    const isAmount = cells.filter(({ value }) => value).length * 2 > cells.length;
    return { align: usual === 'left' && isAmount ? 'right' : usual, x0: around(cells).x0 };
  });
  return rows.map((row) =>
    row.map((cell) => {
      const { align, x0 } = (cell.columns === 1 && sides[cell.column]) || cell;
      const indent = cell.text && align === 'left' ? cell.x0 - x0 : 0;
      // It would stick to the number before it.
      const isBeside = align === 'left' && sides[cell.column - 1]?.align === 'right';
      return { ...cell, align, indent: (indent < DEEPEST ? indent : 0) + (isBeside ? BESIDE : 0) };
    }),
  );
}
