import { around, heightOf, near, overlapAcross, overlapDown, widthOf } from './area';
import type { Area } from './area';
import { looksLike } from './lines';
import type { Word } from './lines';

interface TextLine extends Area {
  words: Word[];
}

export interface Paragraph extends Area {
  lines: TextLine[];
  align: 'left' | 'center' | 'right' | 'justified';
  /** Whether the paragraph belongs to a list whose bullets are drawn, not written. */
  hasBullet: boolean;
}

/** The widest gap between two words of a line; columns and entries of a form stand further apart. */
const MAX_GAP = 2.5;
/** The largest size of a drawn bullet, in points. */
const MAX_SIGN = 7;
/** How wide running text is at least, in heights of its lines. */
const MIN_RUNNING = 15;
const BULLET = /^(?:[•◦▪‣●○·∙*–-]|\uF0B7|\uF0A7)$/u;
const NUMBER = /^(?:\(?(?:\d{1,3}|\p{L}|[ivx]{1,5})[.)])+$/u;

export const isBullet = (word: Word | undefined): boolean => !!word && BULLET.test(word.text);

interface ParagraphOptions {
  /** Shapes on the page, of which small ones in front of a line are bullets. */
  drawings?: readonly Area[];
  /** Where lines break, if that is known. */
  right?: number;
}

/** Running text in the order of the file, in which columns come one after the other. */
export function paragraphsOf(words: readonly Word[], { drawings = [], right }: ParagraphOptions = {}): Paragraph[] {
  const signs = drawings.filter((drawing) => widthOf(drawing) < MAX_SIGN && heightOf(drawing) < MAX_SIGN);
  const hasBullet = (line: TextLine): boolean =>
    signs.some((sign) => overlapDown(sign, line) > 0 && sign.x1 <= line.x0 && line.x0 - sign.x1 < 2 * heightOf(line));
  const paragraphs = blocksOf(flowOf(words)).flatMap((block) => splitBlock(block, hasBullet, right));
  const all = joinColumns(paragraphs).map((lines) => ({ lines, ...around(lines) }));
  return all.map((paragraph) => ({
    ...paragraph,
    align: alignOf(paragraph, all),
    hasBullet: paragraph.lines.slice(0, 1).some(hasBullet),
  }));
}

function flowOf(words: readonly Word[]): TextLine[] {
  const lines: TextLine[] = [];
  for (const word of words.toSorted((a, b) => a.order - b.order)) {
    const line = lines.at(-1);
    const isSame = line && overlapDown(line, word) > 0.5 * Math.min(heightOf(line), heightOf(word));
    if (line && isSame && word.x0 > line.x1 - 2 && word.x0 - line.x1 < MAX_GAP * word.size) {
      Object.assign(line, around([line, word])).words.push(word);
    } else lines.push({ ...around([word]), words: [word] });
  }
  return lines;
}

/** Lines of one size right below each other. */
function blocksOf(lines: readonly TextLine[]): TextLine[][] {
  const blocks: TextLine[][] = [];
  for (const line of lines) {
    const last = blocks.at(-1)?.at(-1);
    const isBelow =
      last && line.y0 > last.y0 && line.y0 - last.y1 < heightOf(last) * 0.6 && overlapAcross(line, last) > 0;
    if (isBelow && isLike(last, line)) blocks.at(-1)?.push(line);
    else blocks.push([line]);
  }
  return blocks;
}

const isLike = (a: TextLine, b: TextLine): boolean => near(a.words.at(-1)?.size ?? 0, b.words[0]?.size ?? 0, 1);

