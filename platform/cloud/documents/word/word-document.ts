import { ColumnBreak, Document, Packer } from 'docx';
import type { ISectionOptions } from 'docx';
import type { FigurePicture } from '../pictures/figure-pictures';
import type { Figure } from '../reading/blocks';
import type { DocumentTree } from '../reading/document-tree';
import type { Word } from '../reading/lines';
import { mostFrequent } from '../usual-values';
import { flowOf } from './flow';
import { runningText } from './head-and-foot';
import { sectionProperties } from './section-properties';
import { wordBlock } from './word-blocks';
import { spacer } from './word-text';

/** In points: what printers leave free, and the room that other fonts may need. */
const [LEAST_FOOT, SLACK] = [12, 10];

/** Running text, tables and pictures; a page that ends early is followed by a new one here as well. */
export function wordDocument(tree: DocumentTree, pictures: ReadonlyMap<Figure, FigurePicture>): Promise<Buffer> {
  const { pages, frames } = tree;
  const headings = headingSizes(pages.flatMap(({ content }) => content.words));
  const heads = runningText(
    pages.map(({ running }) => running),
    pages.map(({ content }) => content.upright.height),
  );
  const sections = flowOf(tree, heads.texts);
  const options = sections.map((section, index): ISectionOptions => {
    const last = sections[index - 1];
    const following = sections.find(({ page }) => page > section.page);
    const isFlowing = section.lastPage > section.page || following?.startsPage === false;
    const ends = sections.flatMap(({ page, blocks }) => (page === section.page ? blocks.map(({ end }) => end) : []));
    // Where the next page begins anew, other fonts may take all the room that there is.
    const bottom = isFlowing ? frames.bottom + SLACK : Math.max(section.height - LEAST_FOOT, ...ends);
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
        ...section.blocks.flatMap((placed) => [
          ...(placed.startsColumn ? [spacer(0, [new ColumnBreak()])] : []),
          ...wordBlock(placed, { headings, pictures }),
        ]),
        // Sections end with a paragraph, which would take the room of a line after a table.
        ...(section.blocks.at(-1)?.block.kind === 'table' ? [spacer(0)] : []),
      ],
    };
  });
  return Packer.toBuffer(new Document({ evenAndOddHeaderAndFooters: heads.isTwoSided, sections: options }));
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
