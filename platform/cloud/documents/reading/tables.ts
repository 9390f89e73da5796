import { alignedTables } from './aligned-tables';
import { around, holds } from './area';
import type { Area } from './area';
import { framedTables } from './framed-tables';
import { withJoinedSigns } from './joined-signs';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { PageContent } from './page-content';
import { ruledTables, withoutEmpty } from './ruled-tables';
import type { Rows, Table } from './ruled-tables';
import { withSums } from './sums-below';
import { textColumns } from './text-columns';

export type { Rows, Table };

/** Each word of a page is in a table, in a figure, or text. */
export interface Layout {
  /** From top to bottom. */
  tables: Table[];
  /** The words on pictures and charts. */
  labels: Word[];
  text: Word[];
  /** What runs up or down beside the text. */
  notes: Word[];
  /** The areas of running text in the order of reading: a single one, unless the page has columns. */
  columns: Area[];
  /** The same, from top to bottom: those that stand beside each other together. */
  parts: Area[][];
}

export function layoutOf(content: PageContent): Layout {
  const drawn = ruledTables({ ...content, words: [...content.words, ...content.turned] }).flatMap(unframed);
  const isLabel = (word: Area): boolean => content.figures.some((figure) => holds(figure, word));
  const [labels, beside] = parted(without(content.words, drawn), isLabel);
  const [turnedLabels, notes] = parted(without(content.turned, drawn), isLabel);
  const ruled: Table[] = [];
  for (const table of drawn) ruled.push(table.isRuled ? withSums(table, without(beside, ruled)) : table);
  const free = without(beside, ruled);
  const rules = content.across.filter(({ from, to, at }) => {
    const area = { x0: from, x1: to, y0: at, y1: at };
    return !ruled.some((table) => holds(table, area));
  });
  const framed = framedTables(rules, free);
  const rest = without(free, framed);
  const parts = textColumns(rest, [...ruled, ...framed, ...content.figures]);
  const columns = parts.flat();
  const aligned = byColumn(rest, columns).flatMap(alignedTables);
  const tables = [...ruled, ...framed, ...aligned].map(withJoinedSigns).sort((a, b) => a.y0 - b.y0);
  return { tables, labels: [...labels, ...turnedLabels], text: without(rest, aligned), notes, columns, parts };
}

/** What stands in each column; beside them all, it belongs to the last one that begins above. */
export function byColumn<T extends Area>(things: readonly T[], columns: readonly Area[]): T[][] {
  const groups = columns.map((): T[] => []);
  for (const thing of things) {
    const column = columns.findIndex((area) => holds(area, thing));
    groups[
      column < 0
        ? Math.max(
            0,
            columns.findLastIndex(({ y0 }) => y0 <= thing.y0),
          )
        : column
    ]?.push(thing);
  }
  return groups;
}

function without(words: readonly Word[], tables: readonly Table[]): Word[] {
  const taken = new Set(tables.flatMap((table) => table.rows.flat(2)));
  return words.filter((word) => !taken.has(word));
}

const parted = (words: readonly Word[], isFirst: (word: Word) => boolean): [Word[], Word[]] => [
  words.filter(isFirst),
  words.filter((word) => !isFirst(word)),
];

/** A frame around a whole list says nothing about its columns: such a cell is a table of its own. */
function unframed(table: Table): Table[] {
  const lists: Table[] = [];
  const rows = table.rows.map((row) =>
    row.map((cell) => {
      if (linesOf(cell).filter((line) => line.parts.length > 1).length < 3) return cell;
      const found = alignedTables(cell);
      lists.push(...found);
      return without(cell, found);
    }),
  );
  if (lists.length === 0) return [table];
  const rest = withoutEmpty({ rows, columns: table.columns });
  if (rest.rows.length === 0) return lists;
  return [{ ...around(rest.rows.flat(2)), isRuled: table.isRuled, ...rest }, ...lists];
}