/** A line that had room for the next word was meant to end there. */
function splitBlock(block: TextLine[], hasBullet: (line: TextLine) => boolean, margin?: number): TextLine[][] {
  const frame = around(block);
  const right = margin ?? frame.x1;
  const isFull = (line: TextLine, next: TextLine): boolean => {
    const [word] = next.words;
    return !word || line.x1 + widthOf(word) + word.size * 0.2 > right - 1;
  };
  // Short lines that leave room at their end, as in an address, are paragraphs of their own.
  const fullLines = block.slice(1).filter((next, index) => isFull(block[index] ?? next, next)).length;
  const isNarrow = margin === undefined && widthOf(frame) < MIN_RUNNING * heightOf(block[0] ?? frame);
  if (isNarrow && fullLines < Math.max(4, block.length * 0.75)) return block.map((line) => [line]);

  const paragraphs: TextLine[][] = [];
  for (const line of block) {
    const paragraph = paragraphs.at(-1);
    const last = paragraph?.at(-1);
    const isIndented = last && line.x0 > last.x0 + 8 && near(last.x0, frame.x0, 2) && last !== paragraph?.[0];
    const begins = !last || !isFull(last, line) || isIndented || isEntry(line) || hasBullet(line);
    if (begins) paragraphs.push([line]);
    else paragraph?.push(line);
  }
  return paragraphs;
}

/** At the foot of a column a sentence goes on at the head of the next. */
function joinColumns(paragraphs: readonly TextLine[][]): TextLine[][] {
  const result: TextLine[][] = [];
  for (const lines of paragraphs) {
    const [last, first] = [result.at(-1)?.at(-1), lines[0]];
    const isNextColumn = last && first && first.y1 < last.y0 - 3 * heightOf(last) && first.x0 > last.x1;
    if (isNextColumn && isLike(last, first) && /^\p{Ll}/u.test(first.words[0]?.text ?? ''))
      result.at(-1)?.push(...lines);
    else result.push([...lines]);
  }
  return result;
}

/** Whether a line begins an entry of a list. */
const isEntry = ({ words: [first, second] }: TextLine): boolean =>
  !!first && !!second && (BULLET.test(first.text) || NUMBER.test(first.text));

function alignOf({ lines, ...area }: Area & { lines: readonly TextLine[] }, all: readonly Area[]): Paragraph['align'] {
  const frame = around(all.filter((other) => other.x0 < area.x1 && other.x1 > area.x0));
  const full = lines.slice(0, -1);
  const isFlush = (side: 'x0' | 'x1', of: readonly TextLine[]): boolean =>
    of.every((line) => near(line[side], area[side], 1.5));
  if (full.length > 1 && isFlush('x1', full) && isFlush('x0', lines.slice(1))) return 'justified';
  const isIndented = area.x0 > frame.x0 + 15;
  const middle = (frame.x0 + frame.x1) / 2;
  if (isIndented && lines.every((line) => near((line.x0 + line.x1) / 2, middle, 5))) return 'center';
  return isIndented && isFlush('x1', lines) && near(area.x1, frame.x1, 2) ? 'right' : 'left';
}

/** The words as one text; a hyphen at the end of a line goes where the word goes on. */
export function runningText(lines: readonly TextLine[]): Word[] {
  const words = lines.flatMap((line, index) => {
    const next = lines[index + 1]?.words[0];
    return line.words.map((word, place) => ({
      ...word,
      isParted: place === line.words.length - 1 && /\p{L}-$/u.test(word.text) && /^\p{Ll}/u.test(next?.text ?? ''),
    }));
  });
  const result: Word[] = [];
  let isOpen = false;
  for (const { isParted, ...word } of words) {
    const text = isParted ? word.text.slice(0, -1) : word.text;
    const last = result.at(-1);
    if (isOpen && last) last.text += text;
    else result.push({ ...word, text });
    isOpen = isParted;
  }
  return result;
}

/** Neighbours that look alike, each group with its text; all but the last end with a blank. */
export function runsOf(words: readonly Word[]): { text: string; word: Word }[] {
  const runs: { text: string; word: Word }[] = [];
  words.forEach((word, index) => {
    const text = index < words.length - 1 ? `${word.text} ` : word.text;
    const run = runs.at(-1);
    if (run && looksLike(run.word.font, word.font) && near(run.word.size, word.size, 0.3)) run.text += text;
    else runs.push({ text, word });
  });
  return runs;
}
