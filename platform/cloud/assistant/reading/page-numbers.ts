export const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');
export const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');
/** What people call the page on top, and the one whose number differs. */
const FRONT = /^(?:cover|front|title|frontpage)$/;
const LAST = /^(?:last|final)$/;
const TO = /^(?:[-–]|to|(?:un)?till?|thr(?:ough|u))(?: (?:the|pages?|p))*$/;
const AND = /^(?:[+&,/]|and)$/;
/** More pages are no list that anybody has typed on purpose. */
const MAX_RANGE = 1000;

/** The place that a number or a word names, from 0; -1 for "last". */
export function placeOf(word: string): number | undefined {
  if (LAST.test(word)) return -1;
  if (/^\d{1,4}(?:st|nd|rd|th)?$/.test(word)) return Number.parseInt(word, 10) - 1;
  const place = Math.max(NUMBERS.indexOf(word), ORDINALS.indexOf(word));
  return place === -1 ? undefined : place;
}

const range = (first: number, last: number): number[] =>
  last - first > MAX_RANGE ? [] : Array.from({ length: last - first + 1 }, (_, index) => first + index);

/** "Last two" are -2 and -1. */
const lastOnes = (count = ''): number[] => range(-1 - Math.max(0, placeOf(count.toLowerCase()) ?? 0), -1);

/** The pages that some words name, from 0: "3", "second", "2 to 5", "first three"; none for anything else. */
export function pagesOf(words: readonly string[]): number[] {
  const [first = '', ...others] = words.map((word) => word.toLowerCase());
  const last = others.pop();
  // "1+2 are for the parents, 3+4 for us" are two parts.
  if (
    last !== undefined &&
    others.length % 2 === 1 &&
    others.every((word, index) => index % 2 === 1 || AND.test(word))
  ) {
    const places = [first, ...others.filter((_, index) => index % 2 === 1), last].map(placeOf);
    return places.every((place) => place !== undefined && place >= 0) ? (places as number[]) : [];
  }
  const from = FRONT.test(first) ? 0 : placeOf(first);
  if (from === undefined) return [];
  if (last === undefined) return [from];
  const to = placeOf(last) ?? -1;
  const isCount = others.length === 0 && !ORDINALS.includes(last);
  if (isCount && first === 'first') return range(0, to);
  if (isCount && LAST.test(first) && to >= 0) return lastOnes(last);
  return TO.test(others.join(' ')) && from >= 0 && to > from ? range(from, to) : [];
}

