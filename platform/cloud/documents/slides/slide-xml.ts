/*
 * Turns a text box found on a page into the markup of one shape on a slide. textBoxXml widens the
 * box a little, moves it to its place on the slide and hands each paragraph on with the sides it
 * had on the page. paragraphXml lets laidParagraph work out margins, stops and distances in
 * points, and multiplies these by the scale of the place. The words then go to runsXml, which
 * writes one run for each group that styledRuns returns. Lengths stay fractions of points until
 * they are written, when emu or hundredths rounds them.
 */
import { escaped, withoutControls } from '../markup-text';
import { laidParagraph } from '../placed/laid-paragraph';
import type { Place } from '../placed/laid-paragraph';
import { blocksInBox } from '../placed/placed-blocks';
import type { TextBox } from '../placed/text-boxes';
import { widthOf } from '../area';
import type { Font, Word } from '../reading/lines';
import { styledRuns } from '../reading/texts/paragraphs';
import type { Paragraph } from '../reading/texts/paragraphs';
import { isBullet } from '../reading/texts/text-lines';
import type { PlacedWord } from '../reading/texts/text-lines';
import { movedArea } from './slide-size';
import type { PagePlace } from './slide-size';

/** PowerPoint measures places in these, letter sizes and distances of lines in hundredths of a point. */
const EMU = 12_700;
/**
 * The format takes whole numbers here, hence the rounding: 72 points become 914400.
 */
export const emu = (points: number): number => Math.round(points * EMU);
const hundredths = (points: number): number => Math.round(points * 100);

/** In points, and as a share of a box's width: more room than its lines need. */
const ROOM = 1;
const TOLERANCE = 0.012;
const ALIGN = { left: 'l', center: 'ctr', right: 'r', justified: 'just' } as const;

/** Signs before the entries of a list that PowerPoint writes by itself. */
const signOf = (word: Word): string | undefined => (!word.font.isHidden && isBullet(word) ? word.text : undefined);

