import { escaped, withoutControls } from '../markup-text';
import { layOut } from '../placed/box-layout';
import type { LaidParagraph } from '../placed/box-layout';
import type { FittedText } from '../placed/fitted-text';
import { listNumber } from '../placed/list-numbers';
import type { TextBox } from '../placed/text-boxes';
import type { Font, Word } from '../reading/lines';
import { runsOf } from '../reading/paragraphs';
import { movedArea } from './slide-size';
import type { PagePlace } from './slide-size';

/** PowerPoint measures places in these, letter sizes and distances of lines in hundredths of a point. */
const EMU = 12_700;
export const emu = (points: number): number => Math.round(points * EMU);
const hundredths = (points: number): number => Math.round(points * 100);

const ALIGN = { left: 'l', center: 'ctr', right: 'r', justified: 'just' } as const;

/** A text box whose lines stand where they stood on the page. */
export function textBoxXml(box: TextBox, place: PagePlace, id: number): string {
  const { paragraphs, align, isRightToLeft, isWrapped, ...area } = layOut(box);
  const { x0, y0, x1, y1 } = movedArea(area, place);
  const look = ` algn="${ALIGN[align]}"${isRightToLeft ? ' rtl="1"' : ''}`;
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Text ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm>` +
    `<a:off x="${emu(x0)}" y="${emu(y0)}"/><a:ext cx="${emu(x1 - x0)}" cy="${emu(y1 - y0)}"/></a:xfrm>` +
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody>' +
    `<a:bodyPr wrap="${isWrapped ? 'square' : 'none'}" lIns="0" tIns="0" rIns="0" bIns="0" anchor="t"><a:noAutofit/></a:bodyPr>` +
    `<a:lstStyle/>${paragraphs.map((paragraph) => paragraphXml(paragraph, look, place)).join('')}</p:txBody></p:sp>`
  );
}

const paragraphXml = (paragraph: LaidParagraph, look: string, { scale }: PagePlace): string => {
  const { indent, firstIndent, pitch, before, sign } = paragraph;
  const place = `marL="${emu(indent * scale)}" indent="${emu(firstIndent * scale)}"`;
  const distances = `<a:lnSpc><a:spcPts val="${hundredths(pitch * scale)}"/></a:lnSpc><a:spcBef><a:spcPts val="${hundredths(before * scale)}"/></a:spcBef>`;
  return `<a:p><a:pPr ${place}${look}>${distances}${signXml(sign)}</a:pPr>${runsXml(paragraph, scale)}</a:p>`;
};

function signXml(sign: Word | undefined): string {
  if (!sign) return '<a:buNone/>';
  const look = `<a:buClr>${colorXml(sign.font)}</a:buClr><a:buFont typeface="${sign.font.family}"/>`;
  const number = listNumber(sign.text);
  if (number) return `${look}<a:buAutoNum type="${number.type}" startAt="${number.value}"/>`;
  return `${look}<a:buChar char="${textXml(sign.text)}"/>`;
}

const textXml = (text: string): string => escaped(withoutControls(text));

const colorXml = (font: Font): string => `<a:srgbClr val="${font.color ?? '000000'}"/>`;

const runsXml = ({ words, spacing }: FittedText, scale: number): string =>
  runsOf(words)
    .map(({ text, word: { font, size, script, line } }) => {
      const { family, bold, italic, hasSmallCapitals } = font;
      const style = `${bold ? ' b="1"' : ''}${italic ? ' i="1"' : ''}${hasSmallCapitals ? ' cap="small"' : ''}${script ? ` baseline="${RAISED[script]}"` : ''}${line ? LINES[line] : ''}`;
      return (
        `<a:r><a:rPr sz="${hundredths(size * scale)}"${style} spc="${hundredths(spacing * scale)}"><a:solidFill>${colorXml(font)}</a:solidFill>` +
        `<a:latin typeface="${family}"/><a:cs typeface="${family}"/></a:rPr><a:t>${textXml(text)}</a:t></a:r>`
      );
    })
    .join('');

const LINES = { under: ' u="sng"', through: ' strike="sngStrike"' } as const;
/** In thousandths of a percent of the letter size. */
const RAISED = { super: 30_000, sub: -25_000 } as const;
