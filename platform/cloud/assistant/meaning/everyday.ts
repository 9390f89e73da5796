const plain = (word: string): string => word.toLowerCase().replace(/['’]/g, '');

/** How often people write each word in small letters. */
export type WordCounts = ReadonlyMap<string, number>;

export function countWords(texts: readonly string[]): WordCounts {
  const all = new Map<string, number>();
  for (const text of texts)
    for (const [typed] of text.matchAll(/(?<![\p{L}\d])\p{Ll}[\p{L}'’-]*/gu))
      all.set(plain(typed), (all.get(plain(typed)) ?? 0) + 1);
  return all;
}

let counts: WordCounts = new Map();
/** Has to come before anything is read. */
export const knowWords = (known: WordCounts): void => void (counts = known);

/** From 0 for names and rare words to 3 for those that everybody uses. */
export function howCommon(word: string): number {
  const count = counts.get(plain(word)) ?? 0;
  return count < 2 ? 0 : count < 10 ? 1 : count < 60 ? 2 : 3;
}

/** Whether a word is no name. */
export const isEveryday = (word: string): boolean => howCommon(word) > 0;

/** Whether most words are none that people say in English. */
export function isForeign(text: string): boolean {
  // Names are the same everywhere.
  const typed = text.match(/(?<!\p{L})\p{Ll}[\p{L}'’]+/gu) ?? [];
  return typed.length > 3 && typed.filter(isEveryday).length < typed.length / 2;
}
