import {
  AlignmentType,
  BorderStyle,
  HeadingLevel,
  LeaderType,
  LevelFormat,
  LineRuleType,
  Paragraph as WordParagraph,
  Tab,
  ShadingType,
  SoftHyphen,
  NoBreakHyphen,
  TabStopType,
  TextRun,
} from 'docx';
import type {
  IBorderOptions,
  IIndentAttributesProperties,
  INumberingOptions,
  IParagraphOptions,
  ISpacingProperties,
  ParagraphChild,
} from 'docx';
import { around, heightOf } from '../reading/area';
import type { Stroke } from '../reading/blocks';
import { runsOf } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';
import type { Word } from '../reading/lines';
import { runsLeft } from '../reading/right-to-left';
import { withoutControls } from '../markup-text';
import { isMark, sizeOf } from '../reading/text-lines';
import type { PlacedWord, TextLine } from '../reading/text-lines';
import { HOLDING_HYPHEN, brokenText } from './line-breaks';
import { SOFT_HYPHEN } from '../placed/letter-widths';

/** Word measures in twentieths of a point, letters in halves. */
export const TWIPS = 20;
/** How it measures the places and the sizes of pictures and frames. */
export const [EMUS, PIXELS] = [12_700, 96 / 72];

/** It measures lines in eighths of a point, and draws none thinner than two. */
export const borderOf = (stroke: Stroke | undefined): IBorderOptions =>
  stroke
    ? { style: BorderStyle.SINGLE, size: Math.max(2, Math.round(stroke.thickness * 8)), color: stroke.color }
    : { style: BorderStyle.NONE, size: 0, color: 'auto' };

/** White of this height. */
export const spacer = (height: number, options: IParagraphOptions = {}): WordParagraph =>
  new WordParagraph({
    ...options,
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(height)), lineRule: LineRuleType.EXACT },
  });

export const ALIGNMENTS = {
  left: AlignmentType.LEFT,
  center: AlignmentType.CENTER,
  right: AlignmentType.RIGHT,
  justified: AlignmentType.BOTH,
} as const;
/** Signs that Word writes by itself, and what fonts of signs call them; a dash stays one. */
const BULLETS = ['•', '◦', '▪', '‣', '●', '○', '∙'];
const [DOT, SQUARE] = ['•', '▪'];
const bulletOf = (text = ''): string | undefined =>
  BULLETS.includes(text) ? text : text === '\uF0B7' ? DOT : text === '\uF0A7' ? SQUARE : undefined;

/** A list for each of them. */
export const LISTS: INumberingOptions['config'] = BULLETS.map((text) => ({
  reference: text,
  levels: [{ level: 0, format: LevelFormat.BULLET, text }],
}));
const HEADINGS = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3] as const;

/** Text, and signs that stand for a number which Word puts there. */
type Content = (text: string) => string[];

/** Word measures letters so. */
const halvesOf = (size: number): number => Math.max(2, Math.round(size * 2));

export const wordRuns = (
  words: readonly PlacedWord[],
  spacing = 0,
  contentOf: Content = (text) => [text],
): ParagraphChild[] =>
  runsOf(words).map(({ text, word: { font, size, tab, script, ground, isMarked, line } }) => {
    const { bold, italic, family, color, hasSmallCapitals, stretch = 1 } = font;
    const halves = halvesOf(size);
    const scale = Math.round((100 * stretch * size * 2) / halves);
    return new TextRun({
      children: [...(tab ? [new Tab()] : []), ...contentOf(withoutControls(text)).flatMap(withHyphens)],
      bold,
      italics: italic,
      ...(hasSmallCapitals && { smallCaps: true }),
      font: family,
      size: halves,
      ...(scale !== 100 && { scale }),
      // Headings have a color of their own.
      color: color ?? 'auto',
      ...(twips(spacing) !== 0 && { characterSpacing: twips(spacing) }),
      ...(isMarked && ground && { shading: { type: ShadingType.CLEAR, fill: ground } }),
      ...(line === 'under' && { underline: {} }),
      ...(line === 'through' && { strike: true }),
      ...(script === 'super' && { superScript: true }),
      ...(script === 'sub' && { subScript: true }),
      ...(runsLeft(text) && { rightToLeft: true }),
    });
  });

/** Word knows them as an element alone. */
const withHyphens = (text: string): (string | SoftHyphen | NoBreakHyphen)[] =>
  text
    .split(HYPHENS)
    .map((part) => (part === SOFT_HYPHEN ? new SoftHyphen() : part === HOLDING_HYPHEN ? new NoBreakHyphen() : part));
const HYPHENS = new RegExp(`([${SOFT_HYPHEN}${HOLDING_HYPHEN}])`);

interface Place {
  /** The sides of the column, and the white above. */
  left: number;
  right: number;
  gap: number;
  /** The sizes of headings, the largest first. */
  headings: readonly number[];
}

export const twips = (points: number): number => Math.round(points * TWIPS);

