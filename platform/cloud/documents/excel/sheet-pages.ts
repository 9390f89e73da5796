import { holds } from '../reading/area';
import type { Block } from '../reading/blocks';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { paragraphsOf } from '../reading/paragraphs';
import type { RunningLine } from '../reading/running-lines';
import type { Part, PartMaker } from './parts';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  parts: Part[];
  paper: Readonly<{ width: number; height: number }>;
}

/** Nobody sees white words on white paper, but in a cell they would be black. Doubtful ones of a scan stay its picture. */
export const withoutWhite = (page: PageContent): PageContent => {
  const shapes = [...page.pictures, ...page.drawings, ...page.grounds];
  const isSeen = (word: Word): boolean =>
    !word.font.isDoubtful &&
    (word.font.color !== 'ffffff' || !!word.ground || shapes.some((shape) => holds(shape, word)));
  return { ...page, words: page.words.filter(isSeen) };
};

/** What could not be read in a scan stands below the rest, as a picture; no other ground is shown. */
export const withScans = ({ pages, frames }: DocumentTree): DocumentTree => ({
  frames,
  pages: pages.map(({ ground, ...page }) => {
    const isScan = ground && (ground.paper ?? page.content.words.length === 0);
    return {
      ...page,
      ground: undefined,
      parts: isScan ? [...page.parts, [{ ...ground, blocks: [ground] }]] : page.parts,
    };
  }),
});

export function sheetPages({ pages }: DocumentTree, maker: PartMaker): SheetPages[] {
  const starts = pages.flatMap(({ isContinued }, index) => (isContinued ? [] : [index]));
  return starts.flatMap((start, at): SheetPages[] => {
    const own = pages.slice(start, starts[at + 1]);
    // Nothing comes between the rows of a table that goes on: what its pages repeat is said once, above or below it.
    const lines = withoutCopies(own.flatMap(({ running }) => [...running.head, ...running.foot]));
    const heads = own[0]?.running.head.length;
    const parts = [
      ...maker.of(textsOf(lines.slice(0, heads))),
      ...own.flatMap((page) => page.parts.flat().flatMap(({ blocks }) => maker.of(blocks))),
      ...maker.of(textsOf(lines.slice(heads))),
    ];
    const paper = own[0]?.content.upright;
    return paper && parts.length > 0 ? [{ firstPage: start + 1, lastPage: start + own.length, parts, paper }] : [];
  });
}

const textsOf = (lines: readonly RunningLine[]): Block[] => lines.flatMap(({ words }) => paragraphsOf(words));

/** The first of those that say the same, but for the number of their page. */
const withoutCopies = (lines: readonly RunningLine[]): RunningLine[] => {
  const texts = lines.map(({ counted }) => joinWords(counted));
  return lines.filter((_, index) => texts.indexOf(texts[index] ?? '') === index);
};
