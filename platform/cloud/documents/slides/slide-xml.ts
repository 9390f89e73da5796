import { escaped, withoutControls } from '../markup-text';
import type { Font, Word } from '../reading/lines';
import { runsOf } from '../reading/paragraphs';
import { fitText } from './fitted-text';
import type { FittedText } from './fitted-text';
import { TOLERANCE } from './line-ends';
import { listNumber } from './list-numbers';
import type { Paragraph, TextBox } from './text-boxes';

/** PowerPoint measures places in these, letter sizes and distances of lines in hundredths of a point. */
const EMU = 12_700;
export const emu = (points: number): number => Math.round(points * EMU);
const hundredths = (points: number): number => Math.round(points * 100);

/** In letter sizes: from where letters stand to the lower end of their line, and from one line to the next. */
const DESCENT = 0.212;
const USUAL_PITCH = 1.2;

/** A text box whose lines stand where they stood on the page. */
export function textBoxXml(box: TextBox, id: number): string {
  const { paragraphs, align } = box;
  const [first, last] = [paragraphs[0]?.lines[0], paragraphs.at(-1)?.lines.at(-1)];
  if (!first || !last) return '';
  // Lines of an exact height stand at the same place in each program.
  const top = first.base + DESCENT * first.size - pitchOf(paragraphs[0], box);
  const slack = (box.x1 - box.x0) * TOLERANCE;
  const left = box.x0 - { left: 0, justified: 0, center: slack, right: 2 * slack }[align];
  const [width, height] = [box.x1 - box.x0 + 2 * slack, last.base + DESCENT * last.size - top];
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Text ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm>` +
    `<a:off x="${emu(left)}" y="${emu(top)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/></a:xfrm>` +
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody>' +
    `<a:bodyPr wrap="${paragraphs.every(({ lines }) => lines.length === 1) ? 'none' : 'square'}" lIns="0" tIns="0" rIns="0" bIns="0" anchor="t"><a:noAutofit/></a:bodyPr>` +
    `<a:lstStyle/>${paragraphsXml(box)}</p:txBody></p:sp>`
  );
}

/** Between two lines of the paragraph, or else of another in its box. */
function pitchOf(paragraph: Paragraph | undefined, { paragraphs }: TextBox): number {
  const size = paragraph?.lines[0]?.size ?? 0;
  const alike = [paragraph, ...paragraphs].find(
    (other) => other && other.lines.length > 1 && other.lines[0]?.size === size,
  );
  const [first, last] = [alike?.lines[0], alike?.lines.at(-1)];
  return alike && first && last ? (last.base - first.base) / (alike.lines.length - 1) : size * USUAL_PITCH;
}

const ALIGN = { left: 'l', center: 'ctr', right: 'r', justified: 'just' } as const;

function paragraphsXml(box: TextBox): string {
  const { paragraphs, align, isRightToLeft } = box;
  const isFromLeft = align === 'left' || align === 'justified';
  /** Where the last line of the paragraph before stands. */
  let above: number | undefined;
  return paragraphs
    .map((paragraph) => {
      const {
        lines: [first],
        left,
      } = paragraph;
      if (!first) return '';
      const indent = isFromLeft ? Math.max(0, left - box.x0) : 0;
      const text = fitText(paragraph, box.x1 - box.x0 - indent);
      const down = above === undefined ? Infinity : first.base - above;
      const pitch = Math.min(pitchOf(paragraph, box), down);
      const before = above === undefined ? 0 : down - pitch;
      above = first.base + (text.lineCount - 1) * pitch;
      const place = isFromLeft ? ` marL="${emu(indent)}" indent="${emu((first.sign ?? first).x0 - left)}"` : '';
      const distances = `<a:lnSpc><a:spcPts val="${hundredths(pitch)}"/></a:lnSpc><a:spcBef><a:spcPts val="${hundredths(before)}"/></a:spcBef>`;
      return (
        `<a:p><a:pPr${place} algn="${ALIGN[align]}"${isRightToLeft ? ' rtl="1"' : ''}>${distances}${signXml(first.sign)}</a:pPr>` +
        `${runsXml(text)}</a:p>`
      );
    })
    .join('');
}

function signXml(sign: Word | undefined): string {
  if (!sign) return '<a:buNone/>';
  const look = `<a:buClr>${colorXml(sign.font)}</a:buClr><a:buFont typeface="${sign.font.family}"/>`;
  const number = listNumber(sign.text);
  if (number) return `${look}<a:buAutoNum type="${number.type}" startAt="${number.value}"/>`;
  return `${look}<a:buChar char="${textXml(sign.text)}"/>`;
}

const textXml = (text: string): string => escaped(withoutControls(text));

const colorXml = (font: Font): string => `<a:srgbClr val="${font.color ?? '000000'}"/>`;

const runsXml = ({ words, spacing }: FittedText): string =>
  runsOf(words)
    .map(({ text, word: { font, size, script } }) => {
      const { family, bold, italic } = font;
      const style = `${bold ? ' b="1"' : ''}${italic ? ' i="1"' : ''}${script ? ` baseline="${RAISED[script]}"` : ''}`;
      return (
        `<a:r><a:rPr sz="${hundredths(size)}"${style} spc="${hundredths(spacing)}"><a:solidFill>${colorXml(font)}</a:solidFill>` +
        `<a:latin typeface="${family}"/><a:cs typeface="${family}"/></a:rPr><a:t>${textXml(text)}</a:t></a:r>`
      );
    })
    .join('');

/** In thousandths of a percent of the letter size. */
const RAISED = { super: 30_000, sub: -25_000 } as const;
