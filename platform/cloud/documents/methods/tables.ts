import * as z from 'zod';
import { PAGE_RANGE, pagesIn } from '../page-range';
import { withoutLeaders } from '../reading/leaders';
import { textOf } from '../reading/lines';
import { readPage } from '../reading/page-content';
import { readDocument } from '../reading/read-document';
import { layoutOf } from '../reading/tables';
import { defineMethod } from './method';

export const method = defineMethod({
  params: z.strictObject({ pageRange: PAGE_RANGE }),
  async run(task) {
    const pages = (pageCount: number): number[] => pagesIn(task.params.pageRange, pageCount);
    const found = await readDocument(
      task,
      (page, index) => {
        const content = withoutLeaders(readPage(page));
        return layoutOf(content).tables.map((table) => ({
          page: index + 1,
          boundingBox: content.upright.toBoundingBox(table),
          rows: table.rows.map((row) => row.map(textOf)).filter((row) => row.some(Boolean)),
        }));
      },
      { pages },
    );
    return { data: { tables: found.flat() } };
  },
});
