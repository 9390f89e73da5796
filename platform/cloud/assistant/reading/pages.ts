import type { Term } from './terms';

export const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');
export const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');

/** The place that a number or a word names, from 0; -1 for "last" and "final". */
export function placeOf(word: string): number {
  const plain = word.toLowerCase();
  return /^\d/.test(plain) ? Number.parseInt(plain, 10) - 1 : Math.max(NUMBERS.indexOf(plain), ORDINALS.indexOf(plain));
}

const COUNT = `\\d{1,2}|${NUMBERS.join('|')}`;
const ORDINAL = `\\d{1,4}(?:st|nd|rd|th)|${ORDINALS.join('|')}`;
const NUMBER = `(?:\\d{1,4}|${NUMBERS.join('|')})\\b`;
const JOINT = '(?:\\s*(?:,|&|\\+|-|–)\\s*|\\s+)(?:(?:and|n|to|through|until|till?|or)\\s+)?(?:the |pages? )?';
const PAGES = '(?:pages?|sheets?|pgs?)\\b';

/** Pages that only a look into a document could find. */
const UNKNOWN = new RegExp(
  `\\b(?:last|final|odd|even|every (?:other|second|third)|landscape|portrait)(?: \\w+){0,2}? ${PAGES}|\\b(?:the )?last (?:one|page)s?\\b|\\bthe (?:${ORDINAL}) one\\b` +
    `|\\b(?:after|before|from) (?:the )?(?:page ${NUMBER}|(?:${ORDINAL}) page)(?! to| and ${NUMBER}| ?[-–])(?: on(?:wards?)?)?` +
    `|\\bpages? ${NUMBER} (?:on(?:wards?)?\\b(?! its)|and (?:up|after|following|beyond)\\b|to (?:the )?(?:end|last)\\b)` +
    `|\\bevery (?:${COUNT}) ${PAGES}`,
  'gi',
);
const FIRST_SOME = new RegExp(`\\bfirst (${COUNT}) ${PAGES}`, 'gi');
const LISTS = [
  // "Not page 3, page 4"
  new RegExp(`(?<=\\bnot )${PAGES} ${NUMBER}(?:(?: and | or | to | ?- ?)${NUMBER})*`, 'gi'),
  new RegExp(
    `(?<!\\bnot )\\b${PAGES}(?: no\\.?| number)? ${NUMBER}(?:${JOINT}${NUMBER})*(?! ?(?:%|°|deg|[kmg]b|copies|files|times))`,
    'gi',
  ),
  new RegExp(`\\b(?:${ORDINAL})(?:${JOINT}(?:${ORDINAL})\\b)* ${PAGES}`, 'gi'),
];
/** "Pages 1 to 3 are for Anna, 4 to 6 for Ben." */
const MORE = new RegExp(`(?<=\\bpages?\\b[^\\n]{0,200})\\b\\d{1,3} ?(?:-|–|to) ?\\d{1,3}\\b`, 'gi');
/** "It has 5 pages, I need 1 and 2." */
const NEEDED = /(?<=\bpages?\b[^\n]{0,60}\b(?:need|want|only|keep) )\d{1,3}(?:(?:,| and|,? ?&| to| ?-)+ ?\d{1,3})+\b/gi;
const COVER = /\b(?:cover|title|front)[ -]?(?:page|sheet)s?\b/gi;

/** More is no list that anybody has typed on purpose. */
const MAX_RANGE = 1000;
const range = (first: number, last: number): string =>
  last < first || last - first > MAX_RANGE
    ? ''
    : Array.from({ length: last - first + 1 }, (_, i) => first + i).join(',');

/** The pages that a text names, counted from 0: "0,1,2|4" for "pages 1 to 3 and 5"; "" where it only says which kind. */
export function pagesIn(text: string): Term[] {
  const found = (says: RegExp, value: (match: RegExpExecArray) => string): Term[] =>
    [...text.matchAll(says)].map((match) => ({
      kind: 'pages',
      value: value(match),
      start: match.index,
      end: match.index + match[0].length,
    }));
  return [
    ...found(UNKNOWN, () => ''),
    ...found(FIRST_SOME, ([, count = '']) => range(0, placeOf(count))),
    ...LISTS.flatMap((list) => found(list, ([all]) => groupsIn(all))),
    ...found(COVER, () => '0'),
    ...found(NEEDED, ([all]) => groupsIn(all)),
    ...found(MORE, ([all]) => groupsIn(all)),
  ];
}

function groupsIn(list: string): string {
  const parts = list.matchAll(
    new RegExp(
      `(?<to>(?:[-–]|\\bto|\\bthrough|\\b(?:un)?till?)\\s*(?:the |pages? )?)?\\b(?<place>${ORDINAL}|${NUMBER})`,
      'gi',
    ),
  );
  const groups: [number, number][] = [];
  for (const { groups: { to, place = '' } = {} } of parts) {
    const page = placeOf(place);
    const last = groups.at(-1);
    if (to && last) last[1] = page;
    else groups.push([page, page]);
  }
  const all = groups.map(([first, last]) => (first < 0 ? '' : range(first, last)));
  return all.includes('') ? '' : all.join('|');
}
