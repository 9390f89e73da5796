import type { Word } from './clauses';
import { meaningOf } from './senses';

/**
 * A phrase as the tables write it, between semicolons: words in their order, "a|b" for either, "*" for up to four words
 * between, "^" and "$" where a clause begins and ends, and "@pages" for a value of that kind. Each word stands for all
 * that mean the same, and words of no weight may come in anywhere.
 */
interface Phrase {
  readonly elements: readonly Element[];
  readonly opens: boolean;
  readonly closes: boolean;
}

interface Element {
  readonly meanings: ReadonlySet<string>;
  /** How many words of weight may be skipped in front of this one. */
  readonly reach: number;
}

export interface Match<T> {
  readonly owner: T;
  /** The words that the phrase named, by their position in the clause. */
  readonly at: readonly number[];
  readonly score: number;
}

const REACH = 4;
/** Limits the words that are skipped at all, or a long text would be read again from each of its words. */
const MAX_STEPS = 16;

/** The phrases of several tables, found by their first word. */
export class PhraseBook<T> {
  readonly #byFirstWord = new Map<string, { owner: T; phrase: Phrase }[]>();

  constructor(entries: Iterable<readonly [owner: T, phrases: string | undefined]>) {
    for (const [owner, phrases] of entries) {
      for (const phrase of (phrases ? phrases.trim().split(/;\s+/) : []).flatMap(bothWays).map(compile)) {
        for (const meaning of phrase.elements[0]?.meanings ?? []) {
          const known = this.#byFirstWord.get(meaning) ?? [];
          this.#byFirstWord.set(meaning, [...known, { owner, phrase }]);
        }
      }
    }
  }

  /** What a clause says, in its order. Of phrases that share a word, the one that explains more of the clause counts. */
  find(clause: readonly Word[], mayMean: (owner: T) => boolean): Match<T>[] {
    const found = clause.flatMap(({ meaning }, start) =>
      (this.#byFirstWord.get(meaning) ?? []).flatMap(({ owner, phrase }) => {
        const match = mayMean(owner) && follow(phrase, clause, start);
        return match ? [{ owner, ...match }] : [];
      }),
    );
    const taken = new Set<number>();
    return found
      .sort((a, b) => b.score - a.score)
      .filter(({ at }) => {
        const isFree = !at.some((position) => taken.has(position));
        if (isFree) for (const position of at) taken.add(position);
        return isFree;
      })
      .sort((a, b) => (a.at[0] ?? 0) - (b.at[0] ?? 0));
  }
}

/** People say "delete page 2" and "page 2, delete it". */
function bothWays(text: string): string[] {
  const [one, other, more] = text.split(' * ');
  return other === undefined || more !== undefined || /[$^]/.test(text) ? [text] : [text, `${other} * ${one}`];
}

function compile(text: string): Phrase {
  const elements: Element[] = [];
  let reach = 0;
  for (const part of text.replace(/[$^]/g, '').trim().split(/\s+/)) {
    if (part === '*' || part === '>') reach = REACH;
    else {
      elements.push({ meanings: new Set(part.split('|').map(meaningOf)), reach });
      reach = 0;
    }
  }
  return { elements, opens: text.startsWith('^'), closes: text.endsWith('$') };
}

function follow(phrase: Phrase, clause: readonly Word[], start: number): Omit<Match<unknown>, 'owner'> | undefined {
  const says = ({ weight }: Word): boolean => weight !== 'none';
  if (phrase.opens && clause.slice(0, start).some(says)) return undefined;
  const at = [start];
  let last = start;
  let skipped = 0;
  for (const { meanings, reach } of phrase.elements.slice(1)) {
    let next = last + 1;
    const end = Math.min(clause.length, next + MAX_STEPS);
    let left = reach;
    for (; next < end; next += 1) {
      const word = clause[next];
      if (!word || meanings.has(word.meaning)) break;
      if (says(word)) left -= 1;
      if (left < 0) return undefined;
    }
    if (next >= end) return undefined;
    skipped += reach - left;
    last = next;
    at.push(next);
  }
  if (phrase.closes && clause.slice(last + 1).some(says)) return undefined;
  const anchors = (phrase.opens ? 0.2 : 0) + (phrase.closes ? 0.2 : 0);
  return { at, score: at.length + anchors - skipped / 10 };
}