/** "All but the first", "not on page 3", "the cover stays clean"; "but only page 3" is none. */
export const isException = (before: string, behind = ''): boolean =>
  /(?:\b(?:not|never|except|without|apart from|other than|but|no(?= \w+ (?:on|from|in) )|(?:are|ca|do|does|is|must|need|should|wo)nt)|n['’]t)(?: (?!only\b|just\b|but\b)\w+){0,3} $/i.test(
    before,
  ) || /^(?: \w+){0,4} (?:clean|free|untouched|without)\b/i.test(behind);

/** The pages that a text leaves out of all: "not on the cover", "all but the last two" */
export const exceptedIn = (text: string): number[] =>
  [...text.matchAll(/\b(?:(?:first|last)(?: \w+)?|cover|front|title(?= page)|(?<=\bpages? )\d+)\b/gi)].flatMap(
    ({ 0: page, index }) => {
      if (!isException(text.slice(0, index), text.slice(index + page.length))) return [];
      const words = page.split(' ');
      const several = pagesOf(words);
      return several.length > 0 ? several : pagesOf(words.slice(0, 1));
    },
  );

/** "1-3, 5" counts from 1, as people do; the other settings count from 0. */
export const rangesOf = (pages: readonly string[], dash = '-'): string => {
  const ranges: [number, number][] = [];
  for (const page of pages.map(Number)) {
    const last = ranges.at(-1);
    if (last?.[1] === page - 1) last[1] = page;
    else ranges.push([page, page]);
  }
  return ranges.map(([first, last]) => (first === last ? `${first + 1}` : `${first + 1}${dash}${last + 1}`)).join(', ');
};
export const pagesIn = (ranges: string): string[] =>
  ranges.split(',').flatMap((part) => {
    const [first = 0, last = first] = part.split('-').map(Number);
    return range(first - 1, last - 1).map(String);
  });

const COUNT = String.raw`\d{1,3}|${NUMBERS.join('|')}`;
const AT_END = new RegExp(
  String.raw`\b(?:last|final) (?<last>${COUNT})(?= (?:pages|sheets|sides)\b|[.,;!?]|$)|(?:\b(?<end>${COUNT}) )?\b(?:pages?|sheets?)(?: [\w&’']+){0,6} (?:at|on|in) the (?:very )?(?:end|back)\b`,
  'i',
);
/** "The last two pages", "3 pages of terms at the end" */
export function endIn(text: string): number[] {
  const { groups } = AT_END.exec(text) ?? {};
  return groups ? lastOnes(groups['last'] ?? groups['end']) : [];
}

/** What is cut, rather than what it is cut into. */
const WHOLE = String.raw`(?:files?|scans?|pdfs?|documents?|booklets?)\b`;
/** "Every page is one employee", "one file per page", "single pages" */
const SINGLE =
  /\b(?:(?:each|every)(?: single)? page|(?:one|an?|1) (?:\w+ )?(?:per|(?:for|on) (?:each|every)) page|(?:single|separate|individual) pages|pages (?:one )?by (?:page|one)|all (?:the )?pages (?:apart|alone|separate\w*)|page by page|(?:one|1|a) page (?:each|(?:(?:as|in|into|to|is|=|per|for) )*(?:an?|one|1|each|every)))\b/gi;
/** "Every 2 pages", "each act is 12 pages", "they always have 4 pages", "in lots of 8", "2 pages each", "2 per tenant" */
const SIZES = new RegExp(
  [
    String.raw`\b(?:every|always(?: has| have)?) (${COUNT})(?:th|rd|nd)?[- ]pages?\b`,
    String.raw`\b(?:each|every|all|one|an?)(?: (?!${WHOLE})[a-z]+){1,5}? (?:is|are|has|have|gets)(?: [a-z]+)? (${COUNT})[- ]pages?\b`,
    String.raw`\beach (?:(?:one )?(?:is|has|with) )?(${COUNT})[- ]pages?\b`,
    String.raw`\b(?:in|into) (?:[a-z]+ )?[a-z]+ of (${COUNT})\b(?! ?[km]b)(?: pages)?`,
    String.raw`\b(?!one\b)(${COUNT}) (?:pages (?:each|apiece|a piece|at a time)|(?:pages )?(?:to an?|per|for (?:each|every)))\b(?! page)`,
  ].join('|'),
  'gi',
);
const PAGES = new RegExp(
  String.raw`(?<!\b(?:first|last|final|other) )\b(${COUNT})[- ]pages?\b(?! (?:\S+ ){0,6}at the (?:end|back))|(?<=\b(?:has|have|always|all) )(\d{1,3})(?=[.,;!]|$)`,
  'gi',
);
/** "They have between 4 and 20 pages" */
const VAGUE = /\b(?:between|about|up to) \d|\d ?(?:-|to|or) ?\d+ pages\b/i;
/** How the question is answered: in a sentence of its own, behind all else. */
const ANSWER = /(?<=^|\. )(\d{1,4}) pages(?=\.|$)/g;

const countsIn = (text: string, counted: RegExp): number[] =>
  [...text.matchAll(counted)].map(([, ...groups]) => {
    const word = groups.find(Boolean)?.toLowerCase() ?? '';
    return Number(word) || NUMBERS.indexOf(word) + 1;
  });

/** How many pages each document has, if a text says so; 0 if they differ. */
export function lengthIn(text: string): number | undefined {
  const answer = countsIn(text, ANSWER).at(-1);
  const [length, ...others] = new Set(countsIn(text, PAGES));
  return answer ?? (others.length > 0 || VAGUE.test(text) ? 0 : length);
}

/** How many pages each part has that documents shall be cut into. */
export function sizeIn(text: string): number | undefined {
  const isSingle = [...text.matchAll(SINGLE)].some(
    ({ index }) => !isException(text.slice(0, index)) && !/\bhalf $/i.test(text.slice(0, index)),
  );
  return isSingle ? 1 : countsIn(text, SIZES)[0];
}

/** Where documents are cut into parts of one size; no parts where nobody knows how many. */
export function cutsIn(text: string, size: number): string[] {
  const rest = text.replace(SIZES, ' ');
  const most = (counts: readonly number[]): number => Math.max(0, ...counts.filter((count) => count > size));
  const parts = Math.max(0, ...countsIn(rest, /\b(\d{1,3}) (?!pages)\p{L}+s\b/giu));
  const length = countsIn(text, ANSWER).at(-1) ?? (VAGUE.test(text) ? 0 : most(countsIn(rest, PAGES)) || parts * size);
  const starts = Array.from({ length: Math.ceil(length / size) }, (_, part) => part * size);
  return starts.map((start) => range(start, Math.min(start + size, length) - 1).join(','));
}
