import { AlignmentType, HeadingLevel, LeaderType, Paragraph as WordParagraph, Tab, TabStopType, TextRun } from 'docx';
import type { IParagraphOptions, ISpacingProperties } from 'docx';
import { heightOf } from '../reading/area';
import { runningText, runsOf } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';
import { runsLeft } from '../reading/right-to-left';
import { isBullet, sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';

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

/** Such text becomes black, since the dark background behind it is lost. */
const MAX_LIGHTNESS = 200;

function isLight(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  return 0.3 * red + 0.6 * green + 0.1 * blue > MAX_LIGHTNESS;
}

/** Text, and signs that stand for a number which Word puts there. */
type Content = (text: string) => string[];

export const wordRuns = (words: readonly PlacedWord[], contentOf: Content = (text) => [text]): TextRun[] =>
  runsOf(words).map(({ text, word: { font, size, tab, script } }) => {
    const { bold, italic, family, color } = font;
    return new TextRun({
      children: [...(tab ? [new Tab()] : []), ...contentOf(text.replace(CONTROLS, ''))],
      bold,
      italics: italic,
      font: family,
      size: Math.max(2, Math.round(size * 2)),
      // Headings have a color of their own.
      color: color === undefined || isLight(color) ? 'auto' : color,
      ...(script === 'super' && { superScript: true }),
      ...(script === 'sub' && { subScript: true }),
      ...(runsLeft(text) && { rightToLeft: true }),
    });
  });

export interface Place {
  /** The sides of the column, and the white above. */
  left: number;
  right: number;
  gap: number;
  /** The sizes of headings, the largest first. */
  headings: readonly number[];
}

export const twips = (points: number): number => Math.round(points * TWIPS);

export function wordParagraph(paragraph: Paragraph, place: Place, contentOf?: Content): WordParagraph {
  const { headings } = place;
  const { lines, align, hasBullet } = paragraph;
  const words = runningText(lines);
  const isList = hasBullet || isBullet(words[0]);
  const heading = HEADINGS[headings.indexOf(Math.round(sizeOf(words)))];
  const options: IParagraphOptions = {
    children: wordRuns(isList && !hasBullet ? withoutTab(words.slice(1)) : words, contentOf),
    alignment: ALIGNMENTS[align],
    spacing: spacingOf(paragraph, place),
    ...(words.some(({ text }) => runsLeft(text)) && { bidirectional: true }),
  };
  if (isList) return new WordParagraph({ ...options, bullet: { level: 0 } });
  return new WordParagraph({ ...options, ...sidesOf(paragraph, place), ...(heading && { heading }) });
}

const withoutTab = ([first, ...others]: readonly PlacedWord[]): PlacedWord[] =>
  first ? [{ ...first, tab: undefined }, ...others] : [];

/** Indents and tab stops. */
function sidesOf({ lines, align }: Paragraph, { left, right }: Place): Pick<IParagraphOptions, 'indent' | 'tabStops'> {
  if (align === 'center' || align === 'right') return {};
  const [first, ...others] = lines;
  if (!first) return {};
  const tabs = first.words.flatMap(({ tab }) => tab ?? []);
  const start = first.x0 - left;
  const hanging = others.length > 0 ? Math.min(...others.map((line) => line.x0)) - left : (tabs[0]?.at ?? left) - left;
  const rest = others.length > 0 || tabs.length === 1 ? hanging : start;
  const end = align === 'justified' ? right - Math.max(...lines.map((line) => line.x1)) : 0;
  return {
    indent: {
      left: twips(Math.max(0, rest)),
      ...(rest > start ? { hanging: twips(rest - start) } : { firstLine: twips(start - rest) }),
      ...(end > 3 && { right: twips(end) }),
    },
    tabStops: tabs.map(({ at, isAtRight, hasDots }) => ({
      type: isAtRight ? TabStopType.RIGHT : TabStopType.LEFT,
      position: twips(at - left),
      ...(hasDots && { leader: LeaderType.DOT }),
    })),
  };
}

/** Between the heads of two lines; 0 for a single one. */
function pitchOf({ lines }: Paragraph): number {
  const column = lines.filter((line) => line.y0 >= (lines[0]?.y0 ?? 0));
  const [first, last] = [column[0], column.at(-1)];
  return first && last && column.length > 1 ? (last.y0 - first.y0) / (column.length - 1) : 0;
}

/** Fonts want about 1.15 times their size; Word counts in 240ths of that, and adds what is more above each line. */
function spacingOf(paragraph: Paragraph, { gap }: Place): ISpacingProperties {
  const [first] = paragraph.lines;
  const size = sizeOf(first?.words ?? []) || 10;
  const pitch = pitchOf(paragraph);
  const line = pitch > 0 ? Math.round(240 * Math.min(2, Math.max(0.8, pitch / (size * 1.15)))) : 240;
  const leading = pitch > 0 ? Math.max(0, pitch - heightOf(first ?? paragraph)) : 0;
  return { before: twips(Math.max(0, gap - leading)), after: 0, line };
}
