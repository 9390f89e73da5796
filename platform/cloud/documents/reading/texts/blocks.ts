import { near } from '../../area';
import type { Area } from '../../area';
import { joinWords } from '../lines';
import type { Word } from '../lines';
import type { Paragraph } from './paragraphs';

/**
 * What a page shows, as a tree: each word, line, picture and drawing belongs to one block, and the cell of a table holds
 * blocks as a page does. Whoever makes something of a page writes this down, and looks for nothing on it.
 */
export type Block = Paragraph | Table | Figure | Line | Turned;

/** A picture, a chart or a drawing, with the words on it. */
export interface Figure extends Area {
  kind: 'figure';
  words: readonly Word[];
  /** Of the ground, which lies behind the texts of a page: the numbers of the page's objects that no other block shows. */
  objects?: readonly number[];
  /** Of a scan, whose texts are other blocks. */
  paper?: Paper;
}

/** A scan of which a part stands elsewhere as well. */
export interface Paper {
  /**
   * What was read from it and is written anew, with the lines along words: others that run through their places stay.
   * Without any, it is shown as it is.
   */
  words: readonly (Area & Pick<Word, 'line'>)[];
}

/** A drawn line that belongs to nothing else: to write on, or between two texts. */
export interface Line extends Area {
  kind: 'line';
  stroke: Stroke;
}

/** A text that runs up, down or aslant, and stands in no line. */
interface Turned extends Area {
  kind: 'turned';
  word: Word;
}

export interface Stroke {
  /** Six hexadecimal digits. */
  color: string;
  /** In points. */
  thickness: number;
  /** Where it is drawn along the side of a cell, if it is shorter. */
  part?: Pick<Area, 'x0' | 'x1'>;
}

export interface Table extends Area {
  kind: 'table';
  /** The left side of each column; the last one ends where the table does. */
  columns: readonly number[];
  rows: Row[];
  /** Things that stand beside each other, and have no columns in common with those above and below. */
  isLayout?: boolean;
  /** It goes on over several pages, and not all of them show its head. */
  hasHeadOnce?: boolean;
}

/** It begins where the one above ends, unless that stands on an earlier page. */
export interface Row extends Pick<Area, 'y0' | 'y1'> {
  /** From left to right; where one reaches over several rows, the next ones lack it. */
  cells: Cell[];
}

export interface Cell {
  column: number;
  /** How many columns and rows it takes. */
  columns: number;
  rows: number;
  blocks: readonly Block[];
  /** The lines that are drawn along its sides. */
  strokes: Partial<Record<Side, Stroke>>;
  /** The colour behind it; six hexadecimal digits. */
  ground?: string | undefined;
}

type Side = 'top' | 'right' | 'bottom' | 'left';

export const withCells = (table: Table, change: (cell: Cell, row: Row) => Cell): Table => ({
  ...table,
  rows: table.rows.map((row) => ({ ...row, cells: row.cells.map((cell) => change(cell, row)) })),
});

/** Which way the texts of a cell run that all run up or down, by how much they are turned clockwise. */
export function turnOf(blocks: readonly Block[]): number | undefined {
  const [angle, ...others] = new Set(blocks.map((block) => (block.kind === 'turned' ? block.word.angle : undefined)));
  return angle !== undefined && others.length === 0 && near(Math.abs(angle), Math.PI / 2, 0.01) ? angle : undefined;
}

/** All words below a block, in the order of reading. */
export const wordsIn = (blocks: readonly Block[]): Word[] =>
  blocks.flatMap((block) => {
    if (block.kind === 'paragraph') return block.lines.flatMap((line) => line.words);
    if (block.kind === 'table') return block.rows.flatMap(({ cells }) => cells.flatMap((cell) => wordsIn(cell.blocks)));
    if (block.kind === 'figure') return [...block.words];
    return block.kind === 'turned' ? [block.word] : [];
  });

/** Each line of it as one of the text. */
export const textOf = (blocks: readonly Block[]): string =>
  blocks
    .flatMap((block): string[] => {
      if (block.kind === 'paragraph') return block.lines.map((line) => joinWords(line.words));
      if (block.kind === 'table')
        return block.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)).join(' '));
      return [joinWords(wordsIn([block]))];
    })
    .filter(Boolean)
    .join('\n');

/** Also those in the cells of tables. */
export const figuresIn = (blocks: readonly Block[]): Figure[] =>
  blocks.flatMap((block) => {
    if (block.kind === 'table')
      return block.rows.flatMap(({ cells }) => cells.flatMap((cell) => figuresIn(cell.blocks)));
    return block.kind === 'figure' ? [block] : [];
  });
