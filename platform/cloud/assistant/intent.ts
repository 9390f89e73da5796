import type { Part } from './parts';
import type { Clause } from './reading/clauses';

/** "It isn't German, it's Dutch" rejects the first. */
export function isNegated({ words }: Clause, position: number): boolean {
  const before = words.slice(Math.max(0, position - 3), position);
  const own = before.slice(before.findLastIndex(({ term }) => term) + 1);
  return own.some(({ text }) => /^(?:not|no|(?:is|are|was|were|do|does|did|ca|wo)n['’]?t)$/i.test(text));
}

/** "No merging, only small" */
export const isTurning = ({ words }: Clause, from = 0, to = 0): boolean =>
  words.slice(from, to).some(({ text }) => /^(?:only|just|rather|instead)$/i.test(text));

export const wordAt = ({ words }: Clause, position = -1): string => words[position]?.text ?? '';

/** "Page 1 of the plans and page 2 of the letters" */
export const TWO_DOCUMENTS = /\bpages? \w+ (?:of|in) the (\w+).*\bpages? \w+ (?:of|in) the (?!\1)/;
const namesData = ({ clause }: Part): boolean => clause.words.some(({ term }) => term?.kind === 'data');
export const isContrast = (before: Part, part: Part): boolean =>
  part.clause.joint === 'but' && namesData(part) && namesData(before) && !isKeeping(before);

/** "The names of the board are public" tells something about them, but not what should happen. */
export const isAboutData = ({ clause, edits, steps }: Part): boolean =>
  steps.length + edits.length === 0 &&
  clause.words.some(({ term }) => term?.kind === 'data') &&
  /\b(?:is|are|was|were|can|may|will|has|have)\b/.test(clause.text) &&
  !/\b(?:too|also|as well)\b/.test(clause.text);

export const REMOVING =
  /\b(?:remove|delete|take|took|off|away|without|no|not|dont|n['’]t|unlock|open|rid|drop|gone|out)\b/;

/** "The names we still need" */
const NEEDED = /\b(?:i|we|they) (?:(?:still|do|really) )*(?:need|want)\b/;

export const isKeeping = ({ clause, edits, steps }: Part): boolean =>
  clause.joint === 'except' ||
  (clause.joint === 'instead' && steps.length === 0) ||
  (steps.length + edits.length === 0 &&
    clause.words.some(({ term }) => term?.kind === 'data') &&
    (NEEDED.test(clause.text) || (clause.joint === 'but' && !/\b(?:also|too)\b/.test(clause.text)))) ||
  // "Make sure no name remains" wants them gone.
  (steps.length === 0 && edits.some(({ edit }) => edit === 'keep') !== edits.some(({ edit }) => edit === 'drop'));

/** A password that leaves the documents open, and only guards what others may do with them. */
export const FOR_RIGHTS =
  /\b(?:owner|master|admin|permissions?|rights?) (?:password|pw|pwd|pin|code)|\b(?:password|pw|pwd|pin|code)?\b ?\b(?:for|to) (?:the |change the )?(?:rights?|permissions?|lift\w*|chang\w*|edit\w*)\b|\b(?:anyone|anybody|everyone|everybody) (?:can|may) (?:open|read|see)/;

/** "Printing is fine, no copying" */
export const RIGHTS =
  /\b(?:print|copy|edit|chang|comment)ing\b.*\b(?:ok|okay|fine|allowed|yes|no|not)\b|\bno (?:print|copy|edit|chang|comment)\w*/;
