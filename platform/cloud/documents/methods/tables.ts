/*
 * Finds the tables on the chosen pages and returns each with its page number, bounding box and
 * rows of text. The words of all pages go through withWholeNumbers together, and only then does
 * each page become a tree of blocks, from which tables are picked, nested ones included.
 */
import * as z from 'zod';
import { PAGE_RANGE, pagesIn } from '../page-range';
import { textOf } from '../reading/texts/blocks';
import type { Block, Table } from '../reading/texts/blocks';
import { readPage } from '../reading/pages/page-content';
import { PageReader } from '../reading/tree/page-tree';
import { readDocument } from '../reading/pages/read-document';
import { withWholeNumbers } from '../reading/texts/whole-numbers';
import { defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({ pageRange: PAGE_RANGE }),
  async run(task) {
    const pages = (pageCount: number): number[] => pagesIn(task.params.pageRange, pageCount);
    const read = await readDocument(task, (page, index) => ({ index, ...readPage(page) }), { pages });
    const numbered = withWholeNumbers(read.map(({ words }) => words));
    const tables = read.flatMap((page, at) => {
      // `at` counts the pages that were read and pairs them with their words; `page.index` is the
      // place in the document, which differs once a range skips pages.
      const blocks = new PageReader({ ...page, words: numbered[at] ?? [] }).parts().flat();
      return tablesIn(blocks.flatMap((column) => column.blocks)).map((table) => ({
        page: page.index + 1,
        boundingBox: page.upright.toBoundingBox(table),
        rows: textsIn(table),
      }));
    });
    return { data: { tables } };
  },
});

/** A frame around a text is no table, nor are two things that stand beside each other. */
const tablesIn = (blocks: readonly Block[]): Table[] =>
  blocks.flatMap((block) => {
    if (block.kind !== 'table') return [];
    // Cells are searched even when the table around them is dropped: a one-column frame holding a
    // 3 by 2 table yields just the inner one.
    const inside = block.rows.flatMap(({ cells }) => cells.flatMap((cell) => tablesIn(cell.blocks)));
    return block.isLayout || block.columns.length < 2 || block.rows.length < 2 ? inside : [block, ...inside];
  });

/** With an empty text where a cell goes on. */
const textsIn = ({ columns, rows }: Table): string[][] =>
  rows
    .map(({ cells }) => columns.map((_, column) => textOf(cells.find((cell) => cell.column === column)?.blocks ?? [])))
    .filter((row) => row.some(Boolean));
