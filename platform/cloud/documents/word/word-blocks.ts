import {
  HorizontalPositionRelativeFrom,
  ImageRun,
  LineRuleType,
  Paragraph,
  TextWrappingType,
  VerticalPositionRelativeFrom,
} from 'docx';
import type { Table } from 'docx';
import { withoutControls } from '../markup-text';
import type { FigurePicture } from '../pictures/figure-pictures';
import { heightOf, widthOf } from '../reading/area';
import { textOf } from '../reading/blocks';
import type { Figure, Line } from '../reading/blocks';
import { liesBehind } from './placed-blocks';
import type { PlacedBlock } from './placed-blocks';
import { turnedText } from './turned-text';
import { wordTable } from './word-table';
import { EMUS, PIXELS, TWIPS, borderOf, spacer, twips, wordParagraph } from './word-text';

/** What is the same for all of a document. */
export interface WordContext {
  /** The sizes of headings, the largest first. */
  headings: readonly number[];
  pictures: ReadonlyMap<Figure, FigurePicture>;
}

export function wordBlock({ block, left, right, gap }: PlacedBlock, context: WordContext): (Paragraph | Table)[] {
  switch (block.kind) {
    case 'paragraph':
      return [wordParagraph(block, { left, right, gap, headings: context.headings })];
    case 'table':
      // Tables need a paragraph between them, or they become one.
      return [spacer(gap), wordTable(block, left, (inner) => wordBlock(inner, context))];
    case 'figure':
      return [picture(block, context.pictures.get(block), liesBehind(block, { x0: left, x1: right }), left, gap)];
    case 'line':
      return [drawnLine(block, left, right, gap)];
    case 'turned':
      return [turnedText(block.word, { left, right }, gap)];
  }
}

/** A paragraph that one can't see, but for the line below it; several such ones are a group with lines between them. */
export const drawnLine = ({ x0, x1, stroke }: Line, left: number, right: number, gap: number): Paragraph =>
  new Paragraph({
    indent: { left: twips(Math.max(0, x0 - left)), right: twips(Math.max(0, right - x1)) },
    border: { bottom: { ...borderOf(stroke), space: 0 }, between: { ...borderOf(stroke), space: 0 } },
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(gap)), lineRule: LineRuleType.EXACT },
  });

/** Its words can be found and read aloud, though nobody can change them. */
function picture(
  figure: Figure,
  shown: FigurePicture | undefined,
  isBehind: boolean,
  left: number,
  gap: number,
): Paragraph {
  if (!shown) return spacer(gap);
  const { type, data, ...area } = shown;
  const transformation = { width: widthOf(area) * PIXELS, height: heightOf(area) * PIXELS };
  const altText = { name: 'Figure', description: withoutControls(textOf([figure])) };
  if (!isBehind) {
    return new Paragraph({
      children: [new ImageRun({ type, data, transformation, altText })],
      indent: { left: twips(Math.max(-left, area.x0 - left)) },
      spacing: { before: twips(Math.max(0, gap)) },
    });
  }
  const floating = {
    horizontalPosition: { relative: HorizontalPositionRelativeFrom.PAGE, offset: Math.round(area.x0 * EMUS) },
    verticalPosition: { relative: VerticalPositionRelativeFrom.PAGE, offset: Math.round(area.y0 * EMUS) },
    wrap: { type: TextWrappingType.NONE },
    behindDocument: true,
  };
  return new Paragraph({
    children: [new ImageRun({ type, data, transformation, altText, floating })],
    spacing: { before: 0, after: 0, line: TWIPS, lineRule: LineRuleType.EXACT },
  });
}
