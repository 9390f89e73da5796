import EXAMPLES from './examples.json';

const plain = (word: string): string => word.toLowerCase().replace(/['’]/g, '');

let words: ReadonlySet<string> | undefined;
/** Those that several people have written in small letters. */
function everyday(): ReadonlySet<string> {
  const counts = new Map<string, number>();
  for (const { said } of EXAMPLES)
    for (const [typed] of said.matchAll(/(?<![\p{L}\d])\p{Ll}[\p{L}'’-]*/gu))
      counts.set(plain(typed), (counts.get(plain(typed)) ?? 0) + 1);
  return new Set([...counts].flatMap(([word, count]) => (count > 1 ? word : [])));
}

/** Whether a word is no name. */
export const isEveryday = (word: string): boolean => (words ??= everyday()).has(plain(word));

/** Whether most words are none that people say in English. */
export function isForeign(text: string): boolean {
  // Names are the same everywhere.
  const typed = text.match(/(?<!\p{L})\p{Ll}[\p{L}'’]+/gu) ?? [];
  return typed.length > 3 && typed.filter(isEveryday).length < typed.length / 2;
}
