import { median } from '../usual-values';
import type { AlignedTable } from './aligned-tables';
import { around, heightOf, near } from './area';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { isMark } from './text-lines';
import { LABELS } from './tolerances';

/** Texts with a date or a name beside their first line, as in a curriculum vitae: a table whose cells hold running text. */
export function labelledTexts(words: readonly Word[]): AlignedTable[] {
  const lines = linesOf(words);
  const tables: AlignedTable[] = [];
  let from = 0;
  while (from < lines.length) {
    const table = tableFrom(lines.slice(from));
    if (table) tables.push(table.found);
    from += table?.count ?? 1;
  }
  return tables;
}

/** The table that begins with the first line. */
function tableFrom(lines: readonly Line[]): { found: AlignedTable; count: number } | undefined {
  for (const side of textStarts(lines[0])) {
    const end = lines.findIndex((line, index) => !keepsTo(line, side) || isApart(lines[index - 1], line));
    const own = end < 0 ? lines : lines.slice(0, end);
    const rows: [Word[], Word[]][] = [];
    for (const { words } of own) {
      const cells: [Word[], Word[]] = [
        words.filter(({ x0 }) => x0 < side - 1),
        words.filter(({ x0 }) => x0 >= side - 1),
      ];
      const last = rows.at(-1);
      if (!last || cells.every((cell) => cell.length > 0)) rows.push(cells);
      else cells.forEach((cell, column) => last[column]?.push(...cell));
    }
    const texts = own.map(({ parts }) => parts.filter(({ x1 }) => x1 > side)).filter((parts) => parts.length > 0);
    // Behind a label stands one text, not a row of cells.
    const isRunning =
      median(texts.map((parts) => parts.flatMap((part) => part.words).length)) >= LABELS.leastWords &&
      texts.filter((parts) => parts.length === 1).length > texts.length * LABELS.leastRunning;
    const isLabelled = rows.every(
      ([label]) => label.length <= LABELS.mostWords && !(label.length === 1 && isMark(label[0])),
    );
    if (rows.length < LABELS.leastRows || !isRunning || !isLabelled) continue;
    const [labels, text] = [0, 1].map((column) => around(rows.flatMap((row) => row[column] ?? [])));
    if (labels && text) return { found: { ...around(own), columns: [labels, text], rows }, count: own.length };
  }
  return undefined;
}

/** Where a text begins behind more white than there is between words. */
const textStarts = (line: Line | undefined): number[] =>
  (line?.words ?? []).flatMap((word, index, words) => {
    const last = words[index - 1];
    return last && word.x0 - last.x1 > LABELS.blank * LABELS.wider * word.size ? [word.x0] : [];
  });

/** Whether nothing runs over this side, and a text that goes on begins there. */
const keepsTo = ({ words }: Line, side: number): boolean => {
  const text = words.filter(({ x1 }) => x1 > side);
  const [first] = text;
  const last = words.findLast(({ x1 }) => x1 <= side);
  const isFree = !last || !first || first.x0 - last.x1 > LABELS.blank * first.size;
  return isFree && (!first || first.x0 > side - 1) && (!last || !first || near(first.x0, side, 1));
};

const isApart = (above: Line | undefined, line: Line): boolean =>
  !!above && line.y0 - above.y1 > LABELS.rowGap * heightOf(line);
