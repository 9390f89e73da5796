import { LineRuleType, Paragraph } from 'docx';
import type { Table } from 'docx';
import type { FigurePicture } from '../placed/figure-pictures';
import { textOf } from '../reading/texts/blocks';
import type { Figure, Line } from '../reading/texts/blocks';
import { pictureRun } from './pictures';
import type { PlacedBlock } from '../placed/placed-blocks';
import { wordTable } from './word-table';
import { TWIPS, borderOf, spacer, twips, wordParagraph } from './word-text';

/** What is the same for all of a document. */
export interface WordContext {
  /** The sizes of headings, the largest first. */
  headings: readonly number[];
  pictures: ReadonlyMap<Figure, FigurePicture>;
}

export function wordBlock({ block, left, right, gap }: PlacedBlock, context: WordContext): (Paragraph | Table)[] {
  switch (block.kind) {
    case 'paragraph':
      return [wordParagraph(block, { left, right, gap }, context.headings)];
    case 'table':
      // Tables need a paragraph between them, or they become one.
      return [spacer(gap), wordTable(block, left, (inner) => wordBlock(inner, context))];
    case 'figure':
      return [picture(block, context.pictures.get(block), left, gap)];
    case 'line':
      return [drawnLine(block, left, right, gap)];
    case 'turned':
      // But for the cells of tables, pages with such texts are placed.
      return [];
  }
}

/** A paragraph that one can't see, but for the line below it; several such ones are a group with lines between them. */
export const drawnLine = ({ x0, x1, stroke }: Line, left: number, right: number, gap: number): Paragraph =>
  new Paragraph({
    indent: { left: twips(x0 - left), right: twips(right - x1) },
    border: { bottom: { ...borderOf(stroke), space: 0 }, between: { ...borderOf(stroke), space: 0 } },
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(gap)), lineRule: LineRuleType.EXACT },
  });

function picture(figure: Figure, shown: FigurePicture | undefined, left: number, gap: number): Paragraph {
  if (!shown) return spacer(gap);
  return new Paragraph({
    children: [pictureRun(shown, textOf([figure]))],
    indent: { left: twips(shown.x0 - left) },
    spacing: { before: twips(Math.max(0, gap)) },
  });
}
