import { packedPages } from '../placed/packed-pages';
import type { PackedPage } from '../placed/packed-pages';
import { textBoxesOf } from '../placed/text-boxes';
import type { TextBox } from '../placed/text-boxes';
import { holds } from '../reading/area';
import type { Block, Table } from '../reading/blocks';
import { documentTree } from '../reading/document-tree';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { UsePage } from '../reading/read-document';
import type { Section } from './flow';

/** A page whose texts stand in boxes, on pictures of all else that it shows. */
export interface PlacedPage extends PackedPage {
  boxes: TextBox[];
  /** What only its pictures say. */
  drawn: string;
}

/** The pages that are in no section, by their index. */
export async function placedPages(
  { pages: all }: DocumentTree,
  sections: readonly Section[],
  usePage: UsePage,
): Promise<Map<number, PlacedPage>> {
  const wanted = all.flatMap(({ content }, index) => {
    if (sections.some(({ page, lastPage }) => page <= index && index <= lastPage)) return [];
    // Its tables end with it, also where they go on.
    const own = documentTree([content]).pages.flatMap(({ parts }) => parts.flat());
    return [{ content, index, tables: tablesIn(own.flatMap(({ blocks }) => blocks)) }];
  });
  const pages = await packedPages(wanted, usePage);
  return new Map(
    wanted.map(({ content, index }, at) => {
      const page = pages[at] as PackedPage;
      const written = [...page.words, ...page.tables];
      const isWritten = (word: Word): boolean => written.some((other) => holds(other, word));
      const drawn = joinWords([...content.words, ...content.turned].filter((word) => !isWritten(word)));
      return [index, { ...page, drawn, boxes: textBoxesOf(page.words, content) }];
    }),
  );
}

/** Those that the tree is sure of: they have lines and plain texts. */
const tablesIn = (blocks: readonly Block[]): Table[] =>
  blocks.flatMap((block) => {
    if (block.kind !== 'table') return [];
    const cells = block.rows.flatMap((row) => row.cells);
    if (block.isLayout) return tablesIn(cells.flatMap((cell) => cell.blocks));
    const isPlain = cells.every((cell) => cell.blocks.every(({ kind }) => kind === 'paragraph'));
    return isPlain && isRuled(block) && block.rows.length > 1 && block.columns.length > 1 ? [block] : [];
  });

/** Lines between its columns show which cell each text stands in. */
const isRuled = ({ rows }: Table): boolean =>
  rows.some(({ cells }) => cells.some(({ strokes }) => strokes.left ?? strokes.right));
