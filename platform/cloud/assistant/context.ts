import type { Clause } from './reading/clauses';
import { isSecret } from './reading/terms';
import { rowOf } from './steps';

/** Steps that take something out of documents themselves. */
const HIDING = ['delete-pages', 'redact-pdf', 'unprotect-pdf'];

const REMOVES = /\b(?:no need|kick|take|throw|remove|delete|drop|skip|without|out|away|off|gone?)\b/i;
/** Speaks of a lock that others have put on. */
const COMES_LOCKED = /\b(?:originals?|comes?|came|gets?\b(?! rid)|got|received?|sent|from (?:the|our|my|an?))\b/i;
export const TOGETHER = /\btogether\b/i;
const APART = /\b(?:own|separate\w*|individual\w*|single)\b/i;

const meaning = (clause: Clause, label: string, stance: 'do' | 'dont'): Clause => ({
  ...clause,
  what: { label, next: clause.what.label, chance: 1 },
  stance: { label: stance, next: clause.stance.label, chance: 1 },
});

/** What a clause means beside the steps that stand. */
export function besideSteps(clause: Clause, standing: readonly string[]): Clause {
  const { what, stance, text, terms } = clause;
  const stands = (id: string): boolean => standing.includes(id);
  if (stance.label === 'ask') return clause;
  // "Take out “OCR”", "kick out the second step"
  const place = terms.find(({ kind }) => kind === 'step')?.value.split(',')[0];
  const named = place === undefined ? undefined : standing.at(Number(place));
  if (named !== undefined) return meaning(clause, named, REMOVES.test(text) ? 'dont' : 'do');
  // "Not just the names, the mails too" wants another search, not none.
  const isChange = terms.some(({ kind }) => rowOf(what.label)?.takes?.[kind]);
  if (stance.label === 'dont' && stands(what.label) && isChange && !HIDING.includes(what.label))
    return meaning(clause, what.label, 'do');
  // "Take the password off again": the workflow itself has put it there.
  const isOwnLock = stands('protect-pdf') && !stands('unprotect-pdf') && !terms.some(isSecret);
  if (what.label === 'unprotect-pdf' && stance.label !== 'state' && isOwnLock && !COMES_LOCKED.test(text))
    return meaning(clause, 'protect-pdf', 'dont');
  // "1 and 2 belong together": where documents are split, that says which pages make one file.
  if (TOGETHER.test(text) && stands('split-pdf') && !stands('merge-pdfs') && terms.some(({ kind }) => kind === 'pages'))
    return meaning(clause, 'split-pdf', 'do');
  // "Each animal its own": where documents are joined, that wants them apart.
  const isApart = what.label === 'split-pdf' && APART.test(text) && !/\b(?:split|cut)/i.test(text);
  const hasPages = terms.some(({ kind }) => kind === 'pages' || kind === 'cut');
  return isApart && stands('merge-pdfs') && !hasPages ? meaning(clause, 'merge-pdfs', 'dont') : clause;
}
