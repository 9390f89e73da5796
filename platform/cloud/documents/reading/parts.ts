import { median } from '../usual-values';
import { around, heightOf, widthOf } from './area';
import type { Area } from './area';
import type { Block } from './blocks';
import { guttersOf } from './gutters';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { runsLeft } from './right-to-left';
import { isRunning, stepOf } from './steps';
import { columnsOf, withParts } from './table-columns';
import type { Column } from './table-columns';
import { runsOf, tableAt } from './table-lines';
import { PARTS, WHITE } from './tolerances';

/** Words, and blocks that stand in no line. */
export interface Things {
  words: readonly Word[];
  blocks: readonly Block[];
}

export type Piece = Things & Area;

interface Content {
  lines: readonly Line[];
  blocks: readonly Block[];
}

/** What stands in an area: by itself, in the columns of a table, in columns that run on, or merely beside each other. */
export type Part = Content &
  ({ kind: 'whole' } | { kind: 'table'; columns: readonly Column[] } | { kind: 'columns' | 'beside'; pieces: Piece[] });

/** The parts of an area from top to bottom. */
export function partsOf({ words, blocks }: Things): Part[] {
  const size = median(words.map((word) => word.size));
  const lines = linesOf(words).map(withParts);
  const solid = [...lines.flatMap((line) => line.parts), ...blocks.filter(({ kind }) => kind !== 'turned')];
  // Wide white may go on as a narrow one by chance.
  const gutters = [WHITE.least, WHITE.wide].flatMap((width) => guttersOf(solid, size * width));
  return parted(
    { lines, blocks },
    gutters.sort((a, b) => heightOf(b) - heightOf(a)),
    size,
  );
}

/** The columns that the text of a page is set in; what goes across all of them is one. */
export function columnsIn(things: Things): Piece[][] {
  const found: Piece[][] = [];
  for (const { lines, blocks, ...part } of partsOf(things)) {
    if (part.kind === 'columns') found.push(part.pieces);
    else {
      const [before] = found.at(-1)?.length === 1 ? (found.pop() ?? []) : [];
      const words = [...(before?.words ?? []), ...wordsOf(lines)];
      found.push([pieceOf(words, [...(before?.blocks ?? []), ...blocks])]);
    }
  }
  return found;
}

const wordsOf = (lines: readonly Line[]): Word[] => lines.flatMap((line) => line.words);
const pieceOf = (words: readonly Word[], blocks: readonly Block[] = []): Piece => ({
  words,
  blocks,
  ...around([...words, ...blocks]),
});

/** White that runs down parts columns, the highest first. What they are is decided by whether they keep step. */
function parted(content: Content, gutters: readonly Area[], size: number): Part[] {
  for (const gutter of gutters) {
    const isInside = ({ y0, y1 }: Area): boolean => (y0 + y1) / 2 >= gutter.y0 && (y0 + y1) / 2 < gutter.y1;
    const own = { lines: content.lines.filter(isInside), blocks: content.blocks.filter(isInside) };
    const found =
      columnsAt(own, gutter, size) ?? tableAt(own.lines, gutter, content.lines) ?? besideAt(own, gutter, size);
    if (!found) continue;
    const { y0, y1 } = around(found.lines);
    const restOf = (isAbove: boolean): Content => {
      const isHere = (thing: Area): boolean => thing.y0 + thing.y1 < y0 + y1 === isAbove;
      return {
        lines: content.lines.filter((line) => !found.lines.includes(line) && isHere(line)),
        blocks: content.blocks.filter((block) => !found.blocks.includes(block) && isHere(block)),
      };
    };
    return [...parted(restOf(true), gutters, size), found, ...parted(restOf(false), gutters, size)];
  }
  return content.lines.length + content.blocks.length > 0 ? [{ kind: 'whole', ...content }] : [];
}

/** Columns of text that run on by themselves, in the order of reading. */
function columnsAt(content: Content, gutter: Area, size: number): Part | undefined {
  if (heightOf(gutter) < size * PARTS.leastLines) return undefined;
  const words = wordsOf(content.lines);
  const columns = columnsOf(content.lines);
  const pieces: Piece[] = [];
  columns.forEach((column, index) => {
    const [last, next] = [columns[index - 1], columns[index + 1]];
    const isInside = ({ x0, x1 }: Area): boolean =>
      (!last || x0 + x1 >= last.x1 + column.x0) && (!next || x0 + x1 < column.x1 + next.x0);
    const own = pieceOf(words.filter(isInside), content.blocks.filter(isInside));
    const [piece, text] = [pieces.at(-1), linesOf(own.words)];
    // What depends on the column before it is a part of that.
    const isBound =
      piece && (text.length < PARTS.leastLines || stepOf([linesOf(piece.words), text], size) > PARTS.mostStep);
    if (isBound) pieces.pop();
    pieces.push(isBound ? pieceOf([...piece.words, ...own.words], [...piece.blocks, ...own.blocks]) : own);
  });
  const isText = (piece: Piece): boolean => {
    const lines = linesOf(piece.words);
    const isLong = lines.length >= PARTS.leastEntries || (lines.length >= PARTS.leastLines && isRunning(lines));
    return isLong && widthOf(piece) > size * PARTS.leastWidth;
  };
  if (pieces.length < 2 || !pieces.every(isText)) return undefined;
  if (words.filter(({ text }) => runsLeft(text)).length > words.length / 2) pieces.reverse();
  return { kind: 'columns', ...content, pieces };
}

/** Texts that merely stand beside each other, such as an address and a date: their lines have no common height. */
function besideAt({ lines }: Content, gutter: Area, size: number): Part | undefined {
  if (widthOf(gutter) < size) return undefined;
  for (const run of runsOf(lines, (line, last) => line.y0 - last.y1 < heightOf(last))) {
    const words = wordsOf(run);
    const isLeft = (word: Word): boolean => word.x1 < gutter.x1;
    const texts = [words.filter(isLeft), words.filter((word) => !isLeft(word))];
    const columns = texts.map(linesOf);
    if (columns.every((column) => column.length > 1) && stepOf(columns, size) <= PARTS.leastStep)
      return { kind: 'beside', lines: run, blocks: [], pieces: texts.map((text) => pieceOf(text)) };
  }
  return undefined;
}
