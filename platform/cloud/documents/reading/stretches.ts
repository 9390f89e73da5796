import { median } from '../usual-values';
import { around, heightOf, near, runsOf } from './area';
import { noVotes, sidesBetween, withVotes } from './column-sides';
import type { Side, Votes } from './column-sides';
import { textsIn } from './line-texts';
import { isFigure } from './lines';
import type { Line, Word } from './lines';
import { goesOn } from './steps';
import { besideEachOther, columnOf } from './table-rows';
import type { Rows } from './table-rows';
import { PARTS, SIDES, TABLES, WHITE } from './tolerances';

/** Lines below each other that agree on where columns are, or a single one. */
export interface Stretch {
  lines: Line[];
  /** Their words by row and column. */
  cells: Rows;
}

/** Rows with the names of columns. */
const MOST_NAMES = 4;

/** Parts lines so that those which stay together agree best on the sides of their columns, however narrow the white is. */
export function stretchesOf(lines: readonly Line[], isTable: (stretch: Stretch) => boolean = () => true): Stretch[] {
  const distances = lines.slice(1).map((line, index) => distanceOf(line, lines[index]));
  const most = median(distances) + SIDES.distance;
  const isNext = (line: Line, last: Line): boolean =>
    (distanceOf(line, last) < most || isTotal(line)) &&
    // What dots lead to stands in no column.
    ![line, last].some(({ words }) => words.some((word) => word.isLed));
  const textsOf = textsIn(lines);
  return runsOf(lines, isNext).flatMap((run) => stretchesIn(run, textsOf, isTable));
}

/** A name and several amounts may stand far below the columns that they sum up. */
const isTotal = ({ parts: [name, ...amounts] }: Line): boolean =>
  !name?.words.some(isFigure) &&
  amounts.length > 2 &&
  amounts.every(({ words }) => words.every((word) => isFigure(word) && /\d[.,]\d/.test(word.text)));

/** In heights of a line. */
const distanceOf = (line: Line, last: Line | undefined): number => (line.y0 - (last?.y1 ?? 0)) / heightOf(line);

function stretchesIn(
  lines: readonly Line[],
  textsOf: (words: readonly Word[]) => Word[][],
  isTable: (stretch: Stretch) => boolean,
): Stretch[] {
  const { x0, x1 } = around(lines);
  // What stands beside each other may stand a little higher or lower, and is not parted.
  const rows = besideEachOther(lines);
  const whiteAbove = (at: number): number => distanceOf(rows[at]?.[0] as Line, rows[at - 1]?.at(-1));
  const votes = [noVotes(Math.ceil(x1 - x0) + 2)];
  for (const row of rows)
    votes.push(row.reduce((sum, { words }) => withVotes(sum, textsOf(words), x0), votes.at(-1) as Votes));
  /** The best way to part the first rows: how much they agree then, and where the last stretch begins. */
  const best = [{ weight: 0, from: 0, sides: [] as Side[] }];
  /** No table begins or ends within a sentence, nor before a line that stands closer to it than to the next one. */
  const isWithin: boolean[] = [];
  rows.forEach(([below], at) => {
    const above = rows[at - 1]?.at(-1);
    const isBelow = (line: Line | undefined): boolean =>
      !!line?.parts.some(({ x0: from, x1: to }) => near(from, below?.x0 ?? 0, 2) || near(to, below?.x1 ?? 0, 2));
    // Several lines may stand below the last text of a row.
    const next = rows.findIndex(([line], index) => index > at && !(line?.parts.length === 1 && isBelow(line)));
    const isRest = (above?.parts.length ?? 0) > 1 || isWithin[at - 1];
    const isClose = below?.parts.length === 1 && whiteAbove(at) < Math.min(0.5, next < 0 ? 1 : whiteAbove(next) - 0.25);
    isWithin.push(!!below && isBelow(above) && ((isRest && isClose) || goesOn(above, below, x1)));
  });
  rows.forEach((_, last) => {
    let found = { weight: best[last]?.weight ?? 0, from: last, sides: [] as Side[] };
    for (let from = Math.max(0, last - SIDES.mostLines); from < last; from += 1) {
      const { sides, weight } = sidesBetween(votes[from] as Votes, votes[last + 1] as Votes);
      const all = (best[from]?.weight ?? 0) + weight - SIDES.table;
      if (sides.length > 0 && all > found.weight && !isWithin[from] && !isWithin[last + 1])
        found = { weight: all, from, sides };
    }
    best.push(found);
  });
  const texts = rows.map((row) => row.flatMap(({ words }) => textsOf(words)));
  const stretches: Stretch[] = [];
  const placesOf = (sides: readonly Side[]): number[] => sides.map((side) => x0 + (side.from + side.to) / 2);
  const cellsIn = (start: number, stop: number, sides: readonly Side[]): Rows =>
    texts.slice(start, stop).map((own) => cellsOf(own, placesOf(sides)));
  for (let end = rows.length; end > 0;) {
    let { from, sides } = best[end] ?? { from: 0, sides: [] };
    // Rows above whose texts stand in the same columns belong to them, however exactly they line up.
    for (let above = best[from]; above && above.sides.length > 0 && sides.length > 0; above = best[from]) {
      const all = sidesBetween(votes[above.from] as Votes, votes[end] as Votes).sides;
      const cells = cellsIn(above.from, end, all);
      const apart = [...cellsIn(above.from, from, above.sides), ...cellsIn(from, end, sides)];
      const isSame = 2 * Math.min(above.sides.length, sides.length) >= all.length;
      const areApart = apart.every((row, at) => filledIn(row) <= filledIn(cells[at] ?? []));
      if (!isSame || !areApart || !isTable({ lines: rows.slice(above.from, end).flat(), cells })) break;
      [from, sides] = [above.from, all];
    }
    const places = placesOf(sides);
    const amounts = texts.slice(from, end).flatMap((own) => own.filter((text) => text.every(isFigure)));
    const ends = new Set(amounts.map((text) => Math.round(around(text).x1)));
    /** The cells of a row that names columns: names may be longer than these, and stand close to each other. */
    const namesAt = (at: number): Word[][] | undefined => {
      const names = (rows[at] ?? []).flatMap(namesIn);
      const cells = cellsOf(names, places);
      const isApart = cells.filter(({ length }) => length > 0).length === names.length && names.length > 1;
      return isApart && names.every(({ length }) => length <= TABLES.mostWords) ? cells : undefined;
    };
    const isNamed = (at: number): boolean =>
      whiteAbove(at) < 1 && !goesOn(rows[at - 1]?.at(-1), rows[at]?.[0] as Line, x1) && !!namesAt(at - 1);
    let start = from;
    if (sides.length > 0) while (from - start < MOST_NAMES && isNamed(start)) start -= 1;
    // Texts above a table say nothing of its columns either, but stand further away than its rows.
    let first = start;
    while (first < end - 1 && texts[first]?.length === 1) first += 1;
    const white = median(rows.slice(first + 1, end).map((_, at) => whiteAbove(first + 1 + at)));
    for (let at = first; at > start; at -= 1) if (whiteAbove(at) > white + PARTS.closeLines) start = at;
    const cells = texts.slice(start, end).map((own, index) => {
      const at = start + index;
      const isHead = at < from || (at === from && own.length < places.length);
      return (isHead && namesAt(at)) || cellsOf(own, places, ends);
    });
    stretches.unshift({ lines: rows.slice(start, end).flat(), cells: withoutLoose(cells) });
    end = start;
  }
  return stretches;
}

