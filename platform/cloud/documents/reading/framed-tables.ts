import { tableBetween } from './aligned-tables';
import { near } from './area';
import type { Word } from './lines';
import type { Table } from './ruled-tables';
import type { Rule } from './shapes';

/** How far the ends of lines may lie apart that frame one table. */
const TOLERANCE = 3;
/** Above the heads, below them and at the end; more lines may part any rows. */
const HEAD_RULES = 3;
const MAX_HEADS = 3;

/** More lines of one length are a pattern, unless all of them frame one table. */
const MAX_RULES = 100;

/** Tables between lines that only go across, as in books: above the heads, below them and at the end. */
export function framedTables(rules: readonly Rule[], words: readonly Word[]): Table[] {
  const tables: Table[] = [];
  let left = words;
  const add = (table: Table | undefined): boolean => {
    const taken = new Set(table?.rows.flat(2));
    left = left.filter((word) => !taken.has(word));
    return !!table && tables.push(table) > 0;
  };
  for (const frame of framesOf(rules)) {
    if (add(tableIn(frame, left)) || frame.length > MAX_RULES) continue;
    let top = 0;
    while (top < frame.length - 1) {
      const [table, bottom] = longestTable(frame, top, left);
      add(table);
      top = bottom;
    }
  }
  return tables;
}

/** Lines of one length below each other. */
function framesOf(rules: readonly Rule[]): Rule[][] {
  const frames: Rule[][] = [];
  for (const rule of rules.toSorted((a, b) => a.at - b.at)) {
    const frame = frames.find(
      ([first]) => first && near(first.from, rule.from, TOLERANCE) && near(first.to, rule.to, TOLERANCE),
    );
    if (frame) frame.push(rule);
    else frames.push([rule]);
  }
  // Shorter lines part heads within the table of longer ones.
  const lengthOf = ([rule]: readonly Rule[]): number => (rule ? rule.to - rule.from : 0);
  return frames.filter((frame) => frame.length > 1).sort((a, b) => lengthOf(b) - lengthOf(a));
}

/** The table that begins below this line, down to the last line that still belongs to it. */
function longestTable(frame: readonly Rule[], top: number, words: readonly Word[]): [Table | undefined, number] {
  let found: [Table | undefined, number] = [undefined, top + 1];
  for (let bottom = top + 1; bottom < frame.length; bottom += 1) {
    const table = tableIn(frame.slice(top, bottom + 1), words);
    if (table) found = [table, bottom];
    // A head alone is no table yet.
    else if (bottom > top + 1) break;
  }
  return found;
}

function tableIn(frame: readonly Rule[], words: readonly Word[]): Table | undefined {
  const [above, below, bottom] = [frame[0], frame[1], frame.at(-1)];
  if (!above || !below || !bottom) return undefined;
  const isBetween = ({ x0, x1 }: Word): boolean => (x0 + x1) / 2 > above.from && (x0 + x1) / 2 < above.to;
  const table = tableBetween(above.at, bottom.at, words.filter(isBetween));
  const heads = table?.rows.findIndex((row) => row.flat().some((word) => word.y0 > below.at - TOLERANCE)) ?? 0;
  return table && { ...table, ...(heads > 0 && heads <= MAX_HEADS && frame.length === HEAD_RULES && { heads }) };
}
