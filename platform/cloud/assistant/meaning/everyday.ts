const plain = (word: string): string => word.toLowerCase().replace(/['’]/g, '');

/** What fewer examples say may be a name. */
const OFTEN = 5;

/** The words that people often write in small letters. */
export function everydayWordsIn(texts: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const text of texts)
    for (const [typed] of text.matchAll(/(?<![\p{L}\d])\p{Ll}[\p{L}'’-]*/gu))
      counts.set(plain(typed), (counts.get(plain(typed)) ?? 0) + 1);
  return [...counts].flatMap(([word, count]) => (count >= OFTEN ? word : []));
}

let everyday: ReadonlySet<string> = new Set();
/** Has to come before anything is read. */
export const knowWords = (words: readonly string[]): void => void (everyday = new Set(words));

/** Whether a word is no name. */
const isEveryday = (word: string): boolean => everyday.has(plain(word));

/** Whether most words are none that people say in English. */
export function isForeign(text: string): boolean {
  // Names are the same everywhere.
  const typed = text.match(/(?<!\p{L})\p{Ll}[\p{L}'’]+/gu) ?? [];
  return typed.length > 3 && typed.filter(isEveryday).length < typed.length / 2;
}
