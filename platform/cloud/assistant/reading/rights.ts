import type { Term } from './terms';
import { DOCUMENT_KINDS } from './document-kinds';

/** What a document can allow, with the words that speak of it. */
const RIGHTS: readonly (readonly [names: readonly string[], says: RegExp])[] = [
  [['print', 'print-hq'], /\bprint/i],
  [['copy'], /\bcop(?:y|ied)/i],
  [['form'], /\bfill|\bsign/i],
  [['annotate'], /\bcomment|\bannotat/i],
  [['modify', 'annotate', 'form', 'assemble'], /\b(?:chang|edit|modif|alter|fiddl|tamper|mess)/i],
];
export const ALL_RIGHTS = ['print', 'modify', 'copy', 'annotate', 'form', 'assemble', 'print-hq'];

const OBJECT = `(?: (?:it|them|these|this|that|anything|text|(?:the|my|our|their) (?:text|(?:document|file|pdf|content|page|${DOCUMENT_KINDS})s?)))?(?: (?:out )?(?:of|from) (?:it|them|these))?`;
const DEEDS = [
  '(?:open(?:ing)?|read(?:ing)?|view(?:ing)?|look(?:ing)?(?: at)?)\\b(?: (?:it|them|this|(?:the|my|our|their) \\w+))?',
  `(?:print(?:s|ing|ed)?|cop(?:y|ies|ying|ied)(?:[ -](?:and |or |& )?past(?:e|ing))?|edit(?:s|ing|ed)?|chang(?:es?|ing|ed)|modify(?:ing)?|alter(?:ing)?|(?:(?:write|add|make) )?comment(?:s|ing)?|annotate)\\b${OBJECT}(?! (?:the|their|its|my|our) (?:fields?|answers?|forms?|entries|comments?|(?:pass|pw)\\w*|title|author)\\b)(?! (?:otherwise|(?:anything )?else)\\b)`,
  `(?:fiddl|tamper|mess)\\w*(?: (?:about|around))? with\\b${OBJECT}`,
  'fill(?:ing)?(?: it| them)?(?: in| out)?(?: (?:the|their))?(?: (?:form fields|forms?|fields))?',
  'sign(?:ing)?\\b(?: (?:it|them))?',
];
const DEED = `(?:${DEEDS.join('|')})`;
const LIST = `${DEED}(?:(?:,|,? and|,? or|,? nor) (?:no )?${DEED})*`;
const MAY = '(?:(?:may|can|should|must|be|able|allowed|to|still|else) )*';

/** "Nobody may print it", "must not be copied", "no printing". "I can't copy it" complains, "don't print them" forbids nobody. */
const FORBIDDEN = [
  `\\b(?:nobody|no[ -]?one) ${MAY}`,
  `(?<!\\b(?:i|we|you) )\\b(?:(?:may|must|can|should|shall) ?(?:not|n['’]?t)|can(?:not|['’]?t)|not (?:be )?(?:able|allowed)) ${MAY}`,
  `\\bimpossible (?:for \\w+ )?to `,
  `\\b(?:against|no|forbid\\w*|prevent\\w*|disable|block|stop|switch off|turn off|disallow) (?:(?:any|them from|people from|anyone from) )?`,
  `\\b(?:but|and) (?:not|nobody)(?: to)? ${MAY}`,
  `\\bonly (?:i|we) ${MAY}`,
].join('|');
const ALLOWED = `(?<!\\b(?:i|we) )\\b(?:may|can|should|able to|allowed to|allow|permit|let (?:them|people)) `;
const FINE = 'allowed|ok|okay|fine|permitted|possible|yes|should (?:still )?(?:work|be (?:possible|allowed|ok|fine))';
/** The first that fits a place in the text counts. */
const SAYS = (
  [
    ['bars', `(?:${FORBIDDEN})(?<deeds>${LIST})`],
    [
      'bars',
      `\\b(?<deeds>${DEED}) (?:(?:is|are|(?:should|must|has to) be) )?(?:forbidden|disabled|blocked|no|not (?:ok|allowed|possible))\\b`,
    ],
    ['bars', '\\b(?:not (?:be )?|un)(?<deeds>editable|printable|changeable)\\b'],
    ['limits', '\\bread[- ]only\\b'],
    ['limits', `\\bonly (?<deeds>${LIST}) (?:(?:is|are) )?(?:${FINE})\\b|\\b(?<sole>${DEED}) only\\b`],
    ['limits', `${ALLOWED}(?:only|just) (?:be able to )?(?<deeds>${LIST})`],
    ['limits', `${ALLOWED}(?<deeds>${LIST})(?: only|,? (?:but|and) nothing (?:else|more))`],
    [
      'grants',
      `${ALLOWED}(?:be able to )?(?<deeds>${LIST})|\\b(?<sole>${LIST}) (?:(?:is|are) )?(?:${FINE})\\b|\\bprintable\\b`,
    ],
  ] as const
).map(([effect, says]) => [effect, new RegExp(says, 'gi')] as const);

/** What others may still do with the documents: "nobody may print them", "they can fill in the form, but not change it". */
export function rightsIn(text: string, hasPassword: boolean): Term[] {
  const found = SAYS.flatMap(([effect, says]) =>
    [...text.matchAll(says)].map(({ 0: all, index: start, groups }) => {
      return { effect, deeds: groups?.['deeds'] ?? groups?.['sole'] ?? all, start, end: start + all.length };
    }),
  ).filter(
    ({ start, end }, order, all) => !all.slice(0, order).some((other) => start < other.end && other.start < end),
  );
  // "They open it with Elm#4, printing is fine" forbids nothing.
  const isMeant =
    hasPassword ||
    /\b(?:owner|master|permissions?|rights?)\b/i.test(text) ||
    found.some(({ effect }) => effect !== 'grants');
  const named = (...effects: string[]): string[] => {
    const deeds = found.flatMap((each) => (effects.includes(each.effect) ? each.deeds : []));
    return ALL_RIGHTS.filter((name) =>
      RIGHTS.some(([names, says]) => names.includes(name) && deeds.some((deed) => says.test(deed))),
    );
  };
  const [granted, barred] = [named('grants', 'limits'), named('bars')];
  const isLimited = found.some(({ effect }) => effect === 'limits');
  if (!isMeant || granted.length + barred.length + Number(isLimited) === 0) return [];
  // "They can fill in the form, but not change it" names all that is left; a mere ban is taken from the rights that there are.
  const value = granted.length > 0 || isLimited ? granted.join(',') || 'none' : `-${barred.join(',')}`;
  return found.map(({ start, end }, order) => ({ kind: order === 0 ? 'rights' : 'aside', value, start, end }));
}
