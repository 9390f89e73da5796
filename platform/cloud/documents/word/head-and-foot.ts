import { Footer, Header, PageNumber } from 'docx';
import type { ISectionOptions, Paragraph } from 'docx';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import { LAST_PAGE, PAGE } from '../reading/running-lines';
import type { RunningLine, RunningLines } from '../reading/running-lines';
import { placedBlocks } from './placed-blocks';
import { spacer, wordParagraph } from './word-text';

const SIGNS = new RegExp(`(${PAGE}|${LAST_PAGE})`);

/** What stands above and below a page, whichever number it has. */
export const runningText = ({ head, foot }: RunningLines): string =>
  [...head, ...foot].map(({ counted }) => joinWords(counted)).join('\n');

/** The same with numbers that count. */
export const headAndFoot = (
  { head, foot }: RunningLines,
  frame: Area,
): Pick<ISectionOptions, 'headers' | 'footers'> => ({
  headers: { default: new Header({ children: linesOf(head, frame) }) },
  footers: { default: new Footer({ children: linesOf(foot, frame) }) },
});

/** How far they stand from the upper and the lower side: empty ones at it, where they push no text. */
export const runningMargins = ({ head, foot }: RunningLines, height: number): { header: number; footer: number } => ({
  header: Math.max(0, head[0]?.y0 ?? 0),
  footer: foot.length > 0 ? Math.max(0, height - Math.max(...foot.map(({ y1 }) => y1))) : 0,
});

function linesOf(lines: readonly RunningLine[], frame: Area): Paragraph[] {
  const [first] = lines;
  // An empty one would take the room of a line.
  if (!first) return [spacer(0)];
  const withNumbers = (text: string): string[] =>
    text
      .split(SIGNS)
      .map((part) => (part === PAGE ? PageNumber.CURRENT : part === LAST_PAGE ? PageNumber.TOTAL_PAGES : part));
  const paragraphs = lines.flatMap(({ counted }) => paragraphsOf(counted, { frame }));
  return placedBlocks(paragraphs, frame, first.y0).flatMap(({ block, ...place }) =>
    block.kind === 'paragraph' ? wordParagraph(block, { ...place, headings: [] }, withNumbers) : [],
  );
}
