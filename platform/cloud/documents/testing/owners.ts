import { holds } from '../area';
import type { Area } from '../area';
import { figuresIn, wordsIn } from '../reading/texts/blocks';
import type { PageTree } from '../reading/tree/document-tree';
import type { Word } from '../reading/lines';
import type { Shape } from '../reading/pages/shapes';

/**
 * The words and pictures of a page that none of its blocks holds, or more than one: there are none, whatever the page is.
 * All else that is drawn lies on the ground, unless a block writes it down.
 */
export function withoutOwner({ content, running, parts, ground, isContinued }: PageTree): Area[] {
  const blocks = parts.flat().flatMap((column) => column.blocks);
  const owners = new Map<string, number>();
  const keyOf = ({ x0, y0 }: Word): string => `${x0} ${y0}`;
  for (const own of [
    ...blocks.map((block) => wordsIn([block])),
    ...[...running.head, ...running.foot].map(({ words }) => words),
  ]) {
    // A paragraph may write a word in pieces.
    for (const key of new Set(own.map(keyOf))) owners.set(key, (owners.get(key) ?? 0) + 1);
  }
  const figures = figuresIn(blocks);
  const isShown = (picture: Shape): boolean =>
    figures.some((figure) => holds(figure, picture)) ||
    picture.objects.every((object) => ground?.objects?.includes(object));
  // The first rows of such a page stand in the table of an earlier one.
  const words = isContinued ? [] : content.words;
  return [
    ...words.filter((word) => owners.get(keyOf(word)) !== 1),
    ...content.pictures.filter((picture) => !isShown(picture)),
  ];
}
