import {
  BorderStyle,
  Document,
  HorizontalPositionRelativeFrom,
  ImageRun,
  LineRuleType,
  Packer,
  Paragraph,
  TextWrappingType,
  VerticalPositionRelativeFrom,
} from 'docx';
import type { ISectionOptions, Table } from 'docx';
import { withoutControls } from '../markup-text';
import type { FigurePicture } from '../pictures/figure-pictures';
import { heightOf, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import { documentBody } from '../reading/document-body';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { mostFrequent } from '../usual-values';
import { withTickBoxes } from './drawn-signs';
import { flowOf } from './flow';
import { runningText } from './head-and-foot';
import { pageFrames } from './page-frames';
import { isLevel } from './page-parts';
import type { Block } from './page-parts';
import { sectionProperties } from './section-properties';
import { turnedText } from './turned-text';
import { wordTable } from './word-table';
import { EMUS, PIXELS, TWIPS, twips, wordParagraph } from './word-text';

export interface WordPage {
  content: PageContent;
  figures: FigurePicture[];
}

/** In points. */
const MAX_GAP = 150;
/** How much of the white above the last line of a page may go to fonts and feet that take more room. */
const MAX_SPARE = 30;

/** Running text, tables and pictures; a page that ends early is followed by a new one here as well. */
export function wordDocument(pages: readonly WordPage[]): Promise<Buffer> {
  const { running, body } = documentBody(pages.map(({ content }) => withTickBoxes(content)));
  const headings = headingSizes(pages.flatMap(({ content }) => content.words));
  const heads = runningText(
    running,
    pages.map(({ content }) => content.upright.height),
  );
  const filled = body.map((page, index) => ({
    ...page,
    figures: pages[index]?.figures ?? [],
    head: heads.texts[index] ?? '',
  }));
  const frames = pageFrames(filled);
  const sections = flowOf(filled, frames);
  const options = sections.map((section, index): ISectionOptions => {
    const last = sections[index - 1];
    // Where the next page begins anew, other fonts may take all the room that there is.
    const isAlone = section.lastPage === section.page && sections[index + 1]?.startsPage !== false;
    const bottom = isAlone ? section.height : frames.bottom;
    const top = Math.min(frames.top, section.startsPage ? section.frame.y0 : Infinity);
    const hasHead = !last || section.head !== last.head;
    const next = sections.find((other, place) => place > index && other.head !== section.head);
    return {
      ...(hasHead && heads.between(section.page, next?.page ?? pages.length, section.frame)),
      properties: sectionProperties(
        section,
        { ...heads.margins, top, bottom },
        index === 0 ? heads.firstNumber : undefined,
      ),
      children: [
        ...section.blocks.flatMap((block, place) => {
          const lead = place === 0 && section.startsPage ? section.frame.y0 - top : 0;
          const isFoot = isAlone && place > 0 && place === section.blocks.findLastIndex(isLevel);
          const spare = isFoot ? Math.min(MAX_SPARE, Math.max(0, block.gap / 2)) : 0;
          return wordBlock({ ...block, gap: block.gap + lead - spare }, headings);
        }),
        // Sections end with a paragraph, which would take the room of a line after a table.
        ...('table' in (section.blocks.at(-1) ?? {}) ? [spacer(0)] : []),
      ],
    };
  });
  return Packer.toBuffer(new Document({ evenAndOddHeaderAndFooters: heads.isTwoSided, sections: options }));
}

function wordBlock(block: Block, headings: readonly number[]): (Paragraph | Table)[] {
  const { left, right } = block;
  const gap = Math.min(MAX_GAP, block.gap);
  if ('paragraph' in block) return [wordParagraph(block.paragraph, { left, right, gap, headings })];
  if ('figure' in block) return [picture(block, left, gap)];
  if ('turned' in block) return [turnedText(block.turned, block, gap)];
  if ('line' in block) return [drawnLine(block.line, left, right, gap)];
  // Tables need a paragraph between them, or they become one.
  return [spacer(gap), wordTable(block.table, left, block.lines)];
}

const spacer = (height: number): Paragraph =>
  new Paragraph({
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(height)), lineRule: LineRuleType.EXACT },
  });

/** A paragraph that one can't see, but for the line below it. */
const drawnLine = ({ x0, x1 }: Area, left: number, right: number, gap: number): Paragraph =>
  new Paragraph({
    indent: { left: twips(Math.max(0, x0 - left)), right: twips(Math.max(0, right - x1)) },
    border: { bottom: { style: BorderStyle.SINGLE, size: 4, space: 0, color: 'auto' } },
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(gap)), lineRule: LineRuleType.EXACT },
  });

/** Its words can be found and read aloud, though nobody can change them. */
function picture(
  { figure, words, beside }: Extract<Block, { figure: FigurePicture }>,
  left: number,
  gap: number,
): Paragraph {
  const { type, data, ...area } = figure;
  const transformation = { width: widthOf(area) * PIXELS, height: heightOf(area) * PIXELS };
  const altText = { name: 'Figure', description: withoutControls(words) };
  const from = Math.max(-left, area.x0 - left);
  if (!beside) {
    return new Paragraph({
      children: [new ImageRun({ type, data, transformation, altText })],
      indent: { left: twips(from) },
      spacing: { before: twips(Math.max(0, gap)) },
    });
  }
  const floating = {
    horizontalPosition: { relative: HorizontalPositionRelativeFrom.COLUMN, offset: Math.round(from * EMUS) },
    verticalPosition: {
      relative: VerticalPositionRelativeFrom.PARAGRAPH,
      offset: Math.round((beside.down + Math.max(0, gap)) * EMUS),
    },
    wrap: { type: beside.isClear ? TextWrappingType.NONE : TextWrappingType.SQUARE },
  };
  return new Paragraph({
    children: [new ImageRun({ type, data, transformation, altText, floating })],
    spacing: { before: 0, after: 0, line: Math.max(TWIPS, twips(gap)), lineRule: LineRuleType.EXACT },
  });
}

/** The sizes that stand out from the usual one, the largest first. */
function headingSizes(words: readonly Word[]): number[] {
  const letters = new Map<number, number>();
  for (const { size, text } of words) {
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length);
  }
  const usual = mostFrequent(letters) ?? Infinity;
  return [...letters.keys()].filter((size) => size > usual * 1.15).sort((a, b) => b - a);
}
