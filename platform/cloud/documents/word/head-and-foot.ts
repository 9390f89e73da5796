import { Footer, Header, PageNumber } from 'docx';
import type { ISectionOptions, Paragraph } from 'docx';
import type { FigurePicture } from '../pictures/figure-pictures';
import { around } from '../reading/area';
import type { Area } from '../reading/area';
import type { Block } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import { LAST_PAGE, PAGE } from '../reading/running-lines';
import type { RunningLine, RunningLines } from '../reading/running-lines';
import { levelArea } from '../reading/shapes';
import type { Rule } from '../reading/shapes';
import { onPage, pictureRun } from './pictures';
import { placedBlocks } from '../placed/placed-blocks';
import { drawnLine } from './word-blocks';
import { spacer, wordParagraph } from './word-text';

/** In points: how close to a head or a foot the line is drawn that parts it from the text. */
export const BESIDE = 12;
const SIGNS = new RegExp(`(${PAGE}|${LAST_PAGE})`);

/** What stands above and below a page, whichever number it has. */
export const runningText = ({ head, foot }: RunningLines): string =>
  [...head, ...foot].map(({ counted }) => joinWords(counted)).join('\n');

/** The same with numbers that count; all pages show what hangs on their head. */
export const headAndFoot = (
  { head, foot, rules }: Omit<RunningLines, 'number'>,
  frame: Area,
  ground: FigurePicture | undefined,
): Pick<ISectionOptions, 'headers' | 'footers'> => ({
  headers: {
    default: new Header({
      children: [
        ...(ground ? [spacer(0, { children: [pictureRun(ground, '', onPage(ground, 1, true))] })] : []),
        ...linesOf(head, rules, frame),
      ],
    }),
  },
  footers: { default: new Footer({ children: linesOf(foot, rules, frame) }) },
});

/** How far they stand from the upper and the lower side: empty ones at it, where they push no text. */
export const runningMargins = (
  { head, foot }: Pick<RunningLines, 'head' | 'foot'>,
  height: number,
): { header: number; footer: number } => ({
  header: Math.max(0, head[0]?.y0 ?? 0),
  footer: foot.length > 0 ? Math.max(0, height - Math.max(...foot.map(({ y1 }) => y1))) : 0,
});

function linesOf(lines: readonly RunningLine[], rules: readonly Rule[], frame: Area): Paragraph[] {
  // An empty one would take the room of a line.
  if (lines.length === 0) return [spacer(0)];
  const withNumbers = (text: string): string[] =>
    text
      .split(SIGNS)
      .map((part) => (part === PAGE ? PageNumber.CURRENT : part === LAST_PAGE ? PageNumber.TOTAL_PAGES : part));
  const { y0, y1 } = around(lines);
  const blocks = [
    ...lines.flatMap(({ counted }) => paragraphsOf(counted, { frame })),
    ...rules
      .filter(({ at }) => at > y0 - BESIDE && at < y1 + BESIDE)
      .map((stroke): Block => ({ kind: 'line', ...levelArea(stroke), stroke })),
  ].sort((a, b) => a.y0 - b.y0);
  return placedBlocks(blocks, frame, blocks[0]?.y0 ?? y0).flatMap(({ block, left, right, gap }) => {
    if (block.kind === 'line') return drawnLine(block, left, right, gap);
    return block.kind === 'paragraph' ? wordParagraph(block, { left, right, gap }, [], withNumbers) : [];
  });
}