const filledIn = (row: Rows[number]): number => row.filter(({ length }) => length > 0).length;

/** Parted by any white that is wider than a blank or, where blanks are written, by the lack of one; a note's mark is smaller. */
function namesIn({ words }: Line): Word[][] {
  const isWritten = words.some(({ isSpaced }) => isSpaced);
  return runsOf(
    words,
    (word, last) =>
      word.x0 - last.x1 < WHITE.least * word.size &&
      (!isWritten || !!word.isSpaced || !!word.isJoined || word.size < last.size),
  );
}

/**
 * Each text belongs to the column that it begins in, and what ends where amounts do, which may reach out to the left, to that
 * of its middle; so does all where it isn't known where amounts end.
 */
function cellsOf(texts: readonly Word[][], sides: readonly number[], ends?: ReadonlySet<number>): Word[][] {
  const row: Word[][] = [[], ...sides.map(() => [])];
  const columnAt = (at: number): number => sides.filter((side) => side < at).length;
  for (const text of texts) {
    const { x0, x1 } = around(text);
    const [first, middle] = [columnAt(x0 + 1), columnAt((x0 + x1) / 2)];
    const isAmount = text.every(isFigure) || (ends?.has(Math.round(x1)) && row[first]?.length === 0);
    row[!ends || (isAmount && columnAt(x1) < first + 2) ? middle : first]?.push(...text);
  }
  return row;
}

/**
 * Columns whose texts never stand beside each other are one, unless both hold amounts: single ones, and their totals. As many
 * pairs become one as can, and of these the closest: a name at the left of its column may stand closer to the amounts before it.
 */
function withoutLoose(rows: Rows): Rows {
  const columns = (rows[0] ?? []).map((_, column) => columnOf(rows, column));
  const best = [{ pairs: 0, white: 0, starts: [] as number[] }];
  columns.forEach((words, column) => {
    const [before, last, others = []] = [best[column - 1], best[column], columns[column - 1]];
    const alone = { pairs: 0, white: 0, ...last, starts: [...(last?.starts ?? []), column] };
    const white = around(words).x0 - around(others).x1;
    const isLoose =
      !rows.some((row) => row[column - 1]?.length && row[column]?.length) &&
      !(white > 0 && white < Infinity && [...words, ...others].every(isFigure));
    const pair = before &&
      isLoose && { pairs: before.pairs + 1, white: before.white + white, starts: [...before.starts, column - 1] };
    const isBetter = pair && (pair.pairs > alone.pairs || (pair.pairs === alone.pairs && pair.white < alone.white));
    best.push(isBetter ? pair : alone);
  });
  const { pairs, starts } = best.at(-1) ?? { pairs: 0, starts: [] };
  if (pairs === 0) return rows;
  return withoutLoose(rows.map((row) => starts.map((start, at) => row.slice(start, starts[at + 1]).flat())));
}
