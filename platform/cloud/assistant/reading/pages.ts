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
const PAGES = '(?:pages?|sheets?|pgs?|p)\\b';

/** Pages that only a look into a document could find. */
const UNKNOWN = new RegExp(
  `\\b(?:last|final|odd|even|every (?:other|second|third)|landscape|portrait)(?: \\w+){0,2}? ${PAGES}|\\b(?:the )?last (?:one|page)s?\\b|\\bthe (?:${ORDINAL}) one\\b` +
    `|\\b(?:after|before|from|(?:starts?|begins?) (?:at|on|with|from)) (?:the )?(?:page ${NUMBER}|(?:${ORDINAL}) page)(?! to| and ${NUMBER}| ?[-–])(?: on(?:wards?)?)?` +
    `|\\bpages? ${NUMBER} (?:on(?:wards?)?\\b(?! its)|and (?:up|after|following|beyond)\\b|to (?:the )?(?:end|last)\\b)` +
    `|\\bevery (?:${COUNT}) ${PAGES}`,
  'gi',
);
const FIRST_SOME = new RegExp(`\\bfirst (${COUNT}) ${PAGES}`, 'gi');
const LISTS = [
  new RegExp(
    `\\b${PAGES}(?: no\\.?| number)? ${NUMBER}(?:${JOINT}${NUMBER})*(?! ?(?:%|°|deg|[kmg]b|copies|files|times))`,
    'gi',
  ),
  new RegExp(`\\b(?:${ORDINAL})(?:(?: ?[,&+–-] ?| (?:and|or|to) )(?:the )?(?:${ORDINAL})\\b)* ${PAGES}`, 'gi'),
];
const RUN = '\\d{1,3}(?: ?(?:-|–|to) ?\\d{1,3})?';
const NO_COUNT = '(?! ?(?:%|°|[kmg]b|(?:copies|files|times|people)\\b))';
/** "It has 5 pages, I need 1 and 2", "pages 1 to 3 are for Anna, 4 to 6 for Ben" */
const MORE = new RegExp(
  `(?<=\\bpages?\\b[^\\n]{0,200})\\b(?:${RUN}(?:(?:,| and|,? ?&)+ ${RUN})+|\\d{1,3} ?(?:-|–|to) ?\\d{1,3}|(?<=\\b(?:except|not|keep|leave|only) )\\d{1,3})\\b${NO_COUNT}`,
  'gi',
);
/** "On every page but the first" */
const MORE_PLACES = new RegExp(
  `(?<=\\bpages?\\b[^.\\n]{0,60})\\bthe (?:${ORDINAL})\\b(?= ?(?:$|[.,;!?)\\n]|please|pls|thanks))`,
  'gi',
);
/** "18 as well", "no, 3 and 4", beside steps that have pages already. */
const BARE = new RegExp(
  `(?<=^|[\\s(])${RUN}(?:(?:,| and|,? ?&)+ ${RUN})*\\b${NO_COUNT}(?!\\w|[.,]\\d|(?: \\p{L}{3,})? \\p{L}{3,}s\\b)`,
  'giu',
);
/** Not in "page 4, that's only the cover", which says what another page is. */
const COVER =
  /(?<!(?<!\bthere )\b(?:is|are|(?:it|that)['’]?s) (?:(?:it|that|this|only|just) )?(?:the |an? )?)\b(?:(?:the |a )?(?:cover|title|front)[ -]?(?:page|sheet)s?|(?:the|a) cover)\b(?! letter)/gi;

/** More is no list that anybody has typed on purpose. */
const MAX_RANGE = 1000;
const range = (first: number, last: number): string =>
  last < first || last - first > MAX_RANGE
    ? ''
    : Array.from({ length: last - first + 1 }, (_, i) => first + i).join(',');

const SIZE = `\\d{1,2}|${NUMBERS.slice(1).join('|')}`;
/** "Every page is one employee", "always 2 per tenant", "every flat has 2 pages" */
const CUT = new RegExp(
  `(?<!half )\\b(?:(?:one|an?|1) (?:file|pdf|document) (?:per|for (?:each|every)) page|(?:each|every|one|1|a) page (?:(?:as|in|into|to|is|gets|=|per|for) )+(?:its |an? |one |1 |each |every )?\\w+|(?<size>${SIZE}) (?:pages each|(?:pages )?(?:to an?|per|for (?:each|every)))\\b(?! page)|(?:every|always)(?: \\w+ (?:has|gets))? (?<same>${SIZE}) pages)\\b`,
  'i',
);

/** Where a document is cut that has the same number of pages for each part; "" where it has nobody knows how many. */
export function cutsIn(text: string): Term[] {
  const { 0: all = '', index = 0, groups } = CUT.exec(text) ?? {};
  if (!all) return [];
  const size = placeOf(groups?.['size'] ?? groups?.['same'] ?? 'one') + 1;
  const rest = `${text.slice(0, index)} ${text.slice(index + all.length)}`;
  const most = (counted: RegExp): number =>
    Math.max(0, ...[...rest.matchAll(counted)].map((match) => Number(match[1])));
  const isVague = /\b(?:between|about|up to) \d|\d ?(?:-|to|or) ?\d+ pages\b/i.test(text);
  const total = isVague ? 0 : most(/\b(\d{1,3}) pages?\b/gi) || most(/\b(\d{1,3}) \p{L}+s\b/giu) * size;
  const starts = Array.from({ length: Math.ceil(total / size) }, (_, part) => part * size);
  const value = starts.map((start) => range(start, Math.min(start + size, total) - 1)).join('|');
  return [{ kind: 'cut', value, start: index, end: index + all.length }];
}

/** The pages that a text names, counted from 0: "0,1,2|4" for "pages 1 to 3 and 5"; "" where it only says which kind. */
export function pagesIn(text: string, hasPages: boolean): Term[] {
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
    ...[MORE, MORE_PLACES].flatMap((list) => found(list, ([all]) => groupsIn(all))),
    ...(hasPages ? found(BARE, ([all]) => groupsIn(all)) : []),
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
