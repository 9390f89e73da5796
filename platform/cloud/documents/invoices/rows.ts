import { around } from '../area';
import type { Area } from '../area';
import { wordsIn } from '../reading/texts/blocks';
import type { Block } from '../reading/texts/blocks';
import type { DocumentTree } from '../reading/tree/document-tree';
import { inRunningOrder } from '../reading/letters/right-to-left';
import { joinWords, linesOf } from '../reading/lines';
import type { Line, Word } from '../reading/lines';
import { decimalSignOf } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { datesIn } from './dates';
import { covered, figuresIn } from './figures';
import type { Figure } from './figures';
import { plainWords } from './labels';

/** A text in one cell of a table, whose whole width it takes, or at one place of a line. */
export interface Piece extends Area {
  text: string;
  /** The text as `plainWords` gives it, with blanks for amounts; labels are searched there. */
  plain: string;
}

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

/** The words of a piece, and the sides of the cell that they have for themselves. */
interface Place extends Partial<Pick<Area, 'x0' | 'x1'>> {
  words: readonly Word[];
}

export function rowsOf({ pages }: DocumentTree): Row[] {
  const sign = decimalSignOf(pages.flatMap(({ content }) => content.words.map(({ text }) => text)));
  return pages.flatMap(({ running: { head, foot }, parts }, page) => {
    const blocks = parts.flat().flatMap((column) => column.blocks);
    const lines = [...partsOf(head), ...blocks.flatMap(placesIn), ...partsOf(foot)];
    return lines.map((places) => readRow(places, page, sign));
  });
}

const partsOf = (lines: readonly Line[]): Place[][] =>
  lines.map(({ parts }) => parts.map(({ words }) => ({ words: inRunningOrder(words) })));

/** What stands beside each other: in a row of a table, or on a line. */
function placesIn(block: Block): Place[][] {
  const cells = block.kind === 'table' ? block.rows.flatMap((row) => row.cells) : [];
  const holdsTables = cells.some(({ blocks }) => blocks.some(({ kind }) => kind === 'table'));
  if (block.kind === 'table' && (block.isLayout || holdsTables))
    return block.rows.flatMap(({ cells }) => {
      const lines = linesOf(cells.flatMap(({ blocks }) => wordsIn(blocks)));
      // What has a line in common belongs together, whatever frames it.
      return lines.length === 1 ? partsOf(lines) : cells.flatMap(({ blocks }) => blocks.flatMap(placesIn));
    });
  if (block.kind !== 'table') return partsOf(linesOf(wordsIn([block])));
  const sides = [...block.columns, block.x1];
  return block.rows.map((row) =>
    row.cells
      .map(({ column, columns, blocks }) => ({
        ...{ words: wordsIn(blocks), x0: sides[column] ?? 0, x1: sides[column + columns] ?? 0 },
      }))
      .filter(({ words }) => words.length > 0),
  );
}

function readRow(places: readonly Place[], page: number, sign: DecimalSign | undefined): Row {
  const figures: PlacedFigure[] = [];
  const pieces = places.map(({ words, ...sides }): Piece => {
    const text = joinWords(words);
    const found = figuresIn(text, sign);
    const plain = covered(
      plainWords(text),
      found.filter(({ isMoney }) => isMoney),
      ' ',
    );
    const piece = { ...around(words), ...sides, text, plain };
    figures.push(...found.map((figure) => ({ ...figure, piece })));
    return piece;
  });
  return { ...around(pieces), page, pieces, figures, amounts: figures.filter(({ isMoney }) => isMoney) };
}

export const says = ({ plain }: Piece): boolean => /\p{L}{2}/u.test(plain);

/** Whether an amount stands for itself, outside of any text. */
export const hasPrice = ({ amounts }: Row): boolean => amounts.some(({ piece }) => !says(piece));

/** Something with its price: what else stands there tells of that thing, and not of the whole paper. */
export const isEntry = (row: Row): boolean =>
  hasPrice(row) && row.pieces.some((piece) => says(piece) && datesIn(piece.text).length === 0);
