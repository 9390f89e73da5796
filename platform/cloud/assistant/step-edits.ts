import type { Draft } from './draft';
import { isTakenOut, stepsCalledIn } from './called-steps';
import type { Clause } from './reading/clauses';
import { NUMBERS, ORDINALS } from './reading/pages';

/** Stands for all wishes of a clause; any other value names a single step. */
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
    const swapped = SWAP.test(clause.text) && swapSteps(both, draft) ? both : [];
    const kept =
      swapped.length === 0 && isSparing(clause, clauses[index + 1]) ? keepOnly(clauses.slice(index), draft) : [];
    for (const each of [...swapped, ...kept]) settled.set(each, ALL);
    if (settled.has(clause)) continue;
    if (isWrongOrder(clause) && draft.length > 1 && draft.indexOf('rotate-pdf') === -1) {
      // Another clause may tell the right order.
      if (draft.length === 2 && !clauses.some((other) => other !== clause && PLACED.test(other.text))) draft.swap(0, 1);
      settled.set(clause, ALL);
      continue;
    }
    // "Put step 3 before step 1" are two as well.
    const next = clauses[index + 1];
    const place = next?.joint === 'before' || next?.joint === 'after' ? `${next.joint} ${next.text}` : '';
    const edited = editOne(clause, place, draft);
    if (edited !== undefined) settled.set(clause, edited);
  }
  return settled;
}

/** "They are the wrong way round" speaks of pages. */
const isWrongOrder = ({ text, words }: Clause): boolean =>
  /\b(?:other|wrong) (?:way a?round|order)\b/.test(text) &&
  !words.some(({ meaning }) => ['page', 'document', 'picture', 'they', 'them', 'these', 'turn'].includes(meaning));
const PLACED = /\bfirst\b|\bthen\b|\bafter\b/;

const SWAP = /\b(?:swap|exchange|switch|flip|trade|reverse)\b/;

function swapSteps(clauses: readonly Clause[], draft: Draft): boolean {
  const numbers = numbersIn(clauses.map(({ text }) => text).join(' and '), /\b\d+\b/g, draft.length);
  const named = clauses.flatMap((clause) => stepsCalledIn(clause, draft).map(({ index }) => index));
  const isBoth = draft.length === 2 && /\b(?:them|these|order|two|both)$/.test(clauses[0]?.text ?? '');
  const [one, other] = isBoth ? [0, 1] : [...new Set(numbers.length > 1 ? numbers : named)];
  if (one === undefined || other === undefined) return false;
  draft.swap(one, other);
  return true;
}

/** "Keep only the merging", "drop everything except the merging", "the merging can stay, the rest has to go". */
function isSparing(clause: Clause, next?: Clause): boolean {
  const { text } = clause;
  if (/\b(?:everything|anything|all)\b.* (?:except|but|apart from|besides)\b/.test(text)) {
    return isTakenOut(clause) || /\bgo\b/.test(text);
  }
  return (
    /\b(?:keep|leave)\b.*\b(?:only|just)\b|\b(?:only|just) (?:keep|leave|wanted)\b|\b(?:only|just)\b.* (?:left|stays?|remains?)$/.test(
      text,
    ) ||
    (/\b(?:stays?|remain)\b/.test(text) && /\b(?:rest|others|everything else)\b/.test(next?.text ?? ''))
  );
}

/** Takes out all but the steps that the first clause names, with those that go on with it. Answers which clauses did. */
function keepOnly([first, ...others]: readonly Clause[], draft: Draft): Clause[] {
  const end = others.findIndex(({ carried }) => carried === 0);
  const naming = [...(first ? [first] : []), ...others.slice(0, end === -1 ? others.length : end)];
  const kept = naming.map((clause) => [
    ...stepsCalledIn(clause, draft).map(({ index }) => index),
    ...stepNumbersIn(clause.text, draft),
  ]);
  if (!kept[0]?.length) return [];
  for (let index = draft.length - 1; index >= 0; index -= 1) if (!kept.flat().includes(index)) draft.remove(index);
  return naming;
}

/** Where the steps stand that a text names by number. */
const stepNumbersIn = (text: string, draft: Draft): number[] =>
  numbersIn(text, /(?<=\bsteps? (?:\d+ (?:and |with )?)*)\d+|\b\d+(?= (?:step|one)\b)/g, draft.lengthBefore).map(
    (was) => draft.placeNow(was),
  );

/** "Put it first", said of the step that came last. */
const LATEST =
  /^(?:(?:oh|ok|and|but|no|please|can you|could you) )*(?:put|move|do|bring) (?:it|that|this) (?:(?:to|at|in|as) )?(?:the )?(?:very )?(?:first|last|top|start|beginning|front|end|bottom|up|down|earlier|later)$/;

function editOne(clause: Clause, place: string, draft: Draft): string | undefined {
  const text = clause.text;
  if (LATEST.test(text)) {
    const last = draft.length - 1;
    draft.move(last, placeIn(text, last, draft.length) ?? last);
    return ALL;
  }
  const numbered = stepNumbersIn(text, draft);
  const named = stepsCalledIn(clause, draft);
  const meant = numbered.length > 0 ? numbered : named.map(({ index }) => index);
  const [first] = meant;
  // "Insert the merge between step 1 and step 2" changes neither.
  if (first === undefined || (named.length === 0 && /^(?:insert|add)\b/.test(text))) return undefined;

  const verbs = clause.words.slice(0, named[0]?.position ?? clause.words.length).map(({ meaning }) => meaning);
  // "Replace the password by Elm-4" only changes it.
  const isPassword = draft.idAt(first) === 'protect-pdf';
  if (verbs.includes('replace') && !isPassword && /\b(?:with|by|for|to)\b/.test(text)) {
    const replaced = draft.idAt(first);
    draft.remove(first, true);
    return replaced;
  }
  if (isTakenOut(clause, named[0]?.position)) {
    draft.removeWithHelpers(meant);
    return ALL;
  }
  const target =
    numbered.length > 0 || /\bmove\b/.test(text) ? placeIn(`${text} ${place}`, first, draft.length) : undefined;
  if (target === undefined) return undefined;
  draft.move(first, target);
  return ALL;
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
  const between = /\bbetween (?:the )?(?:steps? )?(\d+)/i.exec(text)?.[1];
  if (between !== undefined) return Number(between);
  if (/\bmove\b.*\bup\b|\b(?:earlier|higher|sooner)\b|\bbefore (?:that|this|it|you do)\b|\bbefore\W*$/i.test(text))
    return from - 1;
  if (/\bmove\b.*\bdown\b|\b(?:later|lower)\b/i.test(text)) return from + 1;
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
