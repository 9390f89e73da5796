import { around, heightOf, holds, near, runsOf } from '../area';
import type { Area } from '../area';
import { turnOf } from '../reading/texts/blocks';
import type { Block, Table } from '../reading/texts/blocks';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/pages/page-content';
import { PageReader } from '../reading/tree/page-tree';
import { paragraphsOf } from '../reading/texts/paragraphs';
import type { Paragraph } from '../reading/texts/paragraphs';
import { heightsOf } from '../reading/texts/text-lines';
import type { PlacedWord, TextLine } from '../reading/texts/text-lines';

/** What a person edits as one: a table, or the texts of a column, of which what is added moves all that follows. */
export type TextBox = readonly (Paragraph | Table)[];

/** In heights of a line: the white between two texts of one box, at most, and by how much their lines overlap. */
const MOST_WHITE = 2;
const OVERLAP = 0.3;
/** In points: how exactly they are aligned. */
const FLUSH = 3;
/** In letter sizes: words of one text may stand a little higher than others. */
const UNEVEN = 0.25;

/** What a program makes of the words and the tables of a page. */
export interface Writer {
  hasTables: boolean;
  /** Boxes that didn't look as the page does: each of their lines gets one of its own. */
  faults?: readonly Area[];
}

/** The words of a page in boxes, where they stood. */
export function textBoxesOf(content: PageContent, { hasTables, faults = [] }: Writer): TextBox[] {
  const boxesIn = (blocks: readonly Block[]): TextBox[] =>
    runsOf(blocks.flatMap(textsIn), isNext).flatMap((run): TextBox[] => {
      const [block] = run;
      if (block?.kind === 'table')
        return hasTables && isPlain(block)
          ? [[block]]
          : block.rows.flatMap(({ cells }) => cells.flatMap((cell) => boxesIn(cell.blocks)));
      // What stands on a figure are labels.
      if (block?.kind === 'figure') return labelsOf(block.words);
      const texts = run.filter((text) => text.kind === 'paragraph');
      return texts.length > 0 ? [texts] : [];
    });
  // A drawn bullet stays in the picture.
  const reader = new PageReader(content, []);
  return reader
    .parts(reader.area)
    .flat()
    .flatMap(({ blocks }) => boxesIn(blocks))
    .flatMap((box) => (faults.some((fault) => holds(fault, around(box))) ? linesIn(box) : [box]));
}

const labelsOf = (words: readonly Word[]): TextBox[] =>
  linesOf(words.filter(({ angle }) => !angle)).flatMap(({ parts }) =>
    parts.flatMap((part) =>
      runsOf(part.words, (word, last) => !near(word.size, last.size, 0.1) || isLevel(word, last)).map((words) =>
        paragraphsOf(words),
      ),
    ),
  );

/** Each text of a line by itself. */
const linesIn = (blocks: readonly Block[]): TextBox[] =>
  blocks.flatMap((block) => {
    if (block.kind === 'table') return block.rows.flatMap(({ cells }) => cells.flatMap((cell) => linesIn(cell.blocks)));
    return block.kind === 'paragraph'
      ? block.lines
          .flatMap((line) => textsOf(line, (word, last) => !word.tab && isLevel(word, last)))
          .map((text) => [text])
      : [];
  });

/** What stands higher or lower than the others of its line is a text of its own. */
function textsIn(block: Block): Block[] {
  const [line, ...others] = block.kind === 'paragraph' ? block.lines : [];
  if (!line || others.length > 0) return [block];
  const texts = textsOf(line, isLevel);
  return texts.length > 1 ? texts : [block];
}

/** The pieces of a line, each as high as it stands there. */
const textsOf = (line: TextLine, isNext: (word: PlacedWord, last: PlacedWord) => boolean): Paragraph[] =>
  runsOf(line.words, isNext).map(([first, ...others]): Paragraph => {
    const words = [{ ...(first as PlacedWord), tab: undefined }, ...others];
    // Programs make a line as high as its largest letters.
    const area = { ...around(words), ...heightsOf({ ...line, words }, Math.max(...words.map(({ size }) => size))) };
    return { kind: 'paragraph', ...area, lines: [{ ...area, words }], align: 'left', hasBullet: false };
  });

const isLevel = (word: PlacedWord, last: PlacedWord): boolean =>
  !!(word.script ?? last.script) || near(baseOf([word]), baseOf([last]), word.tab ? 1 : UNEVEN * word.size);

/** What the words of a text stand on, but for raised letters. */
function baseOf(words: readonly PlacedWord[]): number {
  const word = words.find(({ script }) => !script) ?? words[0];
  return word?.base ?? word?.y1 ?? 0;
}

const isPlain = ({ isLayout, rows }: Table): boolean =>
  !isLayout &&
  rows.every(({ cells }) =>
    cells.every(({ blocks }) => turnOf(blocks) !== undefined || blocks.every(({ kind }) => kind === 'paragraph')),
  );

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