export function wordParagraph(paragraph: Paragraph, place: Place, contentOf?: Content): WordParagraph {
  const { lines, align, hasBullet } = paragraph;
  const { words, spacing, right } = brokenText(paragraph);
  const bullet = hasBullet ? DOT : words.length > 1 ? bulletOf(words[0]?.text) : undefined;
  const heading = HEADINGS[place.headings.indexOf(Math.round(sizeOf(lines.flatMap((line) => line.words))))];
  const options: IParagraphOptions = {
    children: wordRuns(bullet && !hasBullet ? withoutTab(words.slice(1)) : words, spacing, contentOf),
    // An entry as wide as its column only seems to stand in the middle.
    alignment: ALIGNMENTS[align === 'center' && isMark(lines[0]?.words[0]) ? 'left' : align],
    spacing: spacingOf(paragraph, place),
    // Pages end where they did.
    widowControl: false,
    ...endOf(words),
    ...(words.some(({ text }) => runsLeft(text)) && { bidirectional: true }),
  };
  if (bullet) {
    const list = { numbering: { reference: bullet, level: 0 }, indent: bulletIndent(paragraph, place, right) };
    return new WordParagraph({ ...options, ...list });
  }
  return new WordParagraph({
    ...options,
    ...sidesOf(paragraph, place, right),
    ...(heading && { heading, keepNext: true }),
  });
}

/** The end of a paragraph has a size as well, which makes its last line higher, and its sign larger. */
export const endOf = ([first]: readonly Word[]): Pick<IParagraphOptions, 'run'> =>
  first ? { run: { size: halvesOf(first.size), font: first.font.family } } : {};

const withoutTab = ([first, ...others]: readonly PlacedWord[]): PlacedWord[] =>
  first ? [{ ...first, tab: undefined }, ...others] : [];

/** The text of an entry stands where it did, and so does its sign; that of a drawn one is known by its text alone. */
function bulletIndent({ lines, hasBullet }: Paragraph, place: Place, end: number): IIndentAttributesProperties {
  const [sign, word] = lines[0]?.words ?? [];
  const start = (hasBullet ? sign : word)?.x0 ?? place.left;
  const before = hasBullet ? start - DRAWN_SIGN : (sign?.x0 ?? start);
  return {
    left: twips(start - place.left),
    hanging: twips(Math.max(0, start - before)),
    right: rightIndent(lines, place, end),
  };
}

/** A single line may go on as far as its column does. */
const rightIndent = (lines: readonly TextLine[], { right }: Place, end: number): number =>
  twips(lines.length > 1 ? right - end : Math.min(0, right - end));

/** Indents and tab stops. */
function sidesOf(
  { lines, align }: Paragraph,
  place: Place,
  end: number,
): Pick<IParagraphOptions, 'indent' | 'tabStops'> {
  const [first, ...others] = lines;
  const { left, right } = place;
  if (!first) return {};
  const { x0, x1 } = around(lines);
  if (align === 'center') {
    // The middle of a cell isn't always that of its text.
    const shift = (x0 + x1 - left - right) / 2;
    if (others.length === 0) return { indent: { left: twips(shift), right: twips(-shift) } };
    const room = (end - x1) / 2;
    return { indent: { left: twips(x0 - left - room), right: twips(right - x1 - room) } };
  }
  // In a narrow cell, its text may begin further left.
  if (align === 'right')
    return { indent: { left: twips(Math.min(0, x0 - left - (end - x1))), right: twips(right - x1) } };
  const tabs = first.words.flatMap(({ tab }) => tab ?? []);
  const start = first.x0 - left;
  const rest = Math.min(...(others.length > 0 ? others : lines).map((line) => line.x0)) - left;
  return {
    indent: {
      left: twips(rest),
      ...(rest > start ? { hanging: twips(rest - start) } : { firstLine: twips(start - rest) }),
      right: rightIndent(lines, place, end),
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

/** How far a drawn sign stands from its text. */
const DRAWN_SIGN = 12;

/** How high the lines of a font are, measured in the size of its letters. */
const LINE_HEIGHTS: Readonly<Record<string, number>> = { Calibri: 1.22, Cambria: 1.17 };
const USUAL_HEIGHT = 1.15;

const naturalHeight = (words: readonly Word[]): number =>
  (Math.max(0, ...words.map((word) => word.size)) || 10) * (LINE_HEIGHTS[words[0]?.font.family ?? ''] ?? USUAL_HEIGHT);

/** Programs put what is more than a font wants above its lines here, and below them where they count in shares of it. */
export function lineSpacing(height: number, words: readonly Word[]): Pick<ISpacingProperties, 'line' | 'lineRule'> {
  const natural = naturalHeight(words);
  return height > natural
    ? { line: twips(height), lineRule: LineRuleType.AT_LEAST }
    : { line: Math.round((240 * height) / natural), lineRule: LineRuleType.AUTO };
}

/** Each line takes as much room as it did. */
function spacingOf(paragraph: Paragraph, { gap }: Place): ISpacingProperties {
  const [first] = paragraph.lines;
  // A large number may stand in front of the first one.
  const words = (paragraph.lines[1] ?? first)?.words ?? [];
  const natural = naturalHeight(words);
  const room = heightOf(first ?? paragraph) + gap;
  const height = Math.max(0.8 * natural, pitchOf(paragraph) || Math.min(natural, room));
  return { before: twips(Math.max(0, room - height)), after: 0, ...lineSpacing(height, words) };
}
