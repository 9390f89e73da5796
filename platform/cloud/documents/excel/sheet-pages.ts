import type { DocumentTree, PageTree } from '../reading/tree/document-tree';
import { joinWords } from '../reading/lines';
import { blocksOf } from '../reading/tree/page-tree';
import { joinOf } from '../reading/texts/hyphens';
import { PAGE } from '../reading/texts/running-lines';
import type { RunningLine } from '../reading/texts/running-lines';
import { withoutGaps } from './joined-parts';
import type { Part, PartMaker } from './parts';

/** What one sheet shows: a page, or several over which a table goes on. */
interface SheetPages {
  /** Counted from 1. */
  firstPage: number;
  lastPage: number;
  parts: Part[];
  paper: Readonly<{ width: number; height: number }>;
}

/** In words: what is said beside the number of a page at most. */
const MOST_COUNTED = 2;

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

/** A word that the end of a page parts stands whole on the first of both. */
function joinWordsOver(page: PageTree, next: PageTree | undefined): void {
  const text = page.parts.at(-1)?.at(-1)?.blocks.at(-1);
  const rest = next?.parts[0]?.[0]?.blocks[0];
  if (text?.kind !== 'paragraph' || rest?.kind !== 'paragraph') return;
  const end = text.lines.at(-1)?.words.at(-1);
  const [line] = rest.lines;
  const [start, ...others] = line?.words ?? [];
  if (!line || !end || !start || joinOf(end, start) === 'apart') return;
  text.lines.push({ ...line, words: [start] });
  line.words = others;
}

export function sheetPages({ pages }: DocumentTree, maker: PartMaker): SheetPages[] {
  pages.forEach((page, index) => joinWordsOver(page, pages[index + 1]));
  const sheets: (SheetPages & { pages: PageTree[] })[] = [];
  pages.forEach((tree, index) => {
    const { parts, isContinued, content } = tree;
    const own = parts.flat().flatMap(({ blocks }) => withoutGaps(maker.of(blocks)));
    const sheet = sheets.at(-1);
    if (!sheet || !isContinued) {
      const page = index + 1;
      const paper = content.upright;
      sheets.push({ firstPage: page, lastPage: page, parts: own, pages: [tree], paper });
    } else Object.assign(sheet, { parts: withoutGaps([...sheet.parts, ...own]), lastPage: index + 1 }).pages.push(tree);
  });
  return sheets.flatMap(({ pages: trees, firstPage, lastPage, paper, parts: own }) => {
    // Nothing comes between the rows of a table that goes on: what its pages repeat is said once, above or below it.
    const said = new Set<string>();
    const [head = [], foot = []] = (['head', 'foot'] as const).map((side) =>
      trees.flatMap(({ running, content }) => {
        const lines = running[side].filter((line) => !isNumber(line) && !said.has(countedText(line)));
        for (const line of lines) said.add(countedText(line));
        const words = lines.flatMap((line) => line.words);
        return maker.of(blocksOf(words, content));
      }),
    );
    const parts = [...head, ...own, ...foot].map((part) => (part.columns.length > 0 ? maker.whole(part) : part));
    return parts.length > 0 ? [{ firstPage, lastPage, parts, paper }] : [];
  });
}

/** “Page 1 of 3” says nothing of a sheet. */
const isNumber = ({ counted }: RunningLine): boolean =>
  counted.some(({ text }) => text.includes(PAGE)) &&
  counted.filter(({ text }) => /\p{L}/u.test(text)).length <= MOST_COUNTED;

const countedText = ({ counted }: RunningLine): string => joinWords(counted);
