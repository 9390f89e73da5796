import { median } from '../usual-values';
import { around, near, overlapAcross, runsOf } from '../reading/area';
import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Block } from '../reading/blocks';
import { documentTree } from '../reading/document-tree';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import type { Paragraph as Text } from '../reading/paragraphs';
import { runsLeft } from '../reading/right-to-left';
import { isBullet, withScripts } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { listNumber } from './list-numbers';

/** A line of one column, cell or label. */
export interface BoxLine extends Area {
  /** What stands before the text of a list's entry. */
  sign?: Word;
  /** In the order in which they are read. */
  words: PlacedWord[];
  base: number;
  size: number;
}

export interface Paragraph {
  lines: BoxLine[];
  /** Where its lines begin; the first may begin elsewhere. */
  left: number;
}

/** Text that a person edits as one: a heading, a list, a column. */
export interface TextBox extends Area {
  paragraphs: Paragraph[];
  align: Text['align'];
  isRightToLeft: boolean;
}

// In letter sizes.
/** A blank between two words, and by how much a gap on purpose is wider. */
const [BLANK, WIDER] = [0.3, 2.5];
/** Between a sign and the text behind it, and how much larger than that it is at most. */
const [SIGN_GAP, LARGE] = [3, 1.2];
/** How exactly the texts of a box have its sides, and from one to the next. */
const [FLUSH, LEAST_PITCH, MOST_PITCH] = [0.5, 0.7, 4];
/** A larger letter is an initial, beside its text. */
const INITIAL = 2;

const leftOf = ({ x0 }: Area): number => x0;
const PLACES: Record<Text['align'], (area: Area) => number> = {
  left: leftOf,
  justified: leftOf,
  center: ({ x0, x1 }) => (x0 + x1) / 2,
  right: ({ x1 }) => x1,
};

/** These words of a page in boxes, each line where it stood. */
export const textBoxesOf = (words: readonly Word[], content: PageContent): TextBox[] =>
  documentTree([{ ...content, words: [...words], turned: [] }]).pages.flatMap(({ parts }) =>
    parts.flat().flatMap(({ blocks }) => textsIn(blocks)),
  );

/** Paragraphs below each other are one box where they can: what somebody adds moves all that follows. */
function textsIn(blocks: readonly Block[]): TextBox[] {
  return runsOf(blocks, (block, last) => block.kind === 'paragraph' && last.kind === 'paragraph').flatMap((run) => {
    const boxes: TextBox[] = [];
    for (const text of run.flatMap(boxesIn)) {
      const above = boxes.findLast((box) => overlapAcross(box, text) > 0);
      if (above && run.length > 1 && goesOn(above, text)) {
        const align = above.align === text.align ? text.align : 'justified';
        Object.assign(above, around([above, text]), { align, paragraphs: [...above.paragraphs, ...text.paragraphs] });
      } else boxes.push(text);
    }
    return boxes;
  });
}

function boxesIn(block: Block): TextBox[] {
  if (block.kind === 'table') return block.rows.flatMap(({ cells }) => cells.flatMap((cell) => textsIn(cell.blocks)));
  if (block.kind !== 'paragraph') {
    // What stands on a figure are labels.
    const labels = linesOf(wordsIn([block])).flatMap((line) => line.parts);
    return labels.map(({ words }) => boxOf([toLine(withScripts(words))], 'center'));
  }
  const pieces = block.lines.map(({ words }) => piecesOf(words));
  // What stands at places of its own is a text of its own.
  return pieces.every(({ length }) => length === 1)
    ? [boxOf(pieces.flat(), block.align)]
    : pieces.flat().map((piece) => boxOf([piece], 'left'));
}

function boxOf(lines: BoxLine[], align: Text['align']): TextBox {
  const area = around(lines.flatMap((line) => [line, ...(line.sign ? [line.sign] : [])]));
  const words = lines.flatMap((line) => line.words);
  const isRightToLeft = words.filter(({ text }) => runsLeft(text)).length * 2 > words.length;
  const left = (lines[1] ?? lines[0])?.x0 ?? 0;
  return {
    ...area,
    align: isRightToLeft && align === 'left' ? 'right' : align,
    isRightToLeft,
    paragraphs: [{ lines, left }],
  };
}

function piecesOf([sign, ...others]: readonly PlacedWord[]): BoxLine[] {
  if (!sign) return [];
  const [first] = others;
  const isSign =
    !!first &&
    (isBullet(sign) || listNumber(sign.text) !== undefined) &&
    sign.size <= LARGE * first.size &&
    first.x0 - sign.x1 < SIGN_GAP * first.size;
  const words = isSign ? others : [sign, ...others];
  const pieces = runsOf(words, isNext(words)).map(toLine);
  return pieces.map((piece, index) => (isSign && index === 0 ? { ...piece, sign } : piece));
}

/** A gap that is wider than the others of its line is there on purpose: the text behind it would move if it became a blank. */
function isNext(words: readonly PlacedWord[]): (word: PlacedWord, last: PlacedWord) => boolean {
  const gapOf = (word: PlacedWord, last: PlacedWord): number => (word.x0 - last.x1) / word.size;
  const gaps = words.slice(1).map((word, index) => gapOf(word, words[index] ?? word));
  const widest = WIDER * Math.max(BLANK, gaps.length > 1 ? median(gaps) : 0);
  return (word, last) => !word.tab && gapOf(word, last) < widest;
}

function toLine(words: readonly PlacedWord[]): BoxLine {
  const onLine = words.filter(({ script }) => !script);
  const largest = (onLine.length > 0 ? onLine : words).reduce((best, word) => (word.size > best.size ? word : best));
  return {
    ...around(words),
    words: words.map((word) => ({ ...word, tab: undefined })),
    size: largest.size,
    base: largest.base ?? largest.y1,
  };
}

function goesOn(above: TextBox, box: TextBox): boolean {
  const [last, next] = [above.paragraphs.at(-1)?.lines.at(-1), box.paragraphs[0]?.lines[0]];
  if (!last || !next || above.isRightToLeft !== box.isRightToLeft) return false;
  const isFlush = (a: number, b: number): boolean => near(a, b, FLUSH * next.size);
  const pitch = (next.base - last.base) / next.size;
  const right = Math.max(above.x1, box.x1);
  /** Its lines would end where they do in a box as wide as both. */
  const fits = ({ x1, paragraphs }: TextBox): boolean =>
    isFlush(x1, right) || paragraphs.every(({ lines }) => lines.slice(0, -1).every((line) => isFlush(line.x1, right)));
  return (
    PLACES[above.align] === PLACES[box.align] &&
    isFlush(PLACES[above.align](above), PLACES[box.align](box)) &&
    [above, box].every(fits) &&
    last.size < INITIAL * next.size &&
    pitch > LEAST_PITCH &&
    pitch < MOST_PITCH
  );
}
