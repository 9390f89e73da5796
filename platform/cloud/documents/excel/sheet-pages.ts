import type { DocumentTree, PageTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import { blocksOf } from '../reading/page-tree';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import { joinedParts, textOf, withoutGaps } from './joined-parts';
import type { Part, PartMaker } from './parts';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  parts: Part[];
  paper: Readonly<{ width: number; height: number }>;
}

/** The share of a page's height in which its number may stand alone, and in words, what is said beside it at most. */
const [EDGE, MOST_COUNTED] = [0.12, 2];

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
  const sheets: (SheetPages & { last: readonly Part[]; pages: PageTree[] })[] = [];
  pages.forEach((tree, index) => {
    const { parts, isContinued, content } = tree;
    const all = parts.flat().flatMap(({ blocks }) => withoutGaps(maker.of(blocks)));
    const own = all.filter(
      (part) => !([all[0], all.at(-1)].includes(part) && isPageNumber(part, index + 1, content.upright.height)),
    );
    const sheet = sheets.at(-1);
    const joined = sheet && (isContinued ? [...sheet.parts, ...own] : joinedParts(sheet.parts, sheet.last, own));
    if (!joined) {
      const [page, paper] = [index + 1, content.upright];
      sheets.push({ firstPage: page, lastPage: page, parts: own, last: own, pages: [tree], paper });
    } else Object.assign(sheet, { parts: withoutGaps(joined), last: own, lastPage: index + 1 }).pages.push(tree);
  });
  const texts = pages.flatMap(({ running: { head, foot } }) => [...head, ...foot].map(countedText));
  // What stands beside the number on a single page is said nowhere else.
  const isShown = (line: RunningLine): boolean =>
    !isCounted(line) || texts.indexOf(countedText(line)) === texts.lastIndexOf(countedText(line));
  return sheets.flatMap(({ pages: trees, firstPage, lastPage, paper, parts: own }) => {
    // Nothing comes between the rows of a table that goes on: what its pages repeat is said once, above or below it.
    const said = new Set(own.map(textOf));
    const [head = [], foot = []] = (['head', 'foot'] as const).map((side) => {
      const lines = withoutCopies(trees.flatMap(({ running }) => running[side])).filter(isShown);
      return trees
        .flatMap(({ running, content }) => {
          const own = running[side].filter((line) => lines.includes(line));
          return maker.of(
            blocksOf(
              own.flatMap(({ words }) => words),
              content,
            ),
          );
        })
        .filter((part) => !said.has(textOf(part)));
    });
    const parts = [...head, ...own, ...foot].map((part) => (part.columns.length > 0 ? maker.whole(part) : part));
    return parts.length > 0 ? [{ firstPage, lastPage, parts, paper }] : [];
  });
}

/** Whether it says nothing but the number of its page, at the head or foot of that. */
const isPageNumber = ({ columns, rows, y0, y1 }: Part, page: number, height: number): boolean =>
  columns.length === 0 &&
  (y1 < EDGE * height || y0 > (1 - EDGE) * height) &&
  rows.flat().every(({ text }) => text.replace(/[^\p{L}\p{N}]/gu, '') === String(page));

/** “Page 1 of 3” says nothing of a sheet. */
const isCounted = ({ counted }: RunningLine): boolean =>
  counted.some(({ text }) => text.includes(PAGE)) &&
  counted.filter(({ text }) => /\p{L}/u.test(text)).length <= MOST_COUNTED;

const countedText = ({ counted }: RunningLine): string => joinWords(counted);

/** The first of those that say the same, but for the number of their page. */
const withoutCopies = (lines: readonly RunningLine[]): RunningLine[] => {
  const texts = lines.map(countedText);
  return lines.filter((_, index) => texts.indexOf(texts[index] ?? '') === index);
};
