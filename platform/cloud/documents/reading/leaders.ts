import { widthOf } from './area';
import type { Word } from './lines';
import type { PageContent } from './page-content';

const DOTS = /[.·…\s]*$/u;
const MIN_DOTS = 4;

/** Without the dots that lead the eye from a text to its number: between the two is a gap, as in any table. */
export function withoutLeaders(page: PageContent): PageContent {
  const single = new Map<number, number>();
  const heightOf = (word: Word): number => Math.round(word.y1);
  for (const word of page.words.filter(isDots)) single.set(heightOf(word), (single.get(heightOf(word)) ?? 0) + 1);
  const words = page.words.flatMap((word): Word[] => {
    const text = word.text.replace(DOTS, '');
    const count = word.text.length - text.length;
    if (!text && (single.get(heightOf(word)) ?? 0) + count > MIN_DOTS) return [];
    if (!text || count < MIN_DOTS) return [word];
    // A dot is about as wide as half a letter.
    const width = (widthOf(word) * text.length) / (text.length + count / 2);
    return [{ ...word, text, x1: word.x0 + width }];
  });
  return { ...page, words };
}

const isDots = ({ text }: Word): boolean => text.replace(DOTS, '') === '';
