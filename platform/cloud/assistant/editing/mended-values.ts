import type { Values } from '../steps';

const WORD = /[\p{L}\d]+/gu;

/** "Delorne" for "Delorme", "2025" or "25" for "2024". */
function mendedWord(old: string, next: string): string | undefined {
  if (old.toLowerCase() === next.toLowerCase()) return undefined;
  if (/^(?:19|20)\d\d$/.test(old) && /^(?:(?:19|20)?\d\d)$/.test(next)) return old.slice(0, -next.length) + next;
  const others = Array.from(next, (letter, index) => letter !== old[index]).filter(Boolean).length;
  return old.length > 4 && old.length === next.length && /^\p{Lu}/u.test(next) && others === 1 ? next : undefined;
}

/** What a text corrects in values that stand: "it’s 2025 by now". */
export const mend = (standing: Values, text: string): Values =>
  Object.fromEntries(
    Object.entries(standing).flatMap(([setting, value]) => {
      const words = text.match(WORD) ?? [];
      const mended = value.replace(WORD, (old) => words.flatMap((next) => mendedWord(old, next) ?? [])[0] ?? old);
      return mended === value ? [] : [[setting, mended]];
    }),
  );
