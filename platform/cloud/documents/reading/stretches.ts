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
import { SIDES } from './tolerances';

/** Lines below each other that agree on where columns are, or a single one. */
export interface Stretch {
  lines: Line[];
  /** Their words by row and column. */
  cells: Rows;
}

/** Parts lines so that those which stay together agree best on the sides of their columns, however narrow the white is. */
export function stretchesOf(lines: readonly Line[]): Stretch[] {
  const distances = lines.slice(1).map((line, index) => distanceOf(line, lines[index]));
  const most = median(distances) + SIDES.distance;
  const isNext = (line: Line, last: Line): boolean =>
    (distanceOf(line, last) < most || isTotal(line)) &&
    // What dots lead to stands in no column.
    ![line, last].some(({ words }) => words.some((word) => word.isLed));
  const textsOf = textsIn(lines);
  return runsOf(lines, isNext).flatMap((run) => stretchesIn(run, textsOf));
}

/** A name and several amounts may stand far below the columns that they sum up. */
const isTotal = ({ parts: [name, ...amounts] }: Line): boolean =>
  !name?.words.some(isFigure) &&
  amounts.length > 2 &&
  amounts.every(({ words }) => words.every((word) => isFigure(word) && /\d[.,]\d/.test(word.text)));

/** In heights of a line. */
const distanceOf = (line: Line, last: Line | undefined): number => (line.y0 - (last?.y1 ?? 0)) / heightOf(line);

function stretchesIn(lines: readonly Line[], textsOf: (words: readonly Word[]) => Word[][]): Stretch[] {
  const { x0, x1 } = around(lines);
  // What stands beside each other may stand a little higher or lower, and is not parted.
  const rows = besideEachOther(lines);
  const votes = [noVotes(Math.ceil(x1 - x0) + 2)];
  for (const row of rows)
    votes.push(row.reduce((sum, { words }) => withVotes(sum, textsOf(words), x0), votes.at(-1) as Votes));
  /** The best way to part the first rows: how much they agree then, and where the last stretch begins. */
  const best = [{ weight: 0, from: 0, sides: [] as Side[] }];
  /** No table begins or ends within a sentence, nor before a line that stands closer to it than to the next one. */
  const isWithin = rows.map((row, at) => {
    const [above, below, next] = [rows[at - 1]?.at(-1), row[0], rows[at + 1]?.[0]];
    const isBelow = above?.parts.some((part) => near(part.x0, below?.x0 ?? 0, 2) || near(part.x1, below?.x1 ?? 0, 2));
    if (!above || !below || !isBelow) return false;
    const [white, far] = [distanceOf(below, above), next ? distanceOf(next, below) : Infinity];
    const isRest = above.parts.length > 1 && below.parts.length === 1 && white < Math.min(0.5, far - 0.25);
    return isRest || goesOn(above, below, x1);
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
  const stretches: Stretch[] = [];
  for (let end = rows.length; end > 0;) {
    const { from, sides } = best[end] ?? { from: 0, sides: [] };
    const places = sides.map((side) => x0 + (side.from + side.to) / 2);
    const cells = rows
      .slice(from, end)
      .map((row) => columnsOf(row.map(({ words }) => cellsOf(textsOf(words), places))).map((cell) => cell.flat()));
    stretches.unshift({ lines: rows.slice(from, end).flat(), cells: withoutLoose(cells) });
    end = from;
  }
  return stretches;
}

/** Each text belongs to the column that it begins in, and an amount, which may reach out to the left, to that of its middle. */
function cellsOf(texts: readonly Word[][], sides: readonly number[]): Word[][] {
  const row: Word[][] = [[], ...sides.map(() => [])];
  for (const text of texts) {
    const { x0, x1 } = around(text);
    const at = text.every(isFigure) ? (x0 + x1) / 2 : x0 + 1;
    row[sides.filter((side) => side < at).length]?.push(...text);
  }
  return row;
}

/** The cells of each column. */
const columnsOf = (rows: Rows): Rows => (rows[0] ?? []).map((_, column) => rows.map((row) => row[column] ?? []));

/** Columns whose texts never stand beside each other are one, unless both hold amounts: single ones, and their totals. */
function withoutLoose(rows: Rows): Rows {
  const [first] = (rows[0] ?? [])
    .slice(1)
    .flatMap((_, column) => {
      const isLoose = rows.every((row) => !row[column]?.length || !row[column + 1]?.length);
      const [words, next] = [columnOf(rows, column), columnOf(rows, column + 1)];
      const white = around(next).x0 - around(words).x1;
      const areAmounts = white > 0 && [...words, ...next].every(isFigure);
      return isLoose && !areAmounts ? [{ column, white }] : [];
    })
    .sort((a, b) => a.white - b.white);
  if (!first) return rows;
  const { column } = first;
  return withoutLoose(
    rows.map((row) => [...row.slice(0, column), row.slice(column, column + 2).flat(), ...row.slice(column + 2)]),
  );
}
