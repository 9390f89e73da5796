import { holds } from '../reading/area';
import type { Block } from '../reading/blocks';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { paragraphsOf } from '../reading/paragraphs';
import type { RunningLine } from '../reading/running-lines';
import type { PageParts } from './page-parts';
import { below, beside } from './sheet-part';
import type { Part } from './sheet-part';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  part: Part;
  paper: Readonly<{ width: number; height: number }>;
}

/** Nobody sees white words on white paper, but in a cell they would be black. */
export const withoutWhite = (page: PageContent): PageContent => {
  const shapes = [...page.pictures, ...page.drawings, ...page.grounds];
  const isSeen = (word: Word): boolean =>
    word.font.color !== 'ffffff' || !!word.ground || shapes.some((shape) => holds(shape, word));
  return { ...page, words: page.words.filter(isSeen) };
};

/** A scan shows more than what could be read: it stands below that as a picture, and no other ground is shown. */
export const withScans = ({ pages, frames }: DocumentTree): DocumentTree => ({
  frames,
  pages: pages.map((page) => {
    const { ground, content, parts } = page;
    const isScan = ground && (ground.paper ?? content.words.length === 0);
    const { x0 = 0, y0 = 0, x1 = 0, y1 = 0 } = ground ?? {};
    const scan = { x0, y0, x1, y1, blocks: [{ kind: 'figure', x0, y0, x1, y1, words: [] } as const] };
    return { ...page, ground: undefined, parts: isScan ? [...parts, [scan]] : parts };
  }),
});

export function sheetPages({ pages }: DocumentTree, parts: PageParts): SheetPages[] {
  const starts = pages.flatMap(({ isContinued }, index) => (isContinued ? [] : [index]));
  return starts.flatMap((start, at): SheetPages[] => {
    const own = pages.slice(start, starts[at + 1]);
    // Nothing comes between the rows of a table that goes on: what its pages repeat is said once, above or below it.
    const lines = withoutCopies([
      ...(own[0]?.running.head ?? []),
      ...own.flatMap(({ running: { head, foot } }) => [...foot, ...head]),
    ]);
    const heads = lines.filter((line) => own[0]?.running.head.includes(line));
    const part = below(
      [
        parts.of(textsOf(heads)),
        ...own.flatMap((page) => page.parts.map((columns) => beside(columns.map(({ blocks }) => parts.of(blocks))))),
        parts.of(textsOf(lines.filter((line) => !heads.includes(line)))),
      ].filter(({ cells }) => cells.length > 0),
    );
    const paper = own[0]?.content.upright;
    return paper && part.cells.length > 0 ? [{ firstPage: start + 1, lastPage: start + own.length, part, paper }] : [];
  });
}

const textsOf = (lines: readonly RunningLine[]): Block[] => lines.flatMap(({ words }) => paragraphsOf(words));

/** The first of those that say the same, but for the number of their page. */
const withoutCopies = (lines: readonly RunningLine[]): RunningLine[] => {
  const texts = lines.map(({ counted }) => joinWords(counted));
  return lines.filter((_, index) => texts.indexOf(texts[index] ?? '') === index);
};
