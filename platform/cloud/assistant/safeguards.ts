import { isHeard } from './certainty';
import type { Call } from './draft';
import type { Message } from './message';
import { hasSecretLeft } from './reading/secrets';
import { SPARES } from './reading/spared';
import { isSecret } from './reading/terms';
import { FINDERS } from './steps';

type Proof = (message: Message) => boolean;

const LOCKS = /\b(?:(?:re|un|de)?(?:lock|protect|crypt)|encrypt|secure|pas+|pwd?|code)\w*/i;
const OPENS = /\b(?:un(?:lock|protect)|decrypt|without|off|out|remove|away|rid|open(?:s|ed)?)\b/i;
/** Pages that shall be gone, rather than hidden or kept. */
const DELETES = /\b(?:delet\w*|remov\w*|drop|skip|strip|bin|rid|out|off|away|gone?|without|disappear)\b/i;
const HIDES =
  /\b(?:black|redact|censor|hid(?:e|es|den)|see|seen|read|visible|shown?|secret|private|never|not|missing)\b/i;
/** All that a run may be asked for with, so that it waits where anything else is said. */
const STARTS =
  /^\W*(?:(?:ok(?:ay)?|yes|yep|yeah|please|pls|now|and|then|so|great|perfect|good|fine|nice|super|cool|thanks?|thx|all|that|looks?|is|it|lets?|let['’]s|right|done|ready|go|just|can|could|you)\W+)*(?:run|start|execute|process|launch)(?:\W+(?:it|them|this|that|the|workflow|all|everything|now|again|please|pls|go|ahead|for|me|thanks?|thx|once|more))*\W*$/i;
/** A question may ask for something, or only about it. */
const ASKS = /\?\s*(?:$|\n)|\?\s+\p{L}/u;
export const POLITE = /\b(?:can|could|will) (?:yo?u|u|it|we)\b|\bwould you\b|\bplease\b|\bpls\b|\bplz\b/i;

const DOUBT = 0.35;

const wants =
  (label: string): Proof =>
  ({ clauses }) =>
    clauses.some((clause) => clause.what.label === label && clause.stance.label === 'do' && isHeard(clause));
const pagesHaveNumbers: Proof = ({ terms }) => terms.every(({ kind, value }) => kind !== 'pages' || value !== '');
/** Passwords were typed as a whole, and only one for each purpose. */
const isOnePassword: Proof = ({ terms }) => {
  const typed = terms.filter(isSecret);
  const isWhole = typed.every(({ value, isGuess }) => value !== '' && !isGuess);
  return isWhole && new Set(typed.map(({ kind }) => kind)).size === typed.length;
};
/** Nothing else in the text looks like one. */
const isOnlyPassword: Proof = ({ text, terms }) => !hasSecretLeft(text, terms);
/** "Plan has a password, need it without": nothing may sound like the other lock. */
const neverMeans =
  (label: string): Proof =>
  ({ clauses }) =>
    clauses.every(({ readings }) => readings.every((each) => each.label !== label || each.chance < DOUBT));
const speaksOfLocks: Proof = ({ text, terms }) =>
  LOCKS.test(text) || terms.some((term) => term.kind === 'rights' || isSecret(term));

/** Says nothing beside what was read: whatever hides something for good, or changes a lock, must leave no word over. */
const PLAIN =
  /^(?:a|all|also|and|any|are|as|away|be|black|can|change|delete|documents?|every|everywhere|files?|for|forgot\w*|from|go|gone|has|have|hide|in|information|is|it|its|letters?|make|mr|mrs|ms|must|my|new|no|now|ocr|of|off|or|our|out|password|pdfs?|personal|please|pls|redact|remove|scan\w*|should|sorry|take|the|their|them|they|to|too|typo|well|yes|you)$/i;
const isPlain: Proof = ({ text, terms }) => {
  const rest = terms.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, text);
  return (rest.match(/[\p{L}\d]+/gu) ?? []).every((word) => PLAIN.test(word));
};

/** What must be known for certain before a step is added at once that locks, opens or leaves out, and before a run. */
const PROOFS: Readonly<Record<string, readonly Proof[]>> = {
  'delete-pages': [pagesHaveNumbers, ({ text }) => DELETES.test(text) && !SPARES.test(text) && !HIDES.test(text)],
  'split-pdf': [pagesHaveNumbers, wants('split-pdf'), ({ text }) => !DELETES.test(text)],
  'protect-pdf': [isOnePassword, isOnlyPassword, wants('protect-pdf'), neverMeans('unprotect-pdf'), speaksOfLocks],
  'unprotect-pdf': [
    isOnePassword,
    wants('unprotect-pdf'),
    neverMeans('protect-pdf'),
    speaksOfLocks,
    ({ text }) => OPENS.test(text),
  ],
  run_workflow: [({ text }) => STARTS.test(text)],
};

/** Whether a step of this kind hides, locks, opens or leaves out something. */
export const isGuarded = (id: string): boolean => ['redact-pdf', ...FINDERS, ...Object.keys(PROOFS)].includes(id);

const isQuestion: Proof = ({ text }) => ASKS.test(text) && !POLITE.test(text);

/** Whether a call may be made before the person has seen what it comes to. What hides or changes a lock never is. */
export function isCertain({ name, step = name }: Call, message: Message): boolean {
  // "Delete everything" may mean the documents, and "I also need them as separate files" wants both.
  const isBoth = /\b(?:delete|erase|wipe) (?:it |them )?(?:all|everything)\b|\b(?:also|as well)\b/i;
  if (name === 'remove_step' && isBoth.test(message.text)) return false;
  if (name === 'move_step' || !isGuarded(step)) return true;
  if (name === 'remove_step' || isQuestion(message)) return false;
  const proofs = name === 'update_step_parameters' ? undefined : PROOFS[step];
  return (proofs ?? [isOnePassword, isOnlyPassword, isPlain]).every((proof) => proof(message));
}
