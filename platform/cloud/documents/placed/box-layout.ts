import { median } from '../usual-values';
import { fitText } from './fitted-text';
import type { FittedText } from './fitted-text';
import { TOLERANCE } from './line-ends';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';
import type { BoxLine, Paragraph, TextBox } from './text-boxes';

/** A paragraph as its program needs it to put each line where it stood; in points. */
export interface LaidParagraph extends FittedText {
  /** What stands before the first line of a list's entry. */
  sign: Word | undefined;
  /** How far its lines stand from the left side of the box, and its first line, or its sign, from them. */
  indent: number;
  firstIndent: number;
  /** From one line to the next, and the white above the first one. */
  pitch: number;
  before: number;
}

export interface LaidBox extends Area, Pick<TextBox, 'align' | 'isRightToLeft'> {
  paragraphs: LaidParagraph[];
  /** Whether its lines end where their box does. */
  isWrapped: boolean;
}

/** In letter sizes: from where letters stand to the lower end of their line, and from one line to the next. */
const DESCENT = 0.212;
const [USUAL_PITCH, MOST_PITCH] = [1.2, 1.7];

const bottomOf = ({ base, size }: BoxLine): number => base + DESCENT * size;

/** Lines of a given height stand at the same place in each program. */
export function layOut(box: TextBox, hyphen?: string): LaidBox {
  const { align, isRightToLeft } = box;
  const paragraphs = paragraphsIn(box, hyphen);
  const [first, last] = [box.paragraphs[0]?.lines[0], box.paragraphs.at(-1)?.lines.at(-1)];
  // The blanks of justified text make up for any difference.
  const slack = align === 'justified' ? 0 : (box.x1 - box.x0) * TOLERANCE;
  const x0 = box.x0 - { left: 0, justified: 0, center: slack, right: 2 * slack }[align];
  return {
    ...{ align, isRightToLeft, paragraphs, x0, x1: x0 + box.x1 - box.x0 + 2 * slack },
    y0: first ? bottomOf(first) - (paragraphs[0]?.pitch ?? 0) : box.y0,
    y1: last ? bottomOf(last) : box.y1,
    isWrapped: box.paragraphs.some(({ lines }) => lines.length > 1),
  };
}

function paragraphsIn(box: TextBox, hyphen?: string): LaidParagraph[] {
  const isFromLeft = box.align === 'left' || box.align === 'justified';
  /** Where the last line of the paragraph before ends. */
  let above: number | undefined;
  return box.paragraphs.flatMap((paragraph) => {
    const {
      lines: [first],
      left,
    } = paragraph;
    if (!first) return [];
    const indent = isFromLeft ? Math.max(0, left - box.x0) : 0;
    const text = fitText(paragraph, {
      room: box.x1 - box.x0 - indent,
      hyphen,
      isRagged: !!hyphen && box.align === 'left',
    });
    const down = above === undefined ? Infinity : bottomOf(first) - above;
    const pitch = Math.min(pitchOf(paragraph, box), down);
    const before = above === undefined ? 0 : down - pitch;
    above = bottomOf(first) + (text.lineCount - 1) * pitch;
    const firstIndent = isFromLeft ? (first.sign ?? first).x0 - left : 0;
    return [{ ...text, sign: first.sign, indent, firstIndent, pitch, before }];
  });
}

/** Between two lines of the paragraph, or else of others in its box. */
function pitchOf(paragraph: Paragraph, { paragraphs }: TextBox): number {
  const size = paragraph.lines[0]?.size ?? 0;
  const alike = [paragraph, ...paragraphs].find(({ lines }) => lines.length > 1 && lines[0]?.size === size);
  const lines = alike?.lines ?? paragraphs.flatMap((each) => each.lines);
  const pitches = lines.slice(1).map((line, index) => line.base - (lines[index]?.base ?? 0));
  return pitches.length > 0 ? Math.min(alike ? Infinity : MOST_PITCH * size, median(pitches)) : size * USUAL_PITCH;
}
