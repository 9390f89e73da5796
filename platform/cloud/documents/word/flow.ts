import { around, near, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { PageFrames } from './page-frames';
import { partsOf } from './page-parts';
import type { Block, FilledPage } from './page-parts';
import { withoutRest } from './torn-paragraphs';

export interface Section {
  /** The page that it begins on, and where the text stands there. */
  page: number;
  width: number;
  height: number;
  frame: Area;
  /** In the order of reading. */
  columns: readonly Area[];
  blocks: Block[];
  startsPage: boolean;
  /** Whether the page that it ends on is full, so that the text may go on in the next one. */
  isFull: boolean;
  /** What stands above and below its pages. */
  head: string;
}

export interface HeadedPage extends FilledPage {
  /** What stands above and below its text. */
  head: string;
}

/** How far down a page is filled whose text goes on. */
const FULL = 0.85;

/** The text of all pages, which flows on from column to column and from page to page. */
export function flowOf(pages: readonly HeadedPage[], { frames, bottom }: PageFrames): Section[] {
  const sections: Section[] = [];
  pages.forEach((page, index) => {
    const frame = frames[index];
    if (!frame) return;
    const { width, height } = page.content.upright;
    const parts = partsOf(page, frame);
    // Text that ends early was meant to end there.
    const isFull = (parts.at(-1)?.at(-1)?.y1 ?? 0) > bottom * FULL;
    parts.forEach((columns, part) => {
      const last = sections.at(-1);
      const flowsOn = part > 0 || (!!last?.isFull && near(last.width, width, 1) && near(last.height, height, 1));
      const next: Section = {
        page: index,
        width,
        height,
        frame,
        columns,
        blocks: [],
        startsPage: !flowsOn,
        isFull,
        head: page.head,
      };
      const isSame = last && part === 0 && flowsOn && isLike(last, next);
      const section = isSame ? last : next;
      if (!isSame) sections.push(next);
      for (const { blocks } of columns) {
        const before = sections.findLast((each) => each.blocks.length > 0);
        section.blocks.push(...withoutRest(blocks, before?.blocks ?? []));
      }
      section.isFull = isFull;
    });
  });
  return sections.filter((section) => section.blocks.length > 0);
}

/** Whether the text of one may go on in the other; single columns may also part where their pages' heads change. */
const isLike = (a: Section, b: Section): boolean =>
  a.columns.length === b.columns.length &&
  (a.columns.length > 1 || a.head === b.head) &&
  near(widthOf(around(a.columns)), widthOf(around(b.columns)), a.width * 0.05);
