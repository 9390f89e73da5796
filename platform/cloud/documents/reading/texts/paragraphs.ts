import { median } from '../../usual-values';
import { around, heightOf, mirrored, near, overlapAcross, overlapDown, runsOf, widthOf } from '../../area';
import type { Area } from '../../area';
import { linesOf, looksLike } from '../lines';
import type { Word } from '../lines';
import { isLeftward } from '../letters/right-to-left';
import { joinOf } from './hyphens';
import { goesOn, hadNoRoom, isRunning } from './steps';
import { isBullet, isMark, sizeOf, textLine } from './text-lines';
import type { PlacedWord, TextLine } from './text-lines';

export interface Paragraph extends Area {
  kind: 'paragraph';
  lines: TextLine[];
  align: 'left' | 'center' | 'right' | 'justified';
  /** Whether the paragraph belongs to a list whose bullets are drawn, not written. */
  hasBullet: boolean;
}

/** The largest size of a drawn bullet, in points. */
const MAX_SIGN = 7;

/** Of a first line, in letter sizes. */
const MAX_INDENT = 4;

/** By how much the heads of lines may differ that begin at one place, in letter sizes. */
const MOST_UNEVEN = 0.4;

/** In points: how far a slanting letter reaches out over the side of a justified text. */
const OVERHANG = 2.5;

/** Of the width that a sentence takes: a short word may have had room in its line. */
const LEAST_FULL = 0.85;

/** Between two paragraphs, beyond that between the lines of a text, in heights of one. */
const WHITE = 0.2;

type Sides = Pick<Area, 'x0' | 'x1'>;

export interface Frame extends Sides {
  /** Whether its right side is only where the longest line ends: each line there looks full beside it. */
  isOpen?: boolean;
}

interface ParagraphOptions {
  /** Shapes on the page, of which small ones in front of a line are bullets. */
  drawings?: readonly Area[];
  /** The sides of the column that the words stand in. */
  frame?: Frame;
}

/** The text of one column from top to bottom. */
export function paragraphsOf(
  words: readonly Word[],
  { drawings = [], frame = around(words) }: ParagraphOptions = {},
): Paragraph[] {
  const lines = linesOf(words).map((line) => textLine(line, frame));
  return isLeftward(words)
    ? textsOf(lines.map(mirroredLine), mirrored(frame), drawings.map(mirrored)).map(mirroredText)
    : textsOf(lines, frame, drawings);
}

const mirroredLine = (line: TextLine): TextLine => ({ ...mirrored(line), words: line.words.map(mirrored) });

export const MIRRORED = { left: 'right', right: 'left', center: 'center', justified: 'justified' } as const;

export const mirroredText = (text: Paragraph): Paragraph => ({
  ...mirrored(text),
  lines: text.lines.map(mirroredLine),
  align: MIRRORED[text.align],
});

function textsOf(lines: readonly TextLine[], frame: Frame, drawings: readonly Area[]): Paragraph[] {
  const hasBullet = (line: TextLine): boolean => !!signOf(line, drawings);
  return blocksOf(lines)
    .flatMap((block) =>
      isFlushRight(block)
        ? block.map((line) => [line])
        : isCentered(block, frame)
          ? splitCentered(block, frame)
          : splitBlock(block, hasBullet, rightOf(block, frame)),
    )
    .map((own) => ({
      kind: 'paragraph',
      ...around(own),
      lines: own,
      align: alignOf(own, frame, lines),
      hasBullet: own.slice(0, 1).some(hasBullet),
    }));
}

/** The drawn bullet in front of a line. */
export function signOf<T extends Area>(line: Area, drawings: readonly T[]): T | undefined {
  return drawings.find(
    (sign) =>
      Math.max(widthOf(sign), heightOf(sign)) < MAX_SIGN &&
      overlapDown(sign, line) > 0 &&
      sign.x1 <= line.x0 &&
      line.x0 - sign.x1 < 2 * heightOf(line),
  );
}

/** Lines of one size right below each other. */
const blocksOf = (lines: readonly TextLine[]): TextLine[][] =>
  runsOf(
    lines,
    (line, last) => line.y0 - last.y1 < heightOf(last) * 0.6 && overlapAcross(line, last) > 0 && isLike(last, line),
  );

/** Whether two lines have letters of one size, and aren't a heading above its text. */
const isLike = (a: TextLine, b: TextLine): boolean =>
  near(sizeOf(a.words), sizeOf(b.words), 0.8) && isBold(a) === isBold(b);

const isBold = ({ words }: TextLine): boolean => words.every((word) => word.font.bold);

