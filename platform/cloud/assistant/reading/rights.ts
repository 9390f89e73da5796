import type { Term } from './terms';
import { DOCUMENT_KINDS } from './vocabulary';

/** What a document can allow, with the words that speak of it. */
const RIGHTS: readonly (readonly [names: readonly string[], says: RegExp])[] = [
  [['print', 'print-hq'], /\bprint/i],
  [['copy'], /\bcop(?:y|ied)/i],
  [['form'], /\bfill/i],
  [['annotate'], /\bcomment|\bannotat/i],
  [['modify', 'annotate', 'form', 'assemble'], /\b(?:chang|edit|modif|alter)/i],
];
export const ALL_RIGHTS = ['print', 'modify', 'copy', 'annotate', 'form', 'assemble', 'print-hq'];

const OBJECT = `(?: (?:it|them|these|this|that|anything|text|(?:the|my|our|their) (?:text|(?:document|file|pdf|content|page|${DOCUMENT_KINDS})s?)))?(?: (?:out )?(?:of|from) (?:it|them|these))?`;
const DEEDS = [
  '(?:read(?:ing)?|view(?:ing)?|look(?:ing)?(?: at)?)\\b(?: (?:it|them|this|(?:the|my|our|their) \\w+))?',
  `(?:print(?:ing|ed)?|cop(?:y|ying|ied)(?:[ -](?:and |or |& )?past(?:e|ing))?|edit(?:ing|ed)?|chang(?:e|ing|ed)|modify(?:ing)?|alter(?:ing)?|(?:(?:write|add|make) )?comment(?:s|ing)?|annotate)\\b${OBJECT}(?! (?:the|their|its|my|our) \\w| (?:is|are) (?:ok|okay|fine|allowed|possible))`,
  'fill(?:ing)?(?: in| out)?(?: (?:the|their))?(?: (?:form fields|forms?|fields))?',
];
const DEED = `(?:${DEEDS.join('|')})`;
const LIST = `${DEED}(?:(?:,|,? and|,? or|,? nor) (?:no )?${DEED})*`;
const MAY = '(?:(?:may|can|should|must|be|able|allowed|to|still|else) )*';

/** "They may print it", "can only look at it". */
const ALLOWED = `(?<!\\b(?:i|we) )\\b(?:may|can|should|able to|allowed to|allow|permit|let (?:them|people)) (?<only>only |just )?(?:be able to )?(?<allowed>${LIST})(?<late> only|,? (?:but|and) nothing (?:else|more))?`;
/** "Nobody may print it", "must not be copied", "no printing". "I can't copy it" complains, "don't print them" forbids nobody. */
const FORBIDDEN = [
  `\\b(?:nobody|no[ -]?one) ${MAY}`,
  `(?<!\\b(?:i|we|you) )\\b(?:(?:may|must|can|should|shall) ?(?:not|n['’]?t)|cannot|not (?:be )?(?:able|allowed)) ${MAY}`,
  `\\bimpossible (?:for \\w+ )?to `,
  `\\b(?:against|no|forbid\\w*|prevent\\w*|disable|block|stop|switch off|turn off|disallow) (?:(?:any|them from|people from|anyone from) )?`,
  `\\bonly (?:i|we) ${MAY}`,
].join('|');
const SAYS = new RegExp(
  [
    `${ALLOWED}(?:,? (?:but|and)(?: (?:not|no|nobody)(?: to)?(?: ${MAY})?| only (?:i|we) ${MAY}) ?(?<not>${LIST}))?(?<no>(?:,? (?:and |but )?no ${LIST})*)`,
    `(?:${FORBIDDEN})(?<forbidden>${LIST}(?:,? (?:and |but )?no ${LIST})*)`,
    `\\b(?<sole>${DEED}) only\\b`,
    `\\b(?<barred>${DEED}) (?:(?:is|are|should be|must be|has to be) )?(?:forbidden|disabled|blocked|prevented|no|not (?:ok|allowed|possible))\\b`,
    '\\bread[- ]only\\b',
    '\\b(?<banned>(?:not (?:be )?|un)(?:editable|printable))\\b',
  ].join('|'),
  'gi',
);

const namesIn = (text = ''): string[] => RIGHTS.flatMap(([names, says]) => (says.test(text) ? names : []));

/** What others may still do with the documents: "nobody may print them", "they can fill in the form, but not change it". */
export function rightsIn(text: string): Term[] {
  return [...text.matchAll(SAYS)].flatMap((match): Term[] => {
    const { only, late, allowed, not, no, forbidden, banned: adjective, sole, barred } = match.groups ?? {};
    const isOnly = Boolean(only ?? late);
    const banned = namesIn([not, no, forbidden, adjective?.replace(/^un/, ''), barred].join(' '));
    const granted = namesIn([allowed, sole].join(' '));
    // "They can print it" and "nobody can read them" say nothing about rights.
    if (banned.length === 0 && (forbidden || (allowed && !isOnly))) return [];
    const isList = granted.length > 0 || isOnly || (!forbidden && !not && !adjective && !barred);
    const names = ALL_RIGHTS.filter((name) => (isList ? granted : banned).includes(name)).join(',');
    // What is forbidden is taken from the rights that there are.
    return [
      {
        kind: 'rights',
        value: isList ? names || 'none' : `-${names}`,
        start: match.index,
        end: match.index + match[0].length,
      },
    ];
  });
}
