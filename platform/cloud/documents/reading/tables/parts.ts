import { median } from '../../usual-values';
import { around, heightOf, levelOf, near, overlapAcross, overlapDown, runsOf } from '../../area';
import type { Area } from '../../area';
import type { Block } from '../texts/blocks';
import { guttersOf } from './gutters';
import { isFigure, linesOf } from '../lines';
import type { Line, Word } from '../lines';
import { isLeftward } from '../letters/right-to-left';
import { goesOn, isOneText, isRunning, stepOf } from '../texts/steps';
import { columnsOf } from './table-columns';
import type { Rows } from './table-rows';
import { isMark } from '../texts/text-lines';
import { stretchesOf } from './stretches';
import type { Stretch } from './stretches';
import { PARTS, TABLES, WHITE } from '../tolerances';

/** Words, and blocks that stand in no line. */
export interface Things {
  words: readonly Word[];
  blocks: readonly Block[];
}

export type Piece = Things & Area;

export interface Content {
  lines: readonly Line[];
  blocks: readonly Block[];
}

/** What stands in an area: by itself, in the columns of a table, in columns that run on, or merely beside each other. */
export type Part = Content &
  ({ kind: 'whole' } | ({ kind: 'table' } & Stretch) | { kind: 'columns' | 'beside'; pieces: Piece[] });

/** With all that stands in it, from top to bottom. */
type PageColumn = Area & { parts: Part[] };

/** The parts of an area from top to bottom. */
export function partsOf({ words, blocks }: Things): Part[] {
  const size = median(words.map((word) => word.size));
  const lines = linesOf(words);
  const solid = [...lines.flatMap((line) => line.parts), ...solidIn(blocks)];
  const gutters = guttersOf(solid, size * WHITE.least);
  return parted(
    { lines, blocks },
    gutters.sort((a, b) => heightOf(b) - heightOf(a)),
    size,
  );
}

/** The columns that the text of a page is set in; what goes across all of them is one. */
export function columnsIn(things: Things): PageColumn[][] {
  const found: PageColumn[][] = [];
  for (const part of partsOf(things)) {
    const [before] = found.at(-1)?.length === 1 ? (found.at(-1) ?? []) : [];
    const area = around([...part.lines, ...part.blocks]);
    if (part.kind === 'columns')
      found.push(part.pieces.map((piece) => ({ ...around([piece]), parts: partsOf(piece) })));
    else if (before) Object.assign(before, around([before, area])).parts.push(part);
    else found.push([{ ...area, parts: [part] }]);
  }
  return found;
}

/** Borders stand closer to a text than its columns do. */
const solidIn = (blocks: readonly Block[]): Area[] =>
  blocks.flatMap(({ kind, x0, x1, y0, y1 }) =>
    kind === 'turned' ? [] : { x0: x0 + PARTS.border, x1: Math.max(x0 + PARTS.border, x1 - PARTS.border), y0, y1 },
  );

const partsIn = (lines: readonly Line[]): Area[] => lines.flatMap((line) => line.parts);
const wordsOf = (lines: readonly Line[]): Word[] => lines.flatMap((line) => line.words);
const pieceOf = (words: readonly Word[], blocks: readonly Block[] = []): Piece => ({
  words,
  blocks,
  ...around([...words, ...blocks]),
});

/** First the columns of text, and what stands beside blocks; then the tables in between. */
function parted(content: Content, gutters: readonly Area[], size: number): Part[] {
  for (const gutter of gutters) {
    const isInside = (thing: Area): boolean => levelOf(thing) >= gutter.y0 && levelOf(thing) < gutter.y1;
    const own = { lines: content.lines.filter(isInside), blocks: content.blocks.filter(isInside) };
    const found = columnsAt(own, gutter, size) ?? besideBlocks({ ...own, lines: content.lines });
    if (found)
      return withRest(content, [found]).flatMap((part) =>
        part.kind === 'whole' ? parted(part, gutters, size) : [part],
      );
  }
  const level = content.blocks.filter(({ kind }) => kind !== 'turned');
  // No row goes on over a picture.
  const isNext = (line: Line, last: Line): boolean =>
    !level.some(({ y0, y1 }) => y0 + y1 > last.y0 + last.y1 && y0 + y1 < line.y0 + line.y1);
  const found = runsOf(content.lines, isNext)
    .flatMap((run) => stretchesOf(run))
    .flatMap((stretch) => tableOf(stretch, size) ?? []);
  let free = content.lines.filter((line) => !found.some(({ lines }) => lines.includes(line)));
  return withRest(
    content,
    found.map((part) => {
      if (part.kind !== 'beside') return part;
      const ends = endsOf(part, free);
      free = free.filter((line) => !ends.includes(line));
      const pieces = part.pieces.map((piece) =>
        pieceOf([...piece.words, ...wordsOf(ends.filter((line) => overlapAcross(piece, line) > 0))], piece.blocks),
      );
      return { ...part, lines: [...part.lines, ...ends], pieces };
    }),
  );
}

