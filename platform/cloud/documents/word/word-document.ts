import { Column, Document, ImageRun, LineRuleType, Packer, Paragraph, SectionType } from 'docx';
import type { ISectionOptions, ISectionPropertiesOptions, Table } from 'docx';
import { heightOf, widthOf } from '../reading/area';
import { documentBody } from '../reading/document-body';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import type { FigurePicture } from './figure-pictures';
import { flowOf } from './flow';
import type { Section } from './flow';
import { headAndFoot } from './head-and-foot';
import type { Block } from './page-parts';
import { wordTable } from './word-table';
import { TWIPS, twips, wordParagraph } from './word-text';

export interface WordPage {
  content: PageContent;
  figures: FigurePicture[];
}

/** In points. */
const MIN_MARGIN = 24;
const MAX_GAP = 150;
const PIXELS = 96 / 72;

/** Running text, tables and pictures; a page that ends early is followed by a new one here as well. */
export function wordDocument(pages: readonly WordPage[]): Promise<Buffer> {
  const { running, body } = documentBody(pages.map(({ content }) => content));
  const headings = headingSizes(pages.flatMap(({ content }) => content.words));
  const sections = flowOf(body.map((page, index) => ({ ...page, figures: pages[index]?.figures ?? [] })));
  const top = Math.min(...sections.map(({ frame }) => frame.y0));
  const [first, ...rest] = sections.map((section): ISectionOptions => ({
    properties: propertiesOf(section, top),
    children: section.blocks.flatMap((block, index) =>
      wordBlock(
        index === 0 && section.startsPage ? { ...block, gap: block.gap + section.frame.y0 - top } : block,
        headings,
      ),
    ),
  }));
  return Packer.toBuffer(new Document({ sections: first ? [{ ...first, ...headAndFoot(running) }, ...rest] : [] }));
}

function propertiesOf({ width, height, frame, columns, startsPage }: Section, top: number): ISectionPropertiesOptions {
  const margin = (space: number): number => twips(Math.max(MIN_MARGIN, space));
  const sides = columns.toSorted((a, b) => a.x0 - b.x0);
  return {
    page: {
      size: { width: twips(width), height: twips(height) },
      margin: {
        left: margin(sides[0]?.x0 ?? frame.x0),
        right: margin(width - (sides.at(-1)?.x1 ?? frame.x1) - 2),
        top: margin(top),
        // Other fonts may need a little more room.
        bottom: MIN_MARGIN * TWIPS,
      },
    },
    type: startsPage ? SectionType.NEXT_PAGE : SectionType.CONTINUOUS,
    ...(sides.length > 1 && {
      column: {
        count: sides.length,
        equalWidth: false,
        children: sides.map((column, index) => {
          const next = sides[index + 1];
          return new Column({ width: twips(widthOf(column)), space: next ? twips(next.x0 - column.x1) : 0 });
        }),
      },
    }),
  };
}

function wordBlock(block: Block, headings: readonly number[]): (Paragraph | Table)[] {
  const { left, right } = block;
  const gap = Math.min(MAX_GAP, block.gap);
  if ('paragraph' in block) return [wordParagraph(block.paragraph, { left, right, gap, headings })];
  if ('figure' in block) return [picture(block.figure, left, gap)];
  // Tables need a paragraph between them, or they become one.
  const spacing = { before: 0, after: 0, line: Math.max(TWIPS, twips(gap)), lineRule: LineRuleType.EXACT };
  return [new Paragraph({ spacing }), wordTable(block.table, left)];
}

function picture({ type, data, ...area }: FigurePicture, left: number, gap: number): Paragraph {
  const transformation = { width: widthOf(area) * PIXELS, height: heightOf(area) * PIXELS };
  return new Paragraph({
    children: [new ImageRun({ type, data, transformation })],
    indent: { left: twips(Math.max(0, area.x0 - left)) },
    spacing: { before: twips(gap) },
  });
}

/** The sizes that stand out from the usual one, the largest first. */
function headingSizes(words: readonly Word[]): number[] {
  const letters = new Map<number, number>();
  for (const { size, text } of words) {
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length);
  }
  const usual = [...letters].reduce((most, entry) => (entry[1] > most[1] ? entry : most), [Infinity, 0])[0];
  return [...letters.keys()].filter((size) => size > usual * 1.15).sort((a, b) => b - a);
}
