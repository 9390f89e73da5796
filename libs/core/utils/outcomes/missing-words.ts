/** Words that a search didn't find in a document. */
export interface MissingWords {
  readonly fileName: string;
  readonly words: readonly string[];
}

/** More would fill the banner; History lists them all. */
const MAX_NAMED = 2;

/** Names each word with its document; "" when none is missing. */
export function missingWordsSentence(missing: readonly MissingWords[] = []): string {
  if (missing.length === 0) return '';
  const named = missing.slice(0, MAX_NAMED).map(({ fileName, words }) => `${quotedWords(words)} in ${fileName}`);
  const others = missing.length - named.length;
  if (others > 0) named.push(`words in ${others} more ${others === 1 ? 'document' : 'documents'}`);
  return `Not found: ${named.join('; ')}. Check before you share them.`;
}

export const quotedWords = (words: readonly string[]): string => words.map((word) => `“${word}”`).join(', ');
