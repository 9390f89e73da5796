import { around, near, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import { partsOf } from './page-parts';
import type { Block, FilledPage } from './page-parts';
import { withoutRest } from './torn-paragraphs';

export interface Section {
  /** The page that it begins on, and where the text stands there. */
  width: number;
  height: number;
  frame: Area;
  /** In the order of reading. */
  columns: readonly Area[];
  blocks: Block[];
  startsPage: boolean;
  /** Whether the page that it ends on is full, so that the text may go on in the next one. */
  isFull: boolean;
}

/** How far down a page is filled whose text goes on. */
const FULL = 0.85;

/** The text of all pages, which flows on from column to column and from page to page. */
export function flowOf(pages: readonly FilledPage[]): Section[] {
  const frames = framesOf(pages);
  const bottom = Math.max(...frames.map((frame) => frame?.y1 ?? 0));
  const sections: Section[] = [];
  pages.forEach((page, index) => {
    const frame = frames[index];
    if (!frame) return;
    const { width, height } = page.content.upright;
    const isFull = frame.y1 > bottom * FULL;
    partsOf(page, frame).forEach((columns, part) => {
      const next: Section = { width, height, frame, columns, blocks: [], startsPage: part === 0, isFull };
      const last = sections.at(-1);
      const section = last?.isFull && part === 0 && isLike(last, next) ? last : next;
      if (section === next) sections.push(next);
      for (const { blocks } of columns) {
        const before = sections.findLast((each) => each.blocks.length > 0);
        section.blocks.push(...withoutRest(blocks, before?.blocks ?? []));
      }
      section.isFull = isFull;
    });
  });
  return sections.filter((section) => section.blocks.length > 0);
}

const isLike = (a: Section, b: Section): boolean =>
  near(a.width, b.width, 1) &&
  near(a.height, b.height, 1) &&
  a.columns.length === b.columns.length &&
  near(widthOf(around(a.columns)), widthOf(around(b.columns)), a.width * 0.05);

/** Where text stands on each page that has any; on a page with little, its sides are those of its neighbours. */
function framesOf(pages: readonly FilledPage[]): (Area | undefined)[] {
  const own = pages.map(({ text, tables, figures }) => {
    const all = [...text, ...tables, ...figures];
    return all.length > 0 ? around(all) : undefined;
  });
  return own.map((frame, index) => {
    const width = pages[index]?.content.upright.width ?? 0;
    // Left and right pages differ.
    const like = own.filter(
      (other, place): other is Area =>
        !!other && place % 2 === index % 2 && near(pages[place]?.content.upright.width ?? 0, width, 1),
    );
    const usual = medianOf(like.map(widthOf));
    if (!frame || widthOf(frame) > usual * 0.95) return frame;
    const x0 = Math.min(frame.x0, medianOf(like.map((other) => other.x0)));
    return { ...frame, x0, x1: Math.max(frame.x1, Math.min(width, x0 + usual)) };
  });
}

const medianOf = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
