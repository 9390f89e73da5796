import { alignedTables } from './aligned-tables';
import { around, holds } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { PageContent } from './page-content';
import { ruledTables, withoutEmpty } from './ruled-tables';
import type { Rows, Table } from './ruled-tables';

export type { Rows, Table };

/** Each word of a page is in a table, in a figure, or text. */
export interface Layout {
  /** From top to bottom. */
  tables: Table[];
  /** The words on pictures and charts. */
  labels: Word[];
  text: Word[];
}

export function layoutOf(content: PageContent): Layout {
  const ruled = ruledTables(content).flatMap(unframed);
  const isLabel = (word: Area): boolean => content.figures.some((figure) => holds(figure, word));
  const [labels, free] = parted(without(content.words, ruled), isLabel);
  const aligned = alignedTables(free);
  const tables = [...ruled, ...aligned].sort((a, b) => a.y0 - b.y0);
  return { tables, labels, text: without(free, aligned) };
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
  return rest.rows.length === 0 ? lists : [{ ...table, ...around(rest.rows.flat(2)), ...rest }, ...lists];
}
