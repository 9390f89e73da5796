import { around, heightOf, holds, near, runsOf } from '../reading/area';
import type { Area } from '../reading/area';
import { turnOf, wordsIn } from '../reading/blocks';
import type { Block, Table } from '../reading/blocks';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { PageReader } from '../reading/page-tree';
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
          ? [[withoutBullets(block)]]
          : block.rows.flatMap(({ cells }) => cells.flatMap((cell) => boxesIn(cell.blocks)));
      // What stands on a figure are labels.
      if (block?.kind === 'figure') return labelsOf(block.words);
      // A drawn bullet stays in the picture.
      const texts = run.filter((text) => text.kind === 'paragraph').map(withoutBullet);
      return texts.length > 0 ? [texts] : [];
    });
  const reader = new PageReader(content);
  return reader
    .parts(reader.area)
    .flat()
    .flatMap(({ blocks }) => boxesIn(blocks))
    .flatMap((box) => (faults.some((fault) => holds(fault, around(box))) ? labelsOf(wordsIn(box)) : [box]));
}

const withoutBullet = (text: Paragraph): Paragraph => ({ ...text, hasBullet: false });

const withoutBullets = (table: Table): Table => ({
  ...table,
  rows: table.rows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => ({
      ...cell,
      blocks: cell.blocks.map((block) => (block.kind === 'paragraph' ? withoutBullet(block) : block)),
    })),
  })),
});

/** Each text of a line by itself. */
const labelsOf = (words: readonly Word[]): TextBox[] =>
  linesOf(words.filter(({ angle }) => !angle).map((word) => ({ ...word, tab: undefined }))).flatMap(({ parts }) =>
    parts.map((part) => paragraphsOf(part.words)),
  );

/** What stands apart in a line, and higher or lower than the others, is a text of its own. */
function textsIn(block: Block): Block[] {
  if (block.kind !== 'paragraph' || block.lines.length > 1) return [block];
  const words = block.lines.flatMap((line) => line.words);
  const texts = runsOf(words, (word, last) => !word.tab || near(word.base ?? word.y1, last.base ?? last.y1, 1));
  return texts.length > 1
    ? texts.flatMap((text) => paragraphsOf(text.map((word) => ({ ...word, tab: undefined }))))
    : [block];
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