/** These parts, and what stands above, between and below them. */
function withRest(content: Content, found: readonly Part[]): Part[] {
  const tops = found.map((part) => levelOf(around([...part.lines, ...part.blocks])));
  const rest = [-Infinity, ...tops].map((top, index): Part => {
    const isHere = (thing: Area): boolean => levelOf(thing) >= top && levelOf(thing) < (tops[index] ?? Infinity);
    return {
      kind: 'whole',
      lines: content.lines.filter((line) => isHere(line) && !found.some(({ lines }) => lines.includes(line))),
      blocks: content.blocks.filter((block) => isHere(block) && !found.some(({ blocks }) => blocks.includes(block))),
    };
  });
  return rest
    .flatMap((part, index) => [part, ...found.slice(index, index + 1)])
    .filter((part) => part.lines.length + part.blocks.length > 0);
}

/** What stands beside each other is a table if it keeps step, or else a layout. */
function tableOf(stretch: Stretch, size: number): Part | undefined {
  const { lines, cells } = stretch;
  const texts = (cells[0] ?? []).map((_, column) => cells.flatMap((row) => linesIn(row, column, size)));
  const isSingle = cells.length === 1 && lines.length > 1;
  // Two lines beside two others may be an address and a date, unless they end with numbers.
  const isSmall = cells.length + texts.length < TABLES.leastPlaces;
  const { x1 } = around(lines);
  const running = lines.filter((line, index) => isOneText(line) && goesOn(lines[index - 1], line, x1));
  const isText = isSingle || running.length > lines.length * TABLES.mostRunning;
  if (
    !isSingle &&
    (texts.length < 2 || isList(texts) || (isSmall && !texts.at(-1)?.every(({ words }) => isFigure(words.at(-1)))))
  )
    return undefined;
  if (!isText && stepOf(texts, size) > PARTS.leastStep) return { kind: 'table', blocks: [], ...stretch };
  const pieces = piecesOf({ lines, blocks: [] }, { leastLines: isSingle ? 1 : 2, mostStep: PARTS.leastStep });
  return pieces.length > 1 ? { kind: 'beside', lines, blocks: [], pieces } : undefined;
}

/** Those of a cell; where the texts of a row have a common middle, each counts as one line. */
function linesIn(row: Rows[number], column: number, size: number): Line[] {
  const cell = row[column] ?? [];
  const filled = row.filter((words) => words.length > 0);
  const lines = linesOf(cell);
  const { y0, y1 } = around(row.flat());
  const isCentred = filled.every((words) => near(levelOf(around(words)), (y0 + y1) / 2, size * PARTS.sameBase));
  const hasSeveral = isCentred && filled.some((words) => words.length > 1 && linesOf(words).length > 1);
  if (!hasSeveral || lines.length === 0) return lines;
  return [{ ...around(cell), y0, y1, words: cell.map((word) => ({ ...word, base: y1 })), parts: [] }];
}

/** The signs in front of a list's entries are no columns, also where these have several levels. */
const isList = (columns: readonly (readonly Line[])[]): boolean =>
  columns.length > 1 &&
  columns.slice(0, -1).every((lines) => {
    const isSign = ({ words: [word, next] }: Line): boolean =>
      !next && (isMark(word) || word?.text === 'o' || (columns.length === 2 && (word?.text.length ?? 0) < 4));
    return lines.filter(isSign).length > lines.length / 2;
  });

/** Columns of text that run on by themselves at both sides of a gutter, in the order of reading. */
function columnsAt(content: Content, gutter: Area, size: number): Part | undefined {
  const isLeft = ({ x0, x1 }: Area): boolean => x0 + x1 < gutter.x0 + gutter.x1;
  const words = wordsOf(content.lines);
  const pieces = [true, false].map((side) =>
    pieceOf(
      words.filter((word) => isLeft(word) === side),
      content.blocks.filter((block) => isLeft(block) === side),
    ),
  );
  const texts = pieces.map((piece) => linesOf(piece.words));
  const isText = texts.every((lines) => isRunning(lines));
  if (!isText || stepOf(texts, size) > PARTS.mostStep) return undefined;
  if (isLeftward(words)) pieces.reverse();
  return { kind: 'columns', ...content, pieces: pieces.flatMap(columnsOfPiece) };
}

