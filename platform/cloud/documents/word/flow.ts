import { around, heightOf, near, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { DocumentTree } from '../reading/document-tree';
import { withNotes } from './notes';
import { LEAST_HEIGHT, isLevel, placedBlocks } from './placed-blocks';
import type { PlacedBlock } from './placed-blocks';
import { tornParagraph, withoutRest } from './torn-paragraphs';

export interface Section {
  /** The page that it begins on, and where the text stands there. */
  page: number;
  lastPage: number;
  width: number;
  height: number;
  frame: Area;
  /** In the order of reading. */
  columns: readonly Area[];
  blocks: PlacedBlock[];
  startsPage: boolean;
  /** Whether the page that it ends on is full, so that the text may go on in the next one. */
  isFull: boolean;
  /** What stands above and below its pages. */
  head: string;
}

/** How far down a page is filled whose text goes on. */
const FULL = 0.85;
/** The highest white on it, as a share of its height: more is meant, as on a cover. */
const MAX_WHITE = 0.15;
/** Where the foot of a page begins, how far a line there is from its text, and how high it is, in points. */
const [FOOT, MIN_WHITE, MAX_HEIGHT] = [0.88, 14, 20];

/** The text of all pages, which flows on from column to column and from page to page; `heads` stand above and below it. */
export function flowOf({ pages, frames: { frames, top, bottom } }: DocumentTree, heads: readonly string[]): Section[] {
  const sections: Section[] = [];
  let noteCount = 0;
  pages.forEach((page, index) => {
    const frame = frames[index];
    if (!frame) return;
    const { width, height } = page.content.upright;
    // The picture of a ground hangs on a paragraph of its own.
    let above = Math.min(top, frame.y0) + (page.ground ? LEAST_HEIGHT : 0);
    const placed = page.parts.map((columns) => {
      const filled = columns.map((column) => ({ ...column, blocks: placedBlocks(column.blocks, column, above) }));
      above = Math.max(above, ...filled.flatMap(({ blocks }) => blocks.map(({ end }) => end)));
      return filled;
    });
    const { parts, count } = withNotes(placed, noteCount);
    noteCount = count;
    // Text that ends early was meant to end there.
    const end = parts.at(-1)?.at(-1);
    const isFull =
      !!end &&
      end.y1 > bottom * FULL &&
      end.blocks.every(({ gap }) => gap < height * MAX_WHITE) &&
      !isFoot(end.blocks.findLast(isLevel), height);
    parts.forEach((columns, part) => {
      const last = sections.at(-1);
      // What lies behind the text belongs to its page.
      const isOwn = !!page.ground || pages[index - 1]?.parts.length === 0;
      const flowsOn =
        part > 0 || (!!last && !isOwn && near(last.width, width, 1) && goesOn(last, columns[0]?.blocks ?? []));
      const next: Section = {
        page: index,
        lastPage: index,
        width,
        height,
        frame,
        columns,
        blocks: [],
        startsPage: !flowsOn,
        isFull,
        head: heads[index] ?? '',
      };
      const isSame = last && part === 0 && flowsOn && isLike(last, next);
      const section = isSame ? last : next;
      if (!isSame) sections.push(next);
      if (part === 0 && page.ground)
        section.blocks.push({ block: page.ground, gap: 0, left: frame.x0, right: frame.x1, end: 0 });
      columns.forEach(({ blocks }, column) => {
        const own = withoutRest(blocks, before(sections));
        const [first] = own;
        if (first && column > 0 && own.length === blocks.length) own[0] = { ...first, startsColumn: true };
        section.blocks.push(...own);
      });
      Object.assign(section, { isFull, lastPage: index });
    });
  });
  return sections.filter((section) => section.blocks.length > 0);
}

/** Whether a line stands alone at the foot of a page, which it ends. */
const isFoot = (placed: PlacedBlock | undefined, height: number): boolean =>
  !!placed && placed.block.y0 > height * FOOT && placed.gap > MIN_WHITE && heightOf(placed.block) < MAX_HEIGHT;

const before = (sections: readonly Section[]): readonly PlacedBlock[] =>
  sections.findLast((section) => section.blocks.length > 0)?.blocks ?? [];

/** Whether the text of a new page goes on where the last one ended. */
const goesOn = ({ isFull, blocks }: Section, next: readonly PlacedBlock[]): boolean =>
  !!tornParagraph(next, blocks) || (isFull && next[0]?.block.kind === 'paragraph');

/** Whether the text of one may go on in the other; single columns may also part where their pages' heads change. */
const isLike = (a: Section, b: Section): boolean =>
  a.columns.length === b.columns.length &&
  (a.columns.length > 1 || a.head === b.head) &&
  near(widthOf(around(a.columns)), widthOf(around(b.columns)), a.width * 0.05);
