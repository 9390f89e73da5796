import { AlignmentType, HeadingLevel, Paragraph as WordParagraph, TextRun } from 'docx';
import type { IParagraphOptions, ISpacingProperties } from 'docx';
import { heightOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';
import { isBullet, runningText, runsOf } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';

/** Word measures in twentieths of a point, letters in halves. */
export const TWIPS = 20;

const ALIGNMENTS = {
  left: AlignmentType.LEFT,
  center: AlignmentType.CENTER,
  right: AlignmentType.RIGHT,
  justified: AlignmentType.BOTH,
} as const;
const HEADINGS = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3] as const;

/** Control characters, which XML can't hold. */
// eslint-disable-next-line no-control-regex
const CONTROLS = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g;

export const wordRuns = (words: readonly Word[]): TextRun[] =>
  runsOf(words).map(({ text, word: { font, size } }) => {
    const { bold, italic, family, color } = font;
    return new TextRun({
      text: text.replace(CONTROLS, ''),
      bold,
      italics: italic,
      font: family,
      size: Math.max(2, Math.round(size * 2)),
      // Headings have a color of their own.
      color: color ?? 'auto',
    });
  });

export interface Place {
  /** The left side of the text on this page. */
  left: number;
  /** Where the text above ends. */
  above?: number | undefined;
  /** The sizes of headings, the largest first. */
  headings: readonly number[];
}

const MAX_GAP = 40;

export const gapAbove = ({ y0 }: Area, { above = y0 }: Place): number =>
  Math.round(Math.min(MAX_GAP, Math.max(0, y0 - above)) * TWIPS);

export function wordParagraph(paragraph: Paragraph, place: Place): WordParagraph {
  const { left, headings } = place;
  const { lines, align, hasBullet, x0 } = paragraph;
  const words = runningText(lines);
  const isList = hasBullet || isBullet(words[0]);
  const indent = align === 'left' || align === 'justified' ? Math.round(Math.max(0, x0 - left) * TWIPS) : 0;
  const level = headings.indexOf(Math.round(words[0]?.size ?? 0));
  const options: IParagraphOptions = {
    children: wordRuns(isList && !hasBullet ? words.slice(1) : words),
    alignment: ALIGNMENTS[align],
    spacing: spacingOf(paragraph, place),
  };
  if (isList) return new WordParagraph({ ...options, bullet: { level: 0 } });
  const heading = HEADINGS[level];
  return new WordParagraph({
    ...options,
    ...(indent > 0 && { indent: { left: indent } }),
    ...(heading && { heading }),
  });
}

/** Between the heads of two lines; 0 for a single one. */
function pitchOf({ lines }: Paragraph): number {
  const column = lines.filter((line) => line.y0 >= (lines[0]?.y0 ?? 0));
  const [first, last] = [column[0], column.at(-1)];
  return first && last && column.length > 1 ? (last.y0 - first.y0) / (column.length - 1) : 0;
}

/** Fonts want about 1.15 times their size; Word counts in 240ths of that, and adds what is more above each line. */
function spacingOf(paragraph: Paragraph, place: Place): ISpacingProperties {
  const [first] = paragraph.lines;
  const size = first?.words[0]?.size ?? 10;
  const pitch = pitchOf(paragraph);
  const line = pitch > 0 ? Math.round(240 * Math.min(2, Math.max(0.8, pitch / (size * 1.15)))) : 240;
  const leading = pitch > 0 ? Math.max(0, pitch - heightOf(first ?? paragraph)) : 0;
  return { before: Math.max(0, gapAbove(first ?? paragraph, place) - Math.round(leading * TWIPS)), after: 0, line };
}