/** It may have columns itself. */
function columnsOfPiece(piece: Piece): Piece[] {
  const [only, ...others] = partsOf(piece);
  return only?.kind === 'columns' && others.length === 0 ? only.pieces : [piece];
}

/** Of things beside each other, the lines in which a single text begins above the others, or ends below. */
function endsOf({ lines, blocks }: Content, others: readonly Line[]): Line[] {
  const { y0, y1 } = around([...lines, ...blocks]);
  const columns = columnsOf([...partsIn(lines), ...solidIn(blocks)]);
  const isAlone = (line: Line): boolean => columns.filter((column) => overlapAcross(column, line) > 0).length === 1;
  return [
    others.filter((line) => line.y0 + line.y1 >= 2 * y1),
    others.filter((line) => line.y0 + line.y1 <= 2 * y0).reverse(),
  ].flatMap((outside) => {
    const texts = partsIn(lines);
    const end = outside.findIndex((line) => {
      const isNext = texts.some(
        (text) => overlapAcross(text, line) > 0 && overlapDown(text, line) > -PARTS.closeLines * heightOf(line),
      );
      texts.push(line);
      return !isNext || !isAlone(line);
    });
    return outside.slice(0, end < 0 ? Infinity : end);
  });
}

/** A picture or a framed table, and the texts beside it. */
function besideBlocks({ lines, blocks }: Content): Part | undefined {
  const level = blocks.filter(({ kind }) => kind !== 'turned').sort((a, b) => a.y0 - b.y0);
  const isLevel = (block: Area, _: Area, run: readonly Area[]): boolean =>
    overlapDown(around(run), block) > PARTS.overlap;
  for (const run of runsOf(level, isLevel)) {
    const area = around(run);
    const isBeside = ({ y0, y1 }: Area): boolean => y0 + y1 > 2 * area.y0 && y0 + y1 < 2 * area.y1;
    const beside = lines.filter(isBeside);
    const all = [...beside, ...endsOf({ lines: beside, blocks: run }, lines)];
    const own = { lines: lines.filter((line) => all.includes(line)), blocks: run };
    const isText = ({ blocks: solid }: Piece): boolean => solid.length === 0;
    const pieces = runsOf(piecesOf(own), (piece, last) => isText(piece) && isText(last)).flatMap((texts) => {
      const whole = pieceOf(texts.flatMap(({ words }) => words));
      // A table beside a block has several columns.
      return texts.length > 1 && partsOf(whole).some(({ kind }) => kind === 'table') ? [whole] : texts;
    });
    if (pieces.length > 1) return { kind: 'beside', ...own, pieces };
  }
  return undefined;
}

/** What white parts; a piece that depends on the one before it, or has too few lines, is a part of that. */
function piecesOf(
  { lines, blocks }: Content,
  { leastLines, mostStep }: { leastLines: number; mostStep: number } = { leastLines: 0, mostStep: 1 },
): Piece[] {
  const words = wordsOf(lines);
  const size = median(words.map((word) => word.size));
  const columns = columnsOf([...partsIn(lines), ...solidIn(blocks)]);
  const pieces: Piece[] = [];
  columns.forEach((column, index) => {
    const last = columns[index - 1];
    const next = columns[index + 1];
    const isInside = ({ x0, x1 }: Area): boolean =>
      (!last || x0 + x1 >= last.x1 + column.x0) && (!next || x0 + x1 < column.x1 + next.x0);
    const own = pieceOf(words.filter(isInside), blocks.filter(isInside));
    const piece = pieces.at(-1);
    const text = linesOf(own.words);
    const before = linesOf(piece?.words ?? []);
    const isBound =
      text.length < leastLines ||
      (text.length > 0 && before.length > 0 && (isList([before, text]) || stepOf([before, text], size) > mostStep));
    if (piece && isBound)
      pieces.splice(-1, 1, pieceOf([...piece.words, ...own.words], [...piece.blocks, ...own.blocks]));
    else pieces.push(own);
  });
  return pieces;
}
