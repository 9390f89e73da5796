import { around } from '../reading/area';
import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Block, Table } from '../reading/blocks';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords, linesOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { decimalSignOf } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { covered, figuresIn } from './figures';
import type { Figure } from './figures';
import { plainWords } from './labels';

/** A text in one cell of a table, or at one place of a line. */
export interface Piece extends Area {
  text: string;
  /** The text as `plainWords` gives it, with blanks for amounts; labels are searched there. */
  plain: string;
  /** Of the letters. */
  size: number;
  /** The sides of its column. */
  column: Column;
}

type Column = Pick<Area, 'x0' | 'x1'>;

export interface PlacedFigure extends Figure {
  piece: Piece;
}

/** What stands beside each other: a line of a text, or a row of a table. */
export interface Row extends Area {
  page: number;
  pieces: readonly Piece[];
  figures: readonly PlacedFigure[];
  /** The figures that are money. */
  amounts: readonly PlacedFigure[];
}

interface Place {
  words: readonly Word[];
  column: Column;
}

export function rowsOf({ pages }: DocumentTree): Row[] {
  const sign = decimalSignOf(pages.flatMap(({ content }) => content.words.map(({ text }) => text)));
  return pages.flatMap(({ running: { head, foot }, parts }, page) => {
    const texts = parts.flat().flatMap((column) => rowsIn(column.blocks));
    return [...head.map(lineOf), ...texts, ...foot.map(lineOf)].flatMap((lines) => {
      const rows = lines.map((places) => rowOf(places, page, sign));
      // A row with several amounts below each other is several rows.
      if (rows.filter(({ amounts }) => amounts.length > 0).length !== 1) return rows;
      return [
        rowOf(
          lines.flat().sort((a, b) => a.column.x0 - b.column.x0),
          page,
          sign,
        ),
      ];
    });
  });
}

/** The lines of each row, with what stands beside each other. */
const rowsIn = (blocks: readonly Block[]): Place[][][] =>
  blocks.flatMap((block) => {
    if (block.kind !== 'table') return linesOf(wordsIn([block])).map(lineOf);
    return block.rows.flatMap((row) => {
      const places = placesIn({ ...block, rows: [row] });
      const lines = linesOf(places.flatMap(({ words }) => words)).map(({ parts }) =>
        parts.flatMap((part) =>
          places
            .map(({ words, column }) => ({ words: part.words.filter((word) => words.includes(word)), column }))
            .filter(({ words }) => words.length > 0),
        ),
      );
      // A cell with a table has rows of its own.
      const isRow = row.cells.every(({ blocks: inner }) => inner.every(({ kind }) => kind !== 'table'));
      return isRow ? [lines] : lines.map((line) => [line]);
    });
  });

const lineOf = ({ parts }: Line): Place[][] => [parts.map((part) => ({ words: part.words, column: part }))];

/** What stands in each cell, also in those of the tables in it. */
const placesIn = ({ rows, columns, x1 }: Table): Place[] =>
  rows.flatMap(({ cells }) =>
    cells.flatMap(({ blocks, ...cell }) => {
      const column = { x0: columns[cell.column] ?? x1, x1: columns[cell.column + cell.columns] ?? x1 };
      return blocks.flatMap((block) =>
        block.kind === 'table' ? placesIn(block) : [{ words: wordsIn([block]), column }],
      );
    }),
  );

function rowOf(places: readonly Place[], page: number, sign: DecimalSign): Row {
  const figures: PlacedFigure[] = [];
  const pieces = places.map(({ words, column }): Piece => {
    // “R E C H N U N G” is a word too.
    const text = joinWords(words).replace(/^(?:\p{L} ){3,}\p{L}$/u, (spaced) => spaced.replaceAll(' ', ''));
    const found = figuresIn(text, sign);
    const plain = covered(
      plainWords(text),
      found.filter(({ isMoney }) => isMoney),
      ' ',
    );
    const piece = { ...around(words), text, plain, size: words[0]?.size ?? 0, column };
    figures.push(...found.map((figure) => ({ ...figure, piece })));
    return piece;
  });
  return { ...around(pieces), page, pieces, figures, amounts: figures.filter(({ isMoney }) => isMoney) };
}

export const says = ({ plain }: Piece): boolean => /\p{L}{2}/u.test(plain);
