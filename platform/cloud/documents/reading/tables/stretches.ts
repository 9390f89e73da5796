import { median } from '../../usual-values';
import { around, heightOf, near, overlapAcross, runsOf } from '../../area';
import { noVotes, sidesBetween, withVotes } from './column-sides';
import type { Votes } from './column-sides';
import type { Side } from './grids';
import { isFigure } from '../lines';
import type { Line, Part, Word } from '../lines';
import { goesOn } from '../texts/steps';
import { besideEachOther, columnOf } from './table-rows';
import type { Rows } from './table-rows';
import { PARTS, SIDES, TABLES, WHITE } from '../tolerances';

/** Lines below each other that agree on where columns are, or a single one. */
export interface Stretch {
  lines: Line[];
  /** Their words by row and column. */
  cells: Rows;
}

/** Parts lines so that those which stay together agree best on the sides of their columns, however narrow the white is. */
export function stretchesOf(lines: readonly Line[]): Stretch[] {
  // What dots lead to stands in no column.
  const isLed = ({ words }: Line): boolean => words.some((word) => word.isLed);
  return runsOf(lines, (line, last) => !isLed(line) && !isLed(last)).flatMap((run) => stretchesIn(run));
}

function stretchesIn(lines: readonly Line[]): Stretch[] {
  const { x0, x1 } = around(lines);
  // What stands beside each other may stand a little higher or lower, and is not parted.
  const rows = besideEachOther(lines);
  /** In heights of a line. */
  const whites = rows.map(([line], at) => (line ? (line.y0 - (rows[at - 1]?.at(-1)?.y1 ?? 0)) / heightOf(line) : 0));
  const votes = [noVotes(Math.ceil(x1 - x0) + 2)];
  for (const row of rows) votes.push(row.reduce((sum, { parts }) => withVotes(sum, parts, x0), votes.at(-1) as Votes));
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
    // The rest of a cell stays below it; what reaches below others is a text of its own.
    const isInCell = above?.parts.filter((part) => below && overlapAcross(part, below) > 0).length === 1;
    const isRest = isInCell && (above.parts.length > 1 || isWithin[at - 1]);
    const isClose = below?.parts.length === 1 && (whites[at] ?? 0) < Math.min(0.5, (whites[next] ?? 1.25) - 0.25);
    isWithin.push(!!below && isBelow(above) && ((isRest && isClose) || goesOn(above, below, x1)));
  });
  const usual = median(whites.filter((_, at) => at > 0 && !isWithin[at]));
  /** By how much the white between all rows down to each is wider than usual. */
  const gaps = [0];
  for (const white of whites.slice(1)) gaps.push((gaps.at(-1) ?? 0) + Math.max(0, white - usual));
  rows.forEach((_, last) => {
    let found = { weight: best[last]?.weight ?? 0, from: last, sides: [] as Side[] };
    for (let from = Math.max(0, last - SIDES.mostLines); from < last; from += 1) {
      const { sides, weight } = sidesBetween(votes[from] as Votes, votes[last + 1] as Votes);
      const all =
        (best[from]?.weight ?? 0) + weight - SIDES.table - SIDES.parting * ((gaps[last] ?? 0) - (gaps[from] ?? 0));
      if (sides.length > 0 && all > found.weight && !isWithin[from] && !isWithin[last + 1])
        found = { weight: all, from, sides };
    }
    best.push(found);
  });
  const texts = rows.map((row) => row.flatMap(({ parts }) => parts));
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
      if (!isSame || !areApart) break;
      [from, sides] = [above.from, all];
    }
    const places = placesOf(sides);
    /** The cells of a row that names columns: names may be longer than these, and stand close to each other. */
    const namesAt = (at: number): Word[][] | undefined => {
      const names = (rows[at] ?? []).flatMap(namesIn);
      const cells = cellsOf(names, places);
      const isApart = cells.filter(({ length }) => length > 0).length === names.length && names.length > 1;
      return isApart && names.every(({ words }) => words.length <= TABLES.mostWords) ? cells : undefined;
    };
    /** The last row of a table above names nothing. */
    const isNamed = (at: number): boolean =>
      best[at]?.sides.length === 0 && !!namesAt(at - 1) && !goesOn(rows[at - 1]?.at(-1), rows[at]?.[0] as Line, x1);
    let start = from;
    if (sides.length > 0) while (isNamed(start)) start -= 1;
    // Texts above a table say nothing of its columns either, but stand further away than its rows.
    let first = start;
    while (first < end - 1 && texts[first]?.length === 1) first += 1;
    const white = median(whites.slice(first + 1, end)) + PARTS.closeLines;
    start = Math.max(
      start,
      whites.findLastIndex((own, at) => at > start && at <= first && own > white),
    );
    const cells = texts.slice(start, end).map((own, index) => {
      const at = start + index;
      const isHead = at < from || (at === from && own.length < places.length);
      return (isHead && namesAt(at)) || cellsOf(own, places, true);
    });
    stretches.unshift({ lines: rows.slice(start, end).flat(), cells: withoutLoose(cells) });
    end = start;
  }
  return stretches;
}

const filledIn = (row: Rows[number]): number => row.filter(({ length }) => length > 0).length;

/** Parted by any white that is wider than a blank. */
const namesIn = ({ words }: Line): Part[] =>
  runsOf(words, (word, last) => word.x0 - last.x1 < WHITE.least * word.size).map((own) => ({
    ...around(own),
    words: own,
  }));

/** Each text belongs to the column that it begins in, and amounts, which may reach out to the left, to that of their middle. */
function cellsOf(texts: readonly Part[], sides: readonly number[], isRow = false): Word[][] {
  const row: Word[][] = [[], ...sides.map(() => [])];
  const columnAt = (at: number): number => sides.filter((side) => side < at).length;
  for (const { x0, x1, words } of texts) {
    const first = columnAt(x0 + 1);
    const middle = columnAt((x0 + x1) / 2);
    row[!isRow || words.every(isFigure) ? middle : first]?.push(...words);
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
    const before = best[column - 1];
    const last = best[column];
    const others = columns[column - 1] ?? [];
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
