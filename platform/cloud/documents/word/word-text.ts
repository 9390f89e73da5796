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
  TabStopType,
  TextRun,
} from 'docx';
import type { IBorderOptions, INumberingOptions, IParagraphOptions, ISpacingProperties, ParagraphChild } from 'docx';
import { laidParagraph } from '../placed/laid-paragraph';
import type { LaidParagraph, Place } from '../placed/laid-paragraph';
import { SOFT_HYPHEN } from '../reading/letters/letter-widths';
import type { Stroke } from '../reading/texts/blocks';
import { styledRuns } from '../reading/texts/paragraphs';
import type { Paragraph } from '../reading/texts/paragraphs';
import { runsLeft } from '../reading/letters/right-to-left';
import { withoutControls } from '../markup-text';
import { sizeOf } from '../reading/texts/text-lines';
import { HiddenRun } from './hidden-run';
import type { PlacedWord } from '../reading/texts/text-lines';

/** Word measures in twentieths of a point, letters in halves. */
export const TWIPS = 20;
/** How it measures the places and the sizes of pictures and frames. */
export const EMUS = 12_700;
export const PIXELS = 96 / 72;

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

const ALIGNMENTS = {
  left: AlignmentType.LEFT,
  center: AlignmentType.CENTER,
  right: AlignmentType.RIGHT,
  justified: AlignmentType.BOTH,
} as const;
/** Signs that Word writes by itself; a dash stays one. */
const BULLETS = ['•', '◦', '▪', '‣', '●', '○', '∙'];
/** What fonts of signs call them, and signs that some programs take for coloured pictures. */
const NAMED: Readonly<Record<string, string>> = {
  ...{ '\uF0B7': '•', '\uF0A7': '▪' },
  ...{ '✔': '✓', '✖': '✗', '⚫': '●', '▶': '►', '◀': '◄' },
};
const withNames = (text: string): string => text.replace(/[^ -~]/g, (sign) => NAMED[sign] ?? sign);
const bulletOf = (text: string): string | undefined => BULLETS.find((sign) => sign === withNames(text));

/** A list for each of them. */
export const LISTS: INumberingOptions['config'] = BULLETS.map((text) => ({
  reference: text,
  levels: [{ level: 0, format: LevelFormat.BULLET, text }],
}));
const HEADINGS = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3] as const;

/** Text, and signs that stand for a number which Word puts there. */
type Content = (text: string) => string[];

/** Word measures letters so. */
export const halvesOf = (size: number): number => Math.max(2, Math.round(size * 2));

const wordRuns = (words: readonly PlacedWord[], contentOf: Content = (text) => [text]): ParagraphChild[] =>
  styledRuns(words).flatMap(({ text, word }) => {
    const { font, size, tab, script, ground, isMarked, line, spacing = 0, isBroken } = word;
    const { bold, italic, family, color, hasSmallCapitals, isHidden, stretch = 1 } = font;
    const halves = halvesOf(size);
    const scale = Math.round((100 * stretch * size * 2) / halves);
    const run = new (isHidden ? HiddenRun : TextRun)({
      ...(isBroken && { break: 1 }),
      children: contentOf(withoutControls(withNames(text))).flatMap(withHyphens),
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
    // A line below the text doesn't begin before it.
    return tab ? [new TextRun({ children: [new Tab()], font: family, size: halves }), run] : [run];
  });

/** Word knows them as an element alone. */
const withHyphens = (text: string): (string | SoftHyphen)[] =>
  text.split(new RegExp(`(${SOFT_HYPHEN})`)).map((part) => (part === SOFT_HYPHEN ? new SoftHyphen() : part));

export const twips = (points: number): number => Math.round(points * TWIPS);

/** `headings` are the sizes of them, the largest first. */
export function wordParagraph(
  paragraph: Paragraph,
  place: Place,
  headings: readonly number[] = [],
  contentOf?: Content,
): WordParagraph {
  const laid = laidParagraph(paragraph, place, {
    signOf: ({ text, font }) => (font.isHidden ? undefined : bulletOf(text)),
    hyphen: SOFT_HYPHEN,
  });
  const { words, align, isLeftward, sign, left, right, first, tabs, before } = laid;
  const heading = sign
    ? undefined
    : HEADINGS[headings.indexOf(Math.round(sizeOf(paragraph.lines.flatMap((line) => line.words))))];
  // The end of a paragraph has a size as well, which makes its last line higher, and is that of its sign.
  const last = words[0] && { ...words[0], size: (sign ?? words[0]).size };
  return new WordParagraph({
    children: wordRuns(words, contentOf),
    alignment: ALIGNMENTS[align],
    indent: {
      left: twips(left),
      right: twips(right),
      ...(first < 0 ? { hanging: twips(-first) } : { firstLine: twips(first) }),
    },
    tabStops: tabs.map(({ at, isAtRight, hasDots }) => ({
      type: isAtRight ? TabStopType.RIGHT : TabStopType.LEFT,
      position: twips(at),
      ...(hasDots && { leader: LeaderType.DOT }),
    })),
    spacing: { before: twips(before), after: 0, ...lineSpacing(laid) },
    // Pages end where they did.
    widowControl: false,
    ...(last && { run: { size: halvesOf(last.size), font: last.font.family } }),
    ...(isLeftward && { bidirectional: true }),
    ...(sign && { numbering: { reference: sign.text, level: 0 } }),
    ...(heading && { heading, keepNext: true }),
  });
}

/**
 * Programs put what is more than a font wants above its lines here, and below them where they count in shares of it. Raised
 * letters and those of other fonts would make their lines higher than the others.
 */
function lineSpacing({ words, pitch, natural }: LaidParagraph): Pick<ISpacingProperties, 'line' | 'lineRule'> {
  const isMixed = words.some(({ script, font }) => script ?? font.family !== words[0]?.font.family);
  if (isMixed && words.every(({ size }) => size < pitch)) return { line: twips(pitch), lineRule: LineRuleType.EXACT };
  return pitch > natural
    ? { line: twips(pitch), lineRule: LineRuleType.AT_LEAST }
    : { line: Math.round((240 * pitch) / natural), lineRule: LineRuleType.AUTO };
}
