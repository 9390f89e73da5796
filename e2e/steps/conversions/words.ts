/** Words of a page that a result lacks, as often as they are missing. Where lines end and words part may differ. */
export function missingWords(page: string, result: string): string[] {
  const counts = new Map<string, number>();
  for (const word of wordsOf(page)) counts.set(word, (counts.get(word) ?? 0) + 1);
  const letters = lettersOf(result);
  return [...counts].flatMap(([word, count]) => {
    const found = letters.split(word).length - 1;
    return Array.from({ length: Math.max(0, count - found) }, () => word);
  });
}

export const wordsOf = (text: string): string[] =>
  text
    .replace(/(?:[-\u00AD\uFFFE]|(?!\s)\p{Cc})\s*\n/gu, '')
    .split(/\s+/)
    .map(lettersOf)
    .filter((word) => word !== '');

/** Without signs and lengthening strokes, and without the difference between a letter and its typographic forms. */
const lettersOf = (text: string): string => text.normalize('NFKC').replace(/[^\p{L}\p{N}]|\u0640/gu, '');
