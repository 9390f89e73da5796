import { packedPages } from '../placed/packed-pages';
import type { PackedPage } from '../placed/packed-pages';
import { holds } from '../reading/area';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import type { UsePage } from '../reading/read-document';

/** A page whose texts stand in boxes, on pictures of all else that it shows. */
export interface PlacedPage extends PackedPage {
  /** What only its pictures say. */
  drawn: string;
}

/** These pages, by their index. */
export async function placedPages(
  contents: readonly PageContent[],
  indices: readonly number[],
  usePage: UsePage,
  faults: ReadonlyMap<number, readonly Area[]>,
): Promise<Map<number, PlacedPage>> {
  const wanted = indices.flatMap((index) => {
    const content = contents[index];
    return content ? [{ content, index, faults: faults.get(index) ?? [] }] : [];
  });
  const pages = await packedPages(wanted, usePage, { hasTables: true });
  return new Map(
    wanted.map(({ content, index }, at) => {
      const page = pages[at] as PackedPage;
      const drawn = [...content.words, ...content.turned].filter((word) => !page.words.some((own) => holds(own, word)));
      return [index, { ...page, drawn: joinWords(drawn) }];
    }),
  );
}
