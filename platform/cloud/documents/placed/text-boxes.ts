import { heightOf, near, overlapAcross, overlapDown, runsOf, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Block, Table } from '../reading/blocks';
import { documentTree } from '../reading/document-tree';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { paragraphsOf } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';

/** What a person edits as one: a table, or the texts of a column, of which what is added moves all that follows. */
export type TextBox = readonly (Paragraph | Table)[];

/** In heights of a line: the white between two texts of one box, at most, and by how much their lines overlap. */
const [MOST_WHITE, OVERLAP] = [2, 0.3];
/** In points: how exactly they are aligned. */
const FLUSH = 3;

/** What a program makes of the words and the tables of a page. */
export interface Writer {
  hasTables: boolean;
  wordsOf?(words: readonly Word[]): Word[];
}

/** These words of a page in boxes, where they stood. */
export function textBoxesOf(
  words: readonly Word[],
  content: PageContent,
  { hasTables, wordsOf = (own) => [...own] }: Writer,
): TextBox[] {
  const boxesIn = (blocks: readonly Block[]): TextBox[] =>
    runsOf(blocks, isNext).flatMap((run): TextBox[] => {
      const [block] = run;
      if (block?.kind === 'table')
        return hasTables && isPlain(block)
          ? [[block]]
          : block.rows.flatMap(({ cells }) => cells.flatMap((cell) => boxesIn(cell.blocks)));
      // What stands on a figure are labels.
      if (block?.kind === 'figure') return labelsOf(block.words);
      // A drawn bullet stays in the picture.
      const texts = run.flatMap((text) => (text.kind === 'paragraph' ? { ...text, hasBullet: false } : []));
      return texts.length > 0 ? [texts] : [];
    });
  const { lower, upper } = layersOf(wordsOf(words));
  const { pages } = documentTree([{ ...content, words: lower, turned: [] }]);
  return [...pages.flatMap(({ parts }) => parts.flat().flatMap(({ blocks }) => boxesIn(blocks))), ...labelsOf(upper)];
}

/** What is written over another text, such as an answer on its line, stands in no line with it. */
function layersOf(words: readonly Word[]): { lower: Word[]; upper: Word[] } {
  const isOver = (word: Word, other: Word): boolean =>
    overlapDown(word, other) > heightOf(word) / 2 &&
    overlapAcross(word, other) > Math.min(widthOf(word), widthOf(other)) / 2;
  const upper = words.filter((word, index) => words.slice(0, index).some((other) => isOver(word, other)));
  return { lower: words.filter((word) => !upper.includes(word)), upper };
}

function labelsOf(words: readonly Word[]): TextBox[] {
  if (words.length === 0) return [];
  const { lower, upper } = layersOf(words);
  const texts = linesOf(lower).flatMap(({ parts }) => parts.map((part) => paragraphsOf(part.words)));
  return [...texts, ...labelsOf(upper)];
}

const isPlain = ({ isLayout, rows }: Table): boolean =>
  !isLayout && rows.every(({ cells }) => cells.every(({ blocks }) => blocks.every(({ kind }) => kind === 'paragraph')));

function isNext(block: Block, last: Block): boolean {
  if (block.kind !== 'paragraph' || last.kind !== 'paragraph') return false;
  const height = heightOf(block.lines[0] ?? block);
  const white = block.y0 - last.y1;
  return (
    white < MOST_WHITE * height &&
    white > -OVERLAP * height &&
    (['left', 'right', 'center'] as const).some(
      (side) =>
        [block, last].every(({ align }) => sideOf(align) === side) &&
        near(placeOf(block, side), placeOf(last, side), FLUSH),
    )
  );
}

const sideOf = (align: Paragraph['align']): Exclude<Paragraph['align'], 'justified'> =>
  align === 'justified' ? 'left' : align;

/** Texts at the left side may have any indent. */
const placeOf = ({ x0, x1 }: Area, side: ReturnType<typeof sideOf>): number =>
  ({ left: 0, right: x1, center: (x0 + x1) / 2 })[side];