/** A line that had room for the next word was meant to end there. */
function splitBlock(block: TextLine[], hasBullet: (line: TextLine) => boolean, right: number): TextLine[][] {
  const { x0, x1 } = around(block);
  const usual = median(block.slice(1).map((line, index) => line.y0 - (block[index]?.y0 ?? 0)));
  // In a justified text, only the last line of a paragraph ends before the others.
  const side = median(block.map((line) => line.x1));
  const isJustified = 4 * block.filter((line) => near(line.x1, side, 1.5)).length >= 3 * block.length;
  const isEnd = (line: TextLine): boolean => isJustified && line.x1 < side - OVERHANG;
  /** A sentence shows that it goes on, also where nothing else tells how wide its lines are. */
  const isRest = (line: TextLine, last: TextLine): boolean =>
    /^\P{L}{0,2}\p{Ll}[\p{L}’'-]*\P{L}?$/u.test(line.words[0]?.text ?? '') &&
    /[\p{L}\p{N},)”"-]$/u.test(last.words.at(-1)?.text ?? '') &&
    goesOn(last, line, x0 + LEAST_FULL * (x1 - x0));
  return runsOf(
    block,
    (line, last, paragraph) =>
      (isRest(line, last) ||
        (isFull(last, line, right) && !isEnd(last) && line.y0 - last.y0 < usual + WHITE * heightOf(line))) &&
      !isElsewhere(line, paragraph, block[block.indexOf(line) + 1], isRest(line, last)) &&
      !(isEntry(line) && (isSign(line) || endsSentence(last))) &&
      !hasBullet(line) &&
      !hasTab(last, line),
  );
}

const isInMiddle = (line: Area, frame: Sides): boolean => near(line.x0 + line.x1, frame.x0 + frame.x1, 10);

/** Whether the lines have a common middle, but no common sides; two lines may share one by chance. */
const isCentered = (lines: readonly TextLine[], frame: Sides): boolean =>
  lines.every((line) => isInMiddle(line, (lines.length > 2 && lines[0]) || frame)) &&
  lines.slice(0, -1).some((line, index) => !near(line.x0, lines[index + 1]?.x0 ?? 0, 8));

/** Whether the lines end at one side and begin anywhere: each is a text of its own, as in an address at the right. */
const isFlushRight = ([first, second, ...others]: readonly TextLine[]): boolean =>
  !!first &&
  !!second &&
  [second, ...others].every((line) => near(line.x1, first.x1, 2)) &&
  ([first, second, ...others].every(({ words }) => words.length === 1) ||
    others.some((line) => !near(line.x0, second.x0, MOST_UNEVEN * sizeOf(line.words))));

/** Centered lines are free on both sides; only what nearly fills the width goes on. */
const splitCentered = (block: readonly TextLine[], frame: Sides): TextLine[][] =>
  runsOf(block, ({ words: [word] }, last) => !!word && widthOf(last) + widthOf(word) > widthOf(frame) * 0.9);

/** Where the lines of a block break: at the side of the column, unless the block is narrower and its lines show it. */
function rightOf(block: readonly TextLine[], frame: Frame): number {
  const { x1 } = around(block);
  const full = block.slice(0, -1).filter((line, index) => isFull(line, block[index + 1], x1));
  const isFlush = full.length > 1 && full.every((line) => near(line.x1, x1, 1.5));
  // Names and addresses below each other are as narrow, but no text.
  return isFlush || isRunning(block) ? x1 : frame.isOpen ? Infinity : Math.max(x1, frame.x1);
}

/** Whether the next word had no room in a line. */
const isFull = (line: TextLine, next: TextLine | undefined, right: number): boolean => {
  const [word] = next?.words ?? [];
  return !word || hadNoRoom(line, word, right);
};

/**
 * Whether a line begins further to the right or left than those before it. The first one may have done so, and where the
 * others hang, the next line shows it.
 */
function isElsewhere(
  line: TextLine,
  [first, second]: readonly TextLine[],
  next: TextLine | undefined,
  isRest: boolean,
): boolean {
  const isNear = (a: TextLine, b: TextLine): boolean => near(a.x0, b.x0, sizeOf(line.words) * 0.8);
  if (!first || isNear(line, second ?? first)) return false;
  // No first line begins as far to the right as one that ends at the right side.
  if (first.x0 - line.x0 > MAX_INDENT * sizeOf(line.words)) return true;
  return !!second || (line.x0 > first.x0 && !isEntry(first) && !isRest && !(next && isNear(line, next)));
}

/** Whether a line begins an entry of a list. */
const isEntry = ({ words }: TextLine): boolean =>
  (words.length > 1 && isMark(words[0])) || /^(?:\d{1,2}|[一二三四五六七八九十]{1,3})、/u.test(words[0]?.text ?? '');

/** A dash may belong to a sentence, other bullets don't. */
const isSign = ({ words: [word] }: TextLine): boolean => isBullet(word) && !/^[−–-]$/.test(word?.text ?? '');

/** Within a sentence, “F. XIII” or a dash at the head of a line is no entry. */
const endsSentence = ({ words }: TextLine): boolean => /[^\p{L}\p{N}-][”’"')]*$/u.test(words.at(-1)?.text ?? '');

/** What stands at places of its own doesn't go on in the next line. */
const hasTab = (...lines: readonly TextLine[]): boolean =>
  lines.some((line) => line.words.some(({ tab }, index) => tab && !(index === 1 && isEntry(line))));

function alignOf(lines: readonly TextLine[], frame: Sides, all: readonly TextLine[]): Paragraph['align'] {
  const area = around(lines);
  const full = lines.slice(0, -1);
  const isFlush = (side: 'x0' | 'x1', of: readonly TextLine[]): boolean =>
    of.every((line) => near(line[side], area[side], 1.5));
  // Where several lines end, a text may, also if something else reaches out further.
  const isSide = near(area.x1, frame.x1, 1.5) || all.filter(({ x1 }) => near(x1, area.x1, 1)).length > full.length + 1;
  const isWide = full.length > 1 || (full.length === 1 && isSide);
  // The first line may be indented, or begin with a number before the others; the second of a centered text stands alone.
  const [first, second, ...others] = lines;
  const isBelow = !!first && !!second && (isEntry(first) || others.length > 0 || second.x0 < first.x0 + 4);
  const isEven = isBelow && others.every((line) => near(line.x0, second.x0, 4));
  const side = full.length > 1 ? median(full.map(({ x1 }) => x1)) : area.x1;
  const isFilled = area.x1 < side + OVERHANG && full.every(({ x1 }) => x1 > side - 1.5);
  if (isWide && isFilled && isEven) return 'justified';
  // An entry as wide as its column only seems to stand in the middle.
  if (lines.some(({ words }) => words.some(({ tab }) => tab)) || lines.slice(0, 1).some(isEntry)) return 'left';
  const isIndented = area.x0 > frame.x0 + 15;
  if (isIndented && lines.every((line) => isInMiddle(line, frame))) return 'center';
  // A line of a title may take the whole width.
  if (lines.length > 1 && isCentered(lines, frame)) return 'center';
  return isIndented && isFlush('x1', lines) && near(area.x1, frame.x1, 2) ? 'right' : 'left';
}

/** The words as one text; `hyphen` takes the place of one where a word goes on in the next line. */
export function runningText(lines: readonly { words: readonly PlacedWord[] }[], hyphen = ''): PlacedWord[] {
  const result: PlacedWord[] = [];
  for (const { words } of lines) {
    const open = result.at(-1);
    const [first, ...others] = words.map((word) => ({ ...word }));
    if (!first) continue;
    const join = open ? joinOf(open, first) : 'apart';
    if (open && join === 'torn') {
      open.text = open.text.slice(0, -1) + hyphen;
      delete first.isBroken;
    }
    if (join !== 'apart') first.isJoined = true;
    result.push(first, ...others);
  }
  return result;
}

/** Neighbours that look alike, each group with its text and the blanks beside it that are no more marked than it is. */
export function styledRuns<T extends PlacedWord>(words: readonly T[]): { text: string; word: T }[] {
  const runs: { text: string; word: T }[] = [];
  words.forEach((word, index) => {
    const run = runs.at(-1);
    const [last] = words.slice(Math.max(0, index - 1), index);
    const blank = last && !word.tab && !isWithoutBlank(last, word) ? ' ' : '';
    const isAlike = run && looksLike(run.word.font, word.font) && near(run.word.size, word.size, 0.3);
    const isMarkedAlike = markOf(run?.word) === markOf(word);
    const isFittedAlike = run?.word.spacing === word.spacing && !word.isBroken;
    if (isAlike && !word.tab && isMarkedAlike && isFittedAlike) run.text += blank + word.text;
    else {
      const isBefore = run && !markOf(run.word);
      if (isBefore) run.text += blank;
      runs.push({ text: isBefore ? word.text : blank + word.text, word });
    }
  });
  return runs;
}

/** What would go on along a blank: a line, a ground, or that the letters are small and raised. */
const markOf = (word: PlacedWord | undefined): string =>
  `${word?.line ?? ''}${(word?.isMarked && word.ground) || ''}${word?.script ?? ''}`;

/** Chinese and Japanese go on in the next line without one. */
const isWithoutBlank = (word: Word, next: Word): boolean =>
  next.isJoined === true ||
  (/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303F\uFF00-\uFFEF]$/u.test(word.text) &&
    /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303F\uFF00-\uFFEF]/u.test(next.text));
