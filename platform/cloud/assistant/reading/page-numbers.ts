const NUMBERS = 'one two three four five six seven eight nine ten'.split(' ');
const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ');
/** What people call the page on top, and the one that no step finds, since its number differs. */
const [FRONT, LAST] = [/^(?:cover|front|title|frontpage)$/, /^(?:last|final)$/];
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
  if (first === 'first' && others.length === 0) return ORDINALS.includes(last) ? [] : range(0, to);
  return TO.test(others.join(' ')) && from >= 0 && to > from ? range(from, to) : [];
}

/** "All but the first", "not on page 3" */
export const isException = (before: string): boolean =>
  /(?:\b(?:not|never|except|without|apart from|other than|but|no(?= \w+ (?:on|from|in) ))|n['’]t)(?: \w+){0,3} $/i.test(
    before,
  );

export const exceptsPage = (text: string): boolean =>
  [...text.matchAll(/\b(?:first|last|cover|front|title page|pages? \d)/gi)].some(({ index }) =>
    isException(text.slice(0, index)),
  );

/** "Only the cover" */
export const isAlone = (before: string): boolean => /(?<!\bnot )\b(?:only|just) (?:\w+ ){0,5}$/i.test(before);

/** "1-3, 5" counts from 1, as people do; the other settings count from 0. */
export const rangesOf = (pages: readonly string[]): string => {
  const ranges: [number, number][] = [];
  for (const page of pages.map(Number).sort((a, b) => a - b)) {
    const last = ranges.at(-1);
    if (last && last[1] + 1 >= page) last[1] = page;
    else ranges.push([page, page]);
  }
  return ranges.map(([first, last]) => (first === last ? `${first + 1}` : `${first + 1}-${last + 1}`)).join(', ');
};
export const pagesIn = (ranges: string): string[] =>
  ranges.split(',').flatMap((part) => {
    const [first = 0, last = first] = part.split('-').map(Number);
    return range(first - 1, last - 1).map(String);
  });

const COUNT = String.raw`\d{1,2}|${NUMBERS.slice(1).join('|')}`;
/** "Every page is one employee", "always 2 per tenant", "every flat has 2 pages" */
const CUT = new RegExp(
  String.raw`(?<!half )\b(?:(?:one|an?|1) (?:\w+ )?(?:per|(?:for|on) (?:each|every)) page|(?:each|every|one|1|a) page (?:each|(?:(?:as|in|into|to|is|gets|=|per|for) )+(?:its |an? |one |1 |each |every )?\w+)|(?<size>${COUNT}) (?:pages each|(?:pages )?(?:to an?|per|for (?:each|every)))\b(?! page)|(?:every|always)(?: \w+ (?:has|gets))? (?<same>${COUNT}) pages)\b`,
  'i',
);

/** Where documents are cut that have the same number of pages for each part; no parts where nobody knows how many. */
export function cutsIn(text: string): string[] | undefined {
  const { 0: all = '', index = 0, groups } = CUT.exec(text) ?? {};
  if (!all) return undefined;
  const size = (placeOf((groups?.['size'] ?? groups?.['same'] ?? 'one').toLowerCase()) ?? 0) + 1;
  const rest = `${text.slice(0, index)} ${text.slice(index + all.length)}`;
  const most = (counted: RegExp): number =>
    Math.max(0, ...[...rest.matchAll(counted)].map((match) => Number(match[1])));
  const isVague = /\b(?:between|about|up to) \d|\d ?(?:-|to|or) ?\d+ pages\b/i.test(text);
  const total = isVague ? 0 : most(/\b(\d{1,3}) pages?\b/gi) || most(/\b(\d{1,3}) \p{L}+s\b/giu) * size;
  const starts = Array.from({ length: Math.ceil(total / size) }, (_, part) => part * size);
  return starts.map((start) => range(start, Math.min(start + size, total) - 1).join(','));
}
