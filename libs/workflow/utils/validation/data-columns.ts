import { ALL_TOKENS } from '../runner/request/template-variables';

/** The names of the variables in a text, in their order. */
export function templateTokens(text: string): string[] {
  return [...text.matchAll(ALL_TOKENS)].flatMap(([, name]) => name?.trim() || []);
}

/** What is wrong with a field that may name columns of the data file, as to its first wrong name. */
export function unknownColumnError(text: string, columns: readonly string[], dataFileName: string): string | undefined {
  if (columns.length === 0) return undefined;
  const unknown = templateTokens(text).find((name) => !columns.includes(name));
  if (unknown === undefined) return undefined;
  const guess = closestColumn(unknown, columns);
  const hint = guess === undefined ? '' : ` Did you mean {{${guess}}}?`;
  return `${dataFileName || 'The data file'} has no column called ${unknown}.${hint}`;
}

/** The fewest characters that may stand for a longer word, so that a single letter never suggests a column. */
const MIN_ABBREVIATION = 2;

/** The column that a typed name most likely means: "invoice_no" may stand for "invoice_number". */
export function closestColumn(typed: string, columns: readonly string[]): string | undefined {
  const words = wordsOf(typed);
  if (words.join('').length < MIN_ABBREVIATION) return undefined;
  const candidates = columns
    .map((column) => ({ column, columnWords: wordsOf(column) }))
    .filter(({ columnWords }) => columnWords.length === words.length);
  const agreeing = (count: number) =>
    candidates
      .filter(({ columnWords }) => words.slice(0, count).every((word, i) => abbreviates(word, columnWords[i] ?? '')))
      .map(({ column }) => column);

  const [shortest] = agreeing(words.length).sort((a, b) => a.length - b.length);
  if (shortest !== undefined || words.length === 1) return shortest;
  const [only, ...others] = agreeing(words.length - 1);
  return others.length === 0 ? only : undefined;
}

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean);

/** Whether one of two words is the other one or its beginning. */
function abbreviates(a: string, b: string): boolean {
  if (a === b) return true;
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  return short.length >= MIN_ABBREVIATION && long.startsWith(short);
}
