/*
 * Presents a paged list of file run states as one continuous run of rows that can be counted by
 * status, searched and sliced. The constructor reads each page through a cache keyed by the page
 * object, so building a new instance costs little while most pages stay the same objects. A
 * changed page must therefore arrive as a new array; one altered in place would keep its old rows
 * and counts.
 */
import type { FileRunState, FileRunStatus } from '@orvend/core-utils';
import type { PagedList } from '@orvend/workflow-utils';

type Page = PagedList<FileRunState>['pages'][number];

interface PageRows {
  readonly rows: readonly FileRunState[];
  readonly counts: Readonly<Partial<Record<FileRunStatus, number>>>;
}

/** Rows and counts by page. An event replaces one page only, so the others needn't be counted again. */
const READ = new WeakMap<Page, PageRows>();

export class FileRows {
  private readonly pages: readonly PageRows[];
  readonly total: number;

  constructor(files: PagedList<FileRunState>) {
    this.pages = files.pages.map(rowsOf);
    this.total = this.pages.reduce((sum, { rows }) => sum + rows.length, 0);
  }

  count(...statuses: readonly FileRunStatus[]): number {
    return this.pages.reduce(
      (sum, { counts }) => statuses.reduce((pageSum, status) => pageSum + (counts[status] ?? 0), sum),
      0,
    );
  }

  /** The place of the first file that has one of these statuses; -1 for none. */
  find(...statuses: readonly FileRunStatus[]): number {
    let before = 0;
    for (const { rows, counts } of this.pages) {
      if (statuses.some((status) => counts[status])) {
        // The counts have settled that this page holds a match, so only one page is ever scanned.
        // After a page of 3 rows, a match at place 1 gives 3 + 1 = 4.
        return before + rows.findIndex(({ status }) => statuses.includes(status));
      }
      before += rows.length;
    }
    return -1;
  }

  slice(start: number, end: number): readonly FileRunState[] {
    const found: FileRunState[] = [];
    let before = 0;
    for (const { rows } of this.pages) {
      // Bounds are shifted to the page's own places and held at 0, because a negative bound would
      // count from the page's end. For slice(2, 5) over pages of 3 and 4 rows, the first gives its
      // last row and the second its first two.
      found.push(...rows.slice(Math.max(0, start - before), Math.max(0, end - before)));
      before += rows.length;
    }
    return found;
  }
}

function rowsOf(page: Page): PageRows {
  const known = READ.get(page);
  if (known) return known;
  // Undefined entries are dropped, so totals and places count only the files present.
  const rows = page.filter((file) => file !== undefined);
  const counts: Partial<Record<FileRunStatus, number>> = {};
  for (const { status } of rows) counts[status] = (counts[status] ?? 0) + 1;
  const read = { rows, counts };
  READ.set(page, read);
  return read;
}
