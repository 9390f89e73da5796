import type { Clause } from './clauses';

/** "Well, every month we …": says nothing yet. */
const LEAD =
  /^(?:(?:hi|hello|hey|ok|okay|so|well|now|usually|normally|often|earlier|yesterday|today|(?:every|each|last|this) (?:day|week|month|year|morning|time)) )+/;
/** "I have them as separate files": what there is, and not what shall be. */
const EXISTING =
  /^(?:(?:i|we|there|they|these|those) (?:have|got|get|receive|are)|i['’]ve|we['’]ve|there(?:['’]?s| is))\b(?! to\b)/;
const SOMEBODY =
  /^(?:i|we|they|he|she|it|you|there|these|those|some(?:one|body)|(?:the|my|our|his|her) \w+(?: \w+)??)\b/.source;
/** "I merged these yesterday", "my colleague says that compressing ruins them". */
const PAST = new RegExp(
  `${SOMEBODY} (?:(?:have|has|had|already|just|once|always|even|never|only) )*(?:\\w{2,}ed|had|sent|made|took|put|did|split|cut|gave|wrote|(?:said|says?|thinks?)(?: that)? \\w+ing)\\b`,
);
/** "The scans are already searchable." */
const DONE_BEFORE = new RegExp(`${SOMEBODY}.*\\balready\\b`);
/** "My boss said that we should merge them" asks for it all the same. */
const WISHED =
  /\b(?:want\w*|need\w*|wish\w*|like[ds]?|prefer\w*|hoped|asked|tried|forgot|should|must|requir\w*|ha(?:ve|s|d) to|please|can|could|supposed)\b|['’]d like\b/;

/** "The slides were saved as PDF", "its urgent": speaks of how things are, and asks for nothing. */
export const isStatement = ({ text, words }: Clause): boolean =>
  /^(?:the|my|our|they|he|she|it|these|those|this|that|i|we|someone|there|(?:i['’]?m|(?:it|that|there|he|she)['’]?s|(?:they|we)['’]?re)) /.test(
    text,
  ) && !words.some(({ meaning }) => ['want', 'make', 'convert'].includes(meaning));

/** "I already took the password off" doesn't even complain. */
export const isDone = ({ text }: Clause): boolean => /^(?:i|we)(?: have|['’]ve)? already\b/.test(text);

/** Whether a clause tells something and asks for nothing. */
export function isTold({ joint, text }: Clause): boolean {
  const said = text.replace(LEAD, '');
  return (
    ['next', 'and'].includes(joint) &&
    (EXISTING.test(said) || (!WISHED.test(said) && (PAST.test(said) || DONE_BEFORE.test(said))))
  );
}

/** "Leave the dates alone", "don't change the pictures": nothing shall be done there, nor undone. */
export const isLeftAlone = (clause: Clause): boolean =>
  /\b(?:leave|keep)\b.*\b(?:alone|untouched|unchanged|as is|as (?:it|they) (?:is|are))\b|^(?:please )?(?:do not|don['’]?t|never) (?:touch|change|alter|edit|modify|remove|delete|drop)\b/.test(
    clause.text,
  );
