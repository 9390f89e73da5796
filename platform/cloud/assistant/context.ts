import { isStep } from './editor';
import type { Clause } from './reading/clauses';
import { isSecret } from './reading/terms';
import { rowOf } from './steps';

/** Steps that take something out of documents themselves. */
const HIDING = ['delete-pages', 'redact-pdf', 'unprotect-pdf'];
const REMOVES = /\b(?:no need|kick|take|throw|remove|delete|drop|skip|without|out|away|off|gone?)\b/i;
/** Speaks of a lock that others have put on. */
const COMES_LOCKED = /\b(?:originals?|comes?|came|gets?\b(?! rid)|got|received?|sent|from (?:the|our|my|an?))\b/i;
const OFF =
  /^(?:(?:please|pls|just|and|ok|nah|no|oh),? )*(?:take|remove|drop|delete|kick|throw|skip|scrap|ditch|get rid)\b/i;
const NOT = /^(?:but |and |one by one )?(?:not|don['’]?t|never) (?!only\b|just\b).{0,25}$/i;
const APART = /\b(?:own|separate\w*|individual\w*)\b/i;
const POLITE =
  /^(?:\W*(?:hi|hey|hello|ok|and|so|please|then|also) )*(?:can|could|would|will) (?:yo?u|it|they|we|i (?:have|get))\b/i;

const meaning = (clause: Clause, label: string, stance: Clause['stance']['label']): Clause => ({
  ...clause,
  what: { label, next: clause.what.label, chance: 1 },
  stance: { label: stance, next: clause.stance.label, chance: 1 },
});

/** What a clause means beside the steps that stand. */
export function besideSteps(clause: Clause, standing: readonly string[]): Clause {
  const { what, stance, text, terms } = clause;
  const stands = (id: string): boolean => standing.includes(id);
  // "NOT merged"
  if (isStep(what.label) && stance.label === 'do' && NOT.test(text))
    return { ...clause, stance: { ...stance, label: 'dont', next: 'do' } };
  // "Can you merge them?" asks for it.
  if (isStep(what.label) && stance.label === 'ask' && stance.next === 'do' && POLITE.test(text))
    return { ...clause, stance: { ...stance, label: 'do', next: 'ask' } };
  if (stance.label === 'ask') return clause;
  // "Kick out the second step"
  const place = Number(terms.find(({ kind }) => kind === 'step')?.value.split(',')[0] ?? Number.NaN);
  const named = standing.at(place);
  if (named !== undefined && !Number.isNaN(place)) return meaning(clause, named, REMOVES.test(text) ? 'dont' : 'do');
  // "The oldest first, not the newest" wants another order, not none.
  const isChange = terms.some(({ kind }) => rowOf(what.label)?.takes?.[kind]);
  if (stance.label === 'dont' && stands(what.label) && isChange && !HIDING.includes(what.label))
    return meaning(clause, what.label, 'do');
  // "They may fill in the form, but not change it"
  const speaksOfRights = terms.some(({ kind, value }) => kind === 'rights' || (kind === 'aside' && value !== ''));
  const isElse = !['none', 'protect-pdf'].includes(what.label) && !stands('protect-pdf');
  if (speaksOfRights && !isElse) return meaning(clause, 'protect-pdf', 'do');
  // "Take the password off again": the workflow itself has put it there.
  const isOwnLock =
    stands('protect-pdf') && !stands('unprotect-pdf') && !terms.some(isSecret) && !COMES_LOCKED.test(text);
  if (what.label === 'unprotect-pdf' && stance.label !== 'state' && isOwnLock)
    return meaning(clause, 'protect-pdf', 'dont');
  // "Each animal its own": where documents are joined, that wants them apart.
  const isApart =
    (what.label === 'split-pdf' && APART.test(text) && !/\b(?:split|cut)/i.test(text)) ||
    (what.label === 'merge-pdfs' && stance.label === 'dont');
  if (isApart && stands('merge-pdfs') && !terms.some(({ kind }) => kind === 'pages' || kind === 'cut'))
    return meaning(clause, 'merge-pdfs', 'dont');
  // "Get rid of the watermark", where none of ours stands
  if (what.label === 'watermark-pdf' && stance.label === 'do' && OFF.test(text) && !stands('watermark-pdf'))
    return meaning(clause, 'impossible', 'do');
  // "Remove OCR"
  const isOff = OFF.test(text) && stands(what.label) && !HIDING.includes(what.label);
  return isOff ? meaning(clause, what.label, 'dont') : clause;
}
