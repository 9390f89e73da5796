import { Document, Packer } from 'docx';
import type { ISectionOptions } from 'docx';
import type { OfficeProperties } from '../conversion/office-properties';
import type { FigurePicture } from '../placed/figure-pictures';
import type { PackedPage } from '../placed/packed-page';
import type { Figure } from '../reading/texts/blocks';
import { MIN_MARGIN } from '../reading/tree/document-tree';
import type { DocumentTree } from '../reading/tree/document-tree';
import type { Word } from '../reading/lines';
import { sizeOf } from '../reading/texts/text-lines';
import type { Upright } from '../reading/upright';
import type { Section } from './flow';
import { placedText } from './placed-text';
import { headAndFoot, runningMargins } from './head-and-foot';
import { wordBlock } from './word-blocks';
import { LISTS, halvesOf, spacer, twips } from './word-text';

/** In points: what printers leave free, and the room that other fonts may need, which is less than a line of the next page. */
const LEAST_FOOT = 12;
const SLACK = 4;
/** In points: an empty cell has the room of such letters, however large the document's are. */
const LARGEST_USUAL = 12;

/** Word's later layouts press the blanks of a justified line together, which then takes in the next word. */
const WITH_WIDE_BLANKS = 14;

/** The sections flow, and all on the other pages has its own place. */
export function wordDocument(
  { pages, frames }: DocumentTree,
  sections: readonly Section[],
  pictures: ReadonlyMap<Figure, FigurePicture>,
  placed: ReadonlyMap<number, PackedPage>,
  properties: OfficeProperties,
): Promise<Buffer> {
  const words = pages.flatMap(({ content }) => content.words);
  const size = sizeOf(words.map((word) => ({ ...word, size: Math.round(word.size) })));
  const font = words.find((word) => Math.round(word.size) === size)?.font.family ?? 'Arial';
  const context = { headings: headingSizes(words, size), pictures };
  const written = pages.flatMap(({ content, ground }, index): ISectionOptions[] => {
    const section = sections.find(({ page, lastPage }) => page <= index && index <= lastPage);
    if (section && section.page < index) return [];
    const { width, height } = content.upright;
    const own = section ? undefined : placed.get(index);
    const { frame, running, blocks, lastPage } = section ?? unflowing(index, content.upright);
    // Where the next page begins anew, other fonts may take all the room that there is.
    const bottom =
      lastPage > index ? frames.bottom + SLACK : Math.max(height - LEAST_FOOT, ...blocks.map(({ end }) => end));
    const margin = {
      left: Math.max(MIN_MARGIN, frame.x0),
      right: Math.max(MIN_MARGIN, width - frame.x1),
      top: Math.min(frames.top, frame.y0),
      bottom: Math.max(0, height - bottom),
      ...runningMargins(running, height),
    };
    return [
      {
        ...headAndFoot(running, frame, section && ground && pictures.get(ground)),
        properties: {
          page: {
            size: { width: twips(width), height: twips(height) },
            margin: Object.fromEntries(Object.entries(margin).map(([side, space]) => [side, twips(space)])),
            pageNumbers: index === 0 ? { start: firstNumber(pages) } : {},
          },
        },
        children: [
          ...blocks.flatMap((block) => wordBlock(block, context)),
          // Sections end with a paragraph: after a table it would take the room of a line, and what has its place hangs on one.
          ...(blocks.at(-1)?.block.kind === 'paragraph'
            ? []
            : [own ? placedText(own, [...content.words, ...content.turned], context) : spacer(0)]),
        ],
      },
    ];
  });
  // What somebody types into an empty cell looks like the other text, and fits between lines drawn around that.
  const styles = {
    default: { document: { run: { size: halvesOf(Math.min(size || LARGEST_USUAL, LARGEST_USUAL) - 1), font } } },
  };
  // The library would name an author of its own.
  const about = { ...properties, lastModifiedBy: properties.creator };
  const settings = { compatibility: { version: WITH_WIDE_BLANKS }, numbering: { config: LISTS } };
  return Packer.toBuffer(new Document({ ...about, ...settings, sections: written, styles }));
}

/** A page on which all has its own place. */
const unflowing = (page: number, { width, height }: Upright): Section => ({
  ...{ page, lastPage: page, frame: { x0: 0, y0: 0, x1: width, y1: height }, blocks: [] },
  running: { head: [], foot: [], rules: [], number: undefined },
});

/** The number that the first page has or would have. */
function firstNumber(pages: DocumentTree['pages']): number {
  const index = pages.findIndex(({ running }) => running.number !== undefined);
  return Math.max(0, (pages[index]?.running.number ?? 1) - Math.max(0, index));
}

/** The sizes that stand out from the usual one, the largest first. */
const headingSizes = (words: readonly Word[], usual: number): number[] =>
  [...new Set(words.map(({ size }) => Math.round(size)))].filter((size) => size > usual * 1.15).sort((a, b) => b - a);
