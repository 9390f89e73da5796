import type { Draft } from './draft';
import { whichStep } from './questions';
import type { Open } from './questions';
import type { Clause } from './reading/clauses';
import { PhraseBook } from './reading/phrases';
import { STEP_ROWS, rowOf } from './steps';

/** Steps by what people call them: "the compression", "the password step". */
const CALLED = new PhraseBook(STEP_ROWS.map(({ id, called }) => [id, called] as const));

export const rowsCalledIn = (clause: Clause): string[] => CALLED.find(clause.words).map(({ owner }) => owner);

const UNWANTED = ['remove', 'skip', 'not', 'without', 'undo'];

interface CalledStep {
  readonly index: number;
  /** Position of the step's name in the clause. */
  readonly position: number;
}

/** The steps that a clause names, of each kind the latest or the one with the setting that is named as well. */
export function stepsCalledIn(clause: Clause, draft: Draft): CalledStep[] {
  return CALLED.find(clause.words).flatMap(({ owner, at }) => {
    const { key, read } = rowOf(owner) ?? {};
    const named = key === undefined ? -1 : draft.indexOf(owner, key, read?.(clause.text)[key]);
    const index = named === -1 ? draft.indexOf(owner) : named;
    return index === -1 ? [] : [{ index, position: at[0] ?? 0 }];
  });
}

/** Whether a clause wants the steps out that it names from `position` on. */
export function isTakenOut(clause: Clause, position = clause.words.length): boolean {
  const isThrown = /\b(?:take|leave|throw|kick|turn|switch)\b[^.]{0,60}\b(?:out|off|away)\b/.test(clause.text);
  const isUnwanted = clause.words.slice(0, position).some(({ meaning }) => UNWANTED.includes(meaning));
  return isThrown || isUnwanted || clause.isUnneeded;
}

/** Asks which step is meant where "remove the logo" fits several. */
export function alikeIn(clauses: readonly Clause[], draft: Draft): Open {
  for (const clause of clauses) {
    const tellsWhich = /\b(?:both|all|every|steps|last|first|second|third|\d+)\b/.test(clause.text);
    if (tellsWhich || !isTakenOut(clause)) continue;
    for (const { owner, at } of CALLED.find(clause.words)) {
      const [word, places] = [clause.words[at[0] ?? 0], draft.placesOf(owner)];
      if (word && places.length > 1) return { question: whichStep(owner, places), start: word.start, end: word.end };
    }
  }
  return undefined;
}
