import { around, holds } from './area';
import type { Area } from './area';
import { figuresOf } from './figures';
import { alignedTables } from './aligned-tables';
import { linesOf } from './lines';
import type { PageContent } from './page-content';
import { ruledTables, withoutEmpty } from './ruled-tables';
import type { Rows, Table } from './ruled-tables';

export type { Rows, Table };

interface Layout {
  tables: Table[];
  /** Pictures and charts. */
  figures: Area[];
}

/** What of a page is more than text, from top to bottom. */
export function layoutOf(content: PageContent): Layout {
  const ruled = ruledTables(content).flatMap(unframed);
  const figures = figuresOf(content, ruled);
  const isFree = (word: Area): boolean => ![...ruled, ...figures].some((area) => holds(area, word));
  const tables = [...ruled, ...alignedTables(content.words.filter(isFree))];
  return { tables: tables.sort((a, b) => a.y0 - b.y0), figures };
}

/** All tables of a page, with and without drawn lines. */
export const tablesOf = (content: PageContent): Table[] => layoutOf(content).tables;

/** A frame around a whole list says nothing about its columns: such a cell is a table of its own. */
function unframed(table: Table): Table[] {
  const lists: Table[] = [];
  const rows = table.rows.map((row) =>
    row.map((cell) => {
      if (linesOf(cell).filter((line) => line.parts.length > 1).length < 3) return cell;
      const found = alignedTables(cell);
      lists.push(...found);
      return found.length > 0 ? [] : cell;
    }),
  );
  if (lists.length === 0) return [table];
  const rest = withoutEmpty({ rows, columns: table.columns });
  return rest.rows.length === 0 ? lists : [{ ...table, ...around(rest.rows.flat(2)), ...rest }, ...lists];
}
