import { Footer, Header, PageNumber } from 'docx';
import type { ISectionOptions, Paragraph } from 'docx';
import type { FigurePicture } from '../placed/figure-pictures';
import type { Area } from '../area';
import type { Block } from '../reading/texts/blocks';
import { joinWords } from '../reading/lines';
import { paragraphsOf } from '../reading/texts/paragraphs';
import { LAST_PAGE, PAGE } from '../reading/texts/running-lines';
import type { RunningLine, RunningLines } from '../reading/texts/running-lines';
import { levelArea } from '../reading/pages/shapes';
import type { Rule } from '../reading/pages/shapes';
import { onPage, pictureRun } from './pictures';
import { placedBlocks } from '../placed/placed-blocks';
import { drawnLine } from './word-blocks';
import { spacer, wordParagraph } from './word-text';

const SIGNS = new RegExp(`(${PAGE}|${LAST_PAGE})`);

/** What stands above and below a page, whichever number it has. */
export const runningText = ({ head, foot }: RunningLines): string =>
  [...head, ...foot].map(({ counted }) => joinWords(counted)).join('\n');

/** The same with numbers that count; all pages show what hangs on their head. */
export function headAndFoot(
  { head, foot, rules }: RunningLines,
  frame: Area,
  ground: FigurePicture | undefined,
): Pick<ISectionOptions, 'headers' | 'footers'> {
  const above = rules.filter(({ at }) => at < frame.y0);
  const below = rules.filter((rule) => !above.includes(rule));
  const behind = ground ? [spacer(0, { children: [pictureRun(ground, '', onPage(ground, 1, true))] })] : [];
  return {
    headers: { default: new Header({ children: [...behind, ...paragraphsIn(head, above, frame)] }) },
    footers: { default: new Footer({ children: paragraphsIn(foot, below, frame) }) },
  };
}

/** How far they stand from the upper and the lower side: empty ones at it, where they push no text. */
export const runningMargins = ({ head, foot }: RunningLines, height: number): { header: number; footer: number } => ({
  header: Math.max(0, head[0]?.y0 ?? 0),
  footer: foot.length > 0 ? Math.max(0, height - Math.max(...foot.map(({ y1 }) => y1))) : 0,
});

function paragraphsIn(running: readonly RunningLine[], rules: readonly Rule[], frame: Area): Paragraph[] {
  // An empty one would take the room of a line.
  if (running.length === 0) return [spacer(0)];
  const withNumbers = (text: string): string[] =>
    text
      .split(SIGNS)
      .map((part) => (part === PAGE ? PageNumber.CURRENT : part === LAST_PAGE ? PageNumber.TOTAL_PAGES : part));
  const blocks = [
    ...running.flatMap(({ counted }) => paragraphsOf(counted, { frame })),
    ...rules.map((rule): Block => ({ kind: 'line', ...levelArea(rule), stroke: rule })),
  ].sort((a, b) => a.y0 - b.y0);
  return placedBlocks(blocks, frame, blocks[0]?.y0 ?? 0).flatMap(({ block, left, right, gap }) => {
    if (block.kind === 'line') return drawnLine(block, left, right, gap);
    return block.kind === 'paragraph' ? wordParagraph(block, { left, right, gap }, [], withNumbers) : [];
  });
}
