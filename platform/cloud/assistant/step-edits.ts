import type { Draft } from './draft';
import { isUnneeded } from './reading/clauses';
import type { Clause } from './reading/clauses';
import { PhraseBook } from './reading/phrases';
import { STEP_ROWS } from './steps';

/** Steps by what people call them: "the compression", "the password step". */
const CALLED = new PhraseBook(STEP_ROWS.map(({ id, called }) => [id, called] as const));

const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');
const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');
const UNWANTED = ['remove', 'skip', 'not'];

/** Every step wish of a clause, where another value names one step. */
export const ALL = 'all';

/**
 * Takes out, swaps or moves steps that stand, where clauses speak of them. Answers which wishes are settled by that: for
 * each clause all of them, or those for one step.
 */
export function editSteps(clauses: readonly Clause[], draft: Draft): ReadonlyMap<Clause, string> {
  const settled = new Map<Clause, string>();
  for (const [index, clause] of clauses.entries()) {
    if (draft.length === 0 || settled.has(clause)) continue;
    // "Swap the merging and the compression" are two clauses.
    const both = clauses.slice(index, index + 2).filter((each) => each === clause || each.joint === 'and');
    if (SWAP.test(textOf(clause)) && swapSteps(both, draft)) {
      for (const each of both) settled.set(each, ALL);
      continue;
    }
    // "Put step 3 before step 1" are two as well.
    const next = clauses[index + 1];
    const place = next?.joint === 'before' || next?.joint === 'after' ? `${next.joint} ${textOf(next)}` : '';
    const edited = editOne(clause, place, draft);
    if (edited !== undefined) settled.set(clause, edited);
  }
  return settled;
}

const SWAP = /\b(?:swap|exchange|switch|flip|trade|reverse)\b/;

const textOf = ({ words }: Clause): string => words.map(({ text }) => text.toLowerCase()).join(' ');

function swapSteps(clauses: readonly Clause[], draft: Draft): boolean {
  const numbers = numbersIn(clauses.map(textOf).join(' and '), /\b\d+\b/g, draft.length);
  const named = clauses.flatMap((clause) => stepsCalledIn(clause, draft).map(({ index }) => index));
  const [one, other] = [...new Set(numbers.length > 1 ? numbers : named)];
  if (one === undefined || other === undefined) return false;
  draft.swap(one, other);
  return true;
}

function editOne(clause: Clause, place: string, draft: Draft): string | undefined {
  const text = textOf(clause);
  const numbered = numbersIn(text, /(?<=\bsteps? (?:\d+ (?:and |with )?)*)\d+|\b\d+(?= step\b)/g, draft.length);
  const named = stepsCalledIn(clause, draft);
  const meant = numbered.length > 0 ? numbered : named.map(({ index }) => index);
  const [first] = meant;
  if (first === undefined) return undefined;

  const verbs = clause.words.slice(0, named[0]?.position ?? clause.words.length).map(({ meaning }) => meaning);
  if (verbs.includes('replace') && /\b(?:with|by|for|to)\b/.test(text)) {
    const replaced = draft.idAt(first);
    draft.remove(first, true);
    return replaced;
  }
  const isTakenOut = /\b(?:take|leave|throw|kick|turn|switch)\b[^.]{0,60}\b(?:out|off|away)\b/.test(text);
  if (isTakenOut || isUnneeded(clause) || verbs.some((verb) => UNWANTED.includes(verb))) {
    for (const index of [...new Set(meant)].sort((a, b) => b - a)) draft.remove(index);
    return ALL;
  }
  const target = numbered.length > 0 ? placeIn(`${text} ${place}`, first, draft.length) : undefined;
  if (target === undefined) return undefined;
  draft.move(first, target);
  return ALL;
}

function stepsCalledIn({ words }: Clause, draft: Draft): { readonly index: number; readonly position: number }[] {
  return CALLED.find(words).flatMap(({ owner, at }) => {
    const index = draft.indexOf(owner);
    return index === -1 ? [] : [{ index, position: at[0] ?? 0 }];
  });
}

/** The numbers of steps that a pattern finds, also in words: positions from 0. */
function numbersIn(text: string, pattern: RegExp, length: number): number[] {
  const digits = text.replace(/\bstep one\b/g, 'step 1').replace(/[a-z]+/g, (word) => {
    if (word === 'last' || word === 'final') return String(length);
    const number = Math.max(NUMBERS.indexOf(word), ORDINALS.indexOf(word)) + 1;
    return number > 0 && word !== 'one' ? String(number) : word;
  });
  const found = digits.replace(/(\d)(?:st|nd|rd|th)\b/g, '$1').match(pattern) ?? [];
  return found.map((number) => Number(number) - 1).filter((index) => index >= 0 && index < length);
}

/** Where a text puts a step that stands at `from`. */
export function placeIn(text: string, from: number, length: number): number | undefined {
  const position = /\b(?:to|as|at) (?:position|place|number|step) (\d+)|\bmove\b[^.]{0,60}\bto (\d+)/i.exec(text);
  if (position) return Number(position[1] ?? position[2]) - 1;
  const [, side, neighbour] = /\b(before|after) (?:the )?step (\d+)/i.exec(text) ?? [];
  if (neighbour !== undefined) {
    const place = Number(neighbour) - (side === 'before' ? 1 : 0);
    return from < place ? place - 1 : place;
  }
  if (/\b(?:up|earlier|higher|sooner)\b/i.test(text)) return from - 1;
  if (/\b(?:down|later|lower)\b/i.test(text)) return from + 1;
  if (isFirst(text)) return 0;
  return isLast(text) ? length - 1 : undefined;
}

/** "First" of the steps, not of the pages. */
export const isFirst = (text: string): boolean =>
  /\bfirst\b(?! (?:\w+ )?(?:pages?|sheets?|step|one\b|\d))|\b(?:start|begin)(?:ning)? (?:with|by)\b|\b(?:at|to) the (?:very )?(?:start|beginning|top|front)\b|\bbefore (?:everything|anything|all)\b/i.test(
    text,
  );

const isLast = (text: string): boolean =>
  /\blast\b(?! (?:\w+ )?(?:pages?|sheets?|step|one\b|\d))|\bfinally\b|\b(?:at|in|to) the (?:very )?(?:end|bottom|back)\b/i.test(
    text,
  );
