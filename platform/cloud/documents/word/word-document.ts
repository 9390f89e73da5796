import { Document, ImageRun, LineRuleType, Packer, Paragraph, SectionType } from 'docx';
import type { ISectionPropertiesOptions, Table } from 'docx';
import { around, holds, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import { documentBody } from '../reading/document-body';
import type { BodyPage } from '../reading/document-body';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { paragraphsOf } from '../reading/paragraphs';
import { columnsOf, inPlace } from './columns';
import type { FigurePicture } from './figure-pictures';
import { headAndFoot } from './head-and-foot';
import { wordTable } from './word-table';
import { TWIPS, gapAbove, wordParagraph } from './word-text';
import type { Place } from './word-text';

export interface WordPage {
  content: PageContent;
  figures: FigurePicture[];
}

/** Something on a page, with its place in the order of reading. */
export interface Item extends Area {
  order: number;
  isTable?: boolean;
  make(place: Place): Paragraph | Table;
}

const MIN_MARGIN = 24;
const PIXELS = 96 / 72;
/** How far down a page is filled whose text goes on. */
const FULL = 0.8;

/** Running text, tables and pictures; a page that ends early is followed by a new one here as well. */
export function wordDocument(pages: readonly WordPage[]): Promise<Buffer> {
  const { running, body } = documentBody(pages.map(({ content }) => content));
  const headings = headingSizes(pages.flatMap(({ content }) => content.words));
  const sections: Section[] = [];
  body.forEach((bodyPage, index) => {
    const page = pages[index];
    if (!page) return;
    const items = itemsOf(bodyPage, page.figures);
    if (items.length === 0 && sections.length > 0) return;
    const [first, ...others] = sectionsOf(page.content, items, headings);
    const last = sections.at(-1);
    if (first && last && goesOn(last, first)) {
      last.children.push(...first.children);
      last.isFull = first.isFull;
    } else if (first) sections.push(first);
    sections.push(...others);
  });
  const [first, ...rest] = sections;
  return Packer.toBuffer(new Document({ sections: first ? [{ ...first, ...headAndFoot(running) }, ...rest] : [] }));
}

interface Section {
  properties: ISectionPropertiesOptions;
  children: (Paragraph | Table)[];
  /** Whether the section fills its page, so that its text may go on in the next one. */
  isFull: boolean;
}

const goesOn = (section: Section, next: Section): boolean =>
  section.isFull &&
  section.properties.column?.count === next.properties.column?.count &&
  section.properties.page?.size?.width === next.properties.page?.size?.width;

function itemsOf({ content, tables }: BodyPage, figures: readonly FigurePicture[]): Item[] {
  const taken = [...tables, ...figures];
  const words = content.words.filter((word) => !taken.some((area) => holds(area, word)));
  const items: Item[] = paragraphsOf(words, content).map((paragraph) => ({
    // Without what goes on in the next column.
    ...around(paragraph.lines.filter((line) => line.y0 >= (paragraph.lines[0]?.y0 ?? 0))),
    order: paragraph.lines[0]?.words[0]?.order ?? 0,
    make: (place) => wordParagraph(paragraph, place),
  }));
  for (const table of tables) {
    const order = Math.min(...table.rows.flat(2).map((word) => word.order));
    items.push({ ...around([table]), order, isTable: true, make: ({ left }) => wordTable(table, left) });
  }
  // A picture has no place in the order of the text: it stands before what is below it.
  for (const figure of figures) {
    const below = items
      .filter((item) => item.y0 >= figure.y0 && item.x0 < figure.x1 && item.x1 > figure.x0)
      .reduce<Item | undefined>((nearest, item) => (nearest && nearest.y0 <= item.y0 ? nearest : item), undefined);
    items.push({
      ...around([figure]),
      order: (below?.order ?? Infinity) - 0.5,
      make: (place) => picture(figure, place),
    });
  }
  return inPlace(items.sort((a, b) => a.order - b.order));
}

function picture({ type, data, ...area }: FigurePicture, place: Place): Paragraph {
  const transformation = { width: widthOf(area) * PIXELS, height: (area.y1 - area.y0) * PIXELS };
  return new Paragraph({
    children: [new ImageRun({ type, data, transformation })],
    indent: { left: Math.round(Math.max(0, area.x0 - place.left) * TWIPS) },
    spacing: { before: gapAbove(area, place) },
  });
}

function sectionsOf({ upright }: PageContent, items: readonly Item[], headings: readonly number[]): Section[] {
  const frame = items.length > 0 ? around(items) : { x0: 72, y0: 72, x1: upright.width - 72, y1: 72 };
  const margin = (space: number): number => Math.round(Math.max(MIN_MARGIN, space) * TWIPS);
  const page = {
    size: { width: Math.round(upright.width * TWIPS), height: Math.round(upright.height * TWIPS) },
    margin: {
      left: margin(frame.x0),
      right: margin(upright.width - frame.x1 - 2),
      top: margin(Math.min(frame.y0, upright.height / 2)),
      // Other fonts may need a little more room.
      bottom: MIN_MARGIN * TWIPS,
    },
  };
  const groups = columnsOf(items);
  if (groups.length === 0) groups.push({ columns: [[]] });
  return groups.map(({ columns }, index) => ({
    isFull: frame.y1 > upright.height * FULL,
    properties: {
      page,
      type: index === 0 ? SectionType.NEXT_PAGE : SectionType.CONTINUOUS,
      ...(columns.length > 1 && { column: { count: columns.length, space: gapOf(columns) * TWIPS } }),
    },
    children: columns.flatMap((column) => {
      const { x0: left } = column.length > 0 ? around(column) : frame;
      return column.flatMap((item, index) => {
        const place = { left, above: column[index - 1]?.y1, headings };
        return item.isTable ? [spacer(gapAbove(item, place)), item.make(place)] : [item.make(place)];
      });
    }),
  }));
}

/** Tables need a paragraph between them, or they become one. */
const spacer = (height: number): Paragraph =>
  new Paragraph({ spacing: { before: 0, after: 0, line: Math.max(TWIPS, height), lineRule: LineRuleType.EXACT } });

const gapOf = ([first = [], second = []]: readonly Item[][]): number =>
  Math.round(Math.max(6, around(second).x0 - around(first).x1));

/** The sizes that stand out from the usual one, the largest first. */
function headingSizes(words: readonly Word[]): number[] {
  const letters = new Map<number, number>();
  for (const { size, text } of words) {
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length);
  }
  const usual = [...letters].reduce((most, entry) => (entry[1] > most[1] ? entry : most), [Infinity, 0])[0];
  return [...letters.keys()].filter((size) => size > usual * 1.15).sort((a, b) => b - a);
}