/** A text box whose lines stand where they stood on the page. */
export function textBoxXml(box: TextBox, place: PagePlace, id: number): string {
  const { blocks, ...area } = blocksInBox(box);
  const isAligned = (...sides: Paragraph['align'][]): boolean =>
    box.some((block) => block.kind === 'paragraph' && sides.includes(block.align));
  // Justified lines fill the whole width of their box, so more room would stretch them, and one
  // such paragraph takes the room from the entire box. Otherwise a width of 400 gets 1 + 0.012 ×
  // 400 = 5.8 points, which keep a line that turns out slightly wider from breaking.
  const room = isAligned('justified') ? 0 : ROOM + TOLERANCE * widthOf(area);
  // Centred lines keep their middle only if the box grows by the same amount on both sides.
  const left = area.x0 - (isAligned('center', 'right') ? room : 0);
  const right = area.x1 + room;
  // Only the box itself is moved here. The paragraphs get left and right as they were on the page,
  // since paragraphXml scales its distances on its own.
  const { x0, y0, x1, y1 } = movedArea({ ...area, x0: left, x1: right }, place);
  // If no paragraph has more than one line, wrapping is off and a line may outgrow the box without
  // breaking. A single paragraph of two lines turns it on for the whole box.
  const isWrapped = box.some((block) => block.kind === 'paragraph' && block.lines.length > 1);
  const paragraphs = blocks.map(({ block, gap }) =>
    block.kind === 'paragraph' ? paragraphXml(block, { left, right, gap }, place) : '',
  );
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Text ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm>` +
    `<a:off x="${emu(x0)}" y="${emu(y0)}"/><a:ext cx="${emu(x1 - x0)}" cy="${emu(y1 - y0)}"/></a:xfrm>` +
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody>' +
    `<a:bodyPr wrap="${isWrapped ? 'square' : 'none'}" lIns="0" tIns="0" rIns="0" bIns="0" anchor="t"><a:noAutofit/></a:bodyPr>` +
    `<a:lstStyle/>${paragraphs.join('')}</p:txBody></p:sp>`
  );
}

function paragraphXml(paragraph: Paragraph, column: Place, { scale }: PagePlace): string {
  const laid = laidParagraph(paragraph, column, { signOf, isFixed: true });
  const { words, align, isLeftward, sign, left, first, tabs, before, pitch } = laid;
  // PowerPoint measures tab stops from the side of the box, LibreOffice from where the text begins, and below an indent it
  // forgets them: so a line with stops has no indent, but one more of them.
  const isTabbed = tabs.length > 0 && paragraph.lines.length === 1;
  // This stop stands in for the indent that a tabbed line gives up. Text that begins within a
  // point of the side needs none.
  const start = isTabbed && left > ROOM ? [{ at: left, isAtRight: false, hasDots: false }] : [];
  // The format allows no negative margin, so it ends at 0; the indent of the first line may be
  // negative, which lets a sign hang before the text.
  const indents = isTabbed
    ? ''
    : `mar${isLeftward ? 'R' : 'L'}="${emu(Math.max(0, left) * scale)}" indent="${emu(first * scale)}" `;
  const look = `algn="${ALIGN[align]}"${isLeftward ? ' rtl="1"' : ''}`;
  // An exact distance in points, not a share of the letter size, keeps the lines apart as on the
  // page even if another font is used.
  const distances = `<a:lnSpc><a:spcPts val="${hundredths(pitch * scale)}"/></a:lnSpc><a:spcBef><a:spcPts val="${hundredths(before * scale)}"/></a:spcBef>`;
  const stops = [...start, ...tabs].map(
    ({ at, isAtRight }) => `<a:tab pos="${emu(at * scale)}" algn="${isAtRight ? 'r' : 'l'}"/>`,
  );
  // With the extra stop as its own, the first word gets a tab from runsXml and so moves from the
  // side of the box to where the text begins.
  const placed = words.map((word, index) => (index === 0 && start[0] ? { ...word, tab: start[0] } : word));
  const places = stops.length > 0 ? `<a:tabLst>${stops.join('')}</a:tabLst>` : '';
  // The schema fixes this order within pPr: distances, then the sign, then the stops.
  return `<a:p><a:pPr ${indents}${look}>${distances}${signXml(sign)}${places}</a:pPr>${runsXml(placed, scale)}</a:p>`;
}

function signXml(sign: Word | undefined): string {
  // Says outright that there is no sign, so that none is taken over from an inherited style.
  if (!sign) return '<a:buNone/>';
  const look = `<a:buClr>${colorXml(sign.font)}</a:buClr><a:buFont typeface="${sign.font.family}"/>`;
  return `${look}<a:buChar char="${textXml(sign.text)}"/>`;
}

const textXml = (text: string): string => escaped(withoutControls(text));

/**
 * Hidden words get an opacity of 1 percent, written in thousandths of a percent: they can hardly
 * be seen but remain text that can be searched. A font without a color is black.
 */
const colorXml = ({ color = '000000', isHidden }: Font): string =>
  `<a:srgbClr val="${color}">${isHidden ? '<a:alpha val="1000"/>' : ''}</a:srgbClr>`;

const runsXml = (words: readonly PlacedWord[], scale: number): string =>
  styledRuns(words)
    .map(({ text, word: { font, size, script, line, tab, spacing = 0, isBroken } }) => {
      const { family, bold, italic, hasSmallCapitals } = font;
      const style = `${bold ? ' b="1"' : ''}${italic ? ' i="1"' : ''}${hasSmallCapitals ? ' cap="small"' : ''}${script ? ` baseline="${RAISED[script]}"` : ''}${line ? LINES[line] : ''}`;
      return (
        `${isBroken ? '<a:br/>' : ''}<a:r><a:rPr sz="${hundredths(size * scale)}"${style} spc="${hundredths(spacing * scale)}"><a:solidFill>${colorXml(font)}</a:solidFill>` +
        `<a:latin typeface="${family}"/><a:cs typeface="${family}"/></a:rPr><a:t>${tab ? '\t' : ''}${textXml(text)}</a:t></a:r>`
      );
    })
    .join('');

const LINES = { under: ' u="sng"', through: ' strike="sngStrike"' } as const;
/** In thousandths of a percent of the letter size. */
const RAISED = { super: 30_000, sub: -25_000 } as const;
