import { near } from '../area';
import type { Area } from '../area';
import { turnOf, wordsIn } from '../reading/texts/blocks';
import type { Block } from '../reading/texts/blocks';
import type { DocumentTree, PageTree } from '../reading/tree/document-tree';
import { isUnwritable } from '../reading/pages/drawn-letters';
import { isPicture } from '../reading/pages/page-content';
import { joinOf } from '../reading/texts/hyphens';
import type { Paragraph } from '../reading/texts/paragraphs';
import type { RunningLines } from '../reading/texts/running-lines';
import { isMark, sizeOf } from '../reading/texts/text-lines';
import { runningText } from './head-and-foot';
import { levelBlocks, placedBlocks } from '../placed/placed-blocks';
import type { PlacedBlock } from '../placed/placed-blocks';

/** In points: text that begins higher beside another one would move below it. */
const MOST_OVERLAP = 8;

/** The share of the white between two texts that a page keeps where it has too little room. */
const LESS_WHITE = 0.75;

/** Pages whose text goes on from one to the next. */
export interface Section {
  page: number;
  lastPage: number;
  /** Where the text stands on its first page. */
  frame: Area;
  running: RunningLines;
  blocks: PlacedBlock[];
}

/**
 * The pages on which all stands below each other; each begins a section, unless a table goes on there, or a sentence and it
 * isn't `tight`.
 */
export function flowOf(
  { pages, frames: { frames, top } }: DocumentTree,
  tight: ReadonlySet<number>,
  placed: Pick<ReadonlySet<number>, 'has'>,
): Section[] {
  const sections: Section[] = [];
  pages.forEach((page, index) => {
    const last = sections.at(-1);
    const frame = frames[index];
    const isNext = last?.lastPage === index - 1;
    const before = isNext && hasSameHead(page, pages[index - 1]) ? last : undefined;
    if (!frame || placed.has(index) || !flows(page) || (page.isContinued && !before)) {
      // The rest of a table takes all of it along.
      if (page.isContinued && isNext) sections.pop();
      return;
    }
    const open = page.isContinued ? before?.blocks.at(-1)?.block : undefined;
    const above = open?.kind === 'table' ? (open.rows.at(-1)?.y1 ?? top) : Math.min(top, frame.y0);
    const blocks = placedBlocks(levelBlocks(page), frame, above).map((block) =>
      tight.has(index) && block.gap > 0 ? { ...block, gap: LESS_WHITE * block.gap } : block,
    );
    const rest = before && !tight.has(index) && wholeOf(before.blocks.at(-1), blocks[0]);
    if (before && rest) before.blocks.splice(-1, 1, rest);
    if (before && (open ?? rest)) {
      before.blocks.push(...blocks.slice(rest ? 1 : 0));
      before.lastPage = index;
    } else sections.push({ page: index, lastPage: index, frame, running: page.running, blocks });
  });
  return sections;
}

function flows({ parts, content }: PageTree): boolean {
  if (isPicture(content) || content.words.some(({ text }) => Array.from(text).some(isUnwritable))) return false;
  return parts.flat().every(({ blocks }) =>
    blocks.every((block, index) => {
      const isBelow = block.y0 > (blocks[index - 1]?.y1 ?? 0) - MOST_OVERLAP;
      return isBelow && isLevel(block) && !(block.kind === 'paragraph' && isOnGround(block));
    }),
  );
}

/** What is drawn behind a text wouldn't move with it. */
const isOnGround = (paragraph: Paragraph): boolean =>
  wordsIn([paragraph]).some(({ ground, isMarked }) => ground && !isMarked);

const isLevel = (block: Block): boolean =>
  block.kind === 'table'
    ? block.rows.every(({ cells }) =>
        cells.every(({ blocks }) => turnOf(blocks) !== undefined || blocks.every(isLevel)),
      )
    : block.kind !== 'turned';

/** Whether the text of one page may go on in the other. */
const hasSameHead = (page: PageTree, other: PageTree | undefined): boolean =>
  !!other &&
  !page.ground &&
  !other.ground &&
  runningText(page.running) === runningText(other.running) &&
  near(page.content.upright.width, other.content.upright.width, 1);

/** At the foot of a page a sentence may go on at the head of the next one: with its rest, which moves to where it began. */
function wholeOf(start: PlacedBlock | undefined, rest: PlacedBlock | undefined): PlacedBlock | undefined {
  if (start?.block.kind !== 'paragraph' || rest?.block.kind !== 'paragraph' || !goesOn(start.block, rest.block))
    return undefined;
  const shift = start.left - rest.left;
  const moved = rest.block.lines.map((line) => ({ ...line, x0: line.x0 + shift, x1: line.x1 + shift }));
  return { ...start, block: { ...start.block, lines: [...start.block.lines, ...moved] } };
}

function goesOn({ lines, align }: Paragraph, rest: Paragraph): boolean {
  const last = lines.at(-1)?.words ?? [];
  const first = rest.lines[0]?.words ?? [];
  const end = last.at(-1);
  const [start] = first;
  if (!end || !start || align === 'center' || rest.align === 'center' || isMark(start)) return false;
  const isOpen = !/[.!?:;][”’"')]*$/u.test(end.text) && /^[\p{Ll}\p{Lo}]/u.test(start.text);
  return (isOpen || joinOf(end, start) !== 'apart') && near(sizeOf(last), sizeOf(first), 0.3);
}
