import { packedPages } from '../placed/packed-pages';
import type { PackedPage } from '../placed/packed-pages';
import { holds } from '../reading/area';
import type { DocumentTree } from '../reading/document-tree';
import { joinWords } from '../reading/lines';
import type { UsePage } from '../reading/read-document';
import type { Section } from './flow';

/** A page whose texts stand in boxes, on pictures of all else that it shows. */
export interface PlacedPage extends PackedPage {
  /** What only its pictures say. */
  drawn: string;
}

/** The pages that are in no section, by their index. */
export async function placedPages(
  { pages: all }: DocumentTree,
  sections: readonly Section[],
  usePage: UsePage,
): Promise<Map<number, PlacedPage>> {
  const isPlaced = (_: unknown, index: number): boolean =>
    !sections.some(({ page, lastPage }) => page <= index && index <= lastPage);
  const wanted = all.map(({ content }, index) => ({ content, index })).filter(isPlaced);
  const pages = await packedPages(wanted, usePage, { hasTables: true });
  return new Map(
    wanted.map(({ content, index }, at) => {
      const page = pages[at] as PackedPage;
      const drawn = [...content.words, ...content.turned].filter((word) => !page.words.some((own) => holds(own, word)));
      return [index, { ...page, drawn: joinWords(drawn) }];
    }),
  );
}
