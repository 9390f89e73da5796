import { median } from '../usual-values';
import type { AlignedTable } from './aligned-tables';
import { around, heightOf, near, widthOf } from './area';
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
    if (labels && text && widthOf(labels) < widthOf(text))
      return { found: { ...around(own), columns: [labels, text], rows }, count: own.length };
  }
  return undefined;
}

/** Where a text begins behind more white than there is between the words of its line. */
const textStarts = (line: Line | undefined): number[] =>
  (line?.words ?? []).flatMap((word, index, words) => (isApartFrom(words, index) ? [word.x0] : []));

function isApartFrom(words: readonly Word[], at: number): boolean {
  const gaps = words.map((word, index) => word.x0 - (words[index - 1]?.x1 ?? word.x0));
  const [gap = 0, word] = [gaps[at], words[at]];
  const blank = median(gaps.filter((_, index) => index > 0 && index !== at));
  return !!word && at > 0 && gap > LABELS.gap * word.size && gap > blank * LABELS.wider;
}

/** Whether nothing runs over this side, and a text that goes on begins there. */
function keepsTo({ words }: Line, side: number): boolean {
  const first = words.findIndex(({ x1 }) => x1 > side);
  const word = words[first];
  return !word || (word.x0 > side - 1 && (first === 0 || (near(word.x0, side, 1) && isApartFrom(words, first))));
}

const isApart = (above: Line | undefined, line: Line): boolean =>
  !!above && line.y0 - above.y1 > LABELS.rowGap * heightOf(line);
