export const NUMBERS = 'one two three four five six seven eight nine ten eleven twelve'.split(' ');
export const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth'.split(' ');

/** "The first and third page", but not "a second file". */
const OF_PAGES = new RegExp(
  `\\b(?:${ORDINALS.join('|')})\\b(?=(?: (?:and|or|to) \\w{3,8}| \\d{1,3}| (?:${NUMBERS.join('|')}))? (?:pages?|sheets?)\\b)`,
  'g',
);

/** "All pages except the first", "but the first two". */
const BUT_SOME = new RegExp(
  `\\b(?:except|but) the (?:${ORDINALS.join('|')})( (?:${NUMBERS.join('|')}|\\d+))?\\b(?! (?:\\w+ )?(?:pages?|sheets?)\\b)`,
  'g',
);

/** "Page two", "pages two to four" and "three pages". */
const BY_PAGES = new RegExp(
  `(?<=\\b(?:pages?|sheets?) (?:\\w{1,7} (?:and|to|or|through|till) )?)(?:${NUMBERS.join('|')})\\b|\\b(?:${NUMBERS.join('|')})(?= (?:pages|sheets)\\b)`,
  'g',
);

/** A longer range is no range of pages. */
const MAX_RANGE = 2000;

// Digits with a unit or a letter count something else.
const RANGE =
  /(?<![\p{L}\d.#-])(\d{1,4})(?:st|nd|rd|th)?(?:(?:\s?[-–—]\s?|\s(?:to|until|till|through|thru)\s)(\d{1,4}))?(?!\d|\.\d|\s?(?:%|°|[kmg]b\b|deg|dpi|years?|copies|files|documents|minutes|times|parts|pieces)|\p{L})/giu;

const ITEM = '\\d{1,4}(?:st|nd|rd|th)?(?: ?[-–—] ?\\d{1,4}| (?:to|until|till|through|thru) \\d{1,4})?';
const LIST = `${ITEM}(?:(?:, ?(?:and |or )?| (?:and|or|&) )${ITEM})*`;
/** "Pages 3, 5 and 7", "the 1st and 3rd page". */
const NAMED_PAGES = new RegExp(`\\b(?:pages?|sheets?)(?: number)? (${LIST})|\\b(${LIST}) (?:pages?|sheets?)\\b`, 'g');

/** Lists of pages as a text names them: "1-3 and 5" are two. Counted from 0, as the steps want them. */
export const pageGroupsIn = (text: string): number[][] => groupsIn(inDigits(text));

/** Only what is called a page: "page 1 of these 5 letters" is one. */
export function pagesIn(text: string): number[] {
  const lists = [...inDigits(text).matchAll(NAMED_PAGES)].map(([, after, before]) => after ?? before ?? '');
  return [...new Set(groupsIn(lists.join('; ')).flat())];
}

function inDigits(text: string): string {
  return (
    text
      .toLowerCase()
      .replace(/\bsteps? \d+/g, '')
      .replace(/\bpg(?=s?\b)/g, 'page')
      .replace(/\bevery (?:second|third|other) pages?/g, '')
      .replace(/(?<=\b(?:delete|remove) )(?=\d+ instead\b)/g, 'page ')
      .replace(/\b(and|or|to) the (?=\w+ (?:page|sheet))/g, '$1 ')
      // "Page 5, not page 2."
      .replace(/\bnot (?:the (?:\w+ )?)?pages?\b[^,.;]*/g, '')
      .replace(/\b(?:cover|title|front)(?: (?:page|sheet)s?)?\b/g, 'page 1')
      .replace(BUT_SOME, (words, count?: string) => `${words} page${count ? 's' : ''}`)
      .replace(OF_PAGES, (word) => String(ORDINALS.indexOf(word) + 1))
      .replace(BY_PAGES, (word) => String(NUMBERS.indexOf(word) + 1))
      // "The first 3 pages" and "3 pages at the start" are 1 to 3; other "3 pages" may be any.
      .replace(/\b1(?:st)? (\d{1,3}) (?:pages|sheets)/g, 'page 1-$1;')
      .replace(/\b(\d{1,3}) (?:pages|sheets)\b(?=[^.]{0,30}\b(?:start|beginning|front)\b)/g, 'page 1-$1;')
      .replace(/(?<![-–,;\d] ?|\bto |\band |\bor )\b\d{1,4} (?:pages|sheets)\b/g, '')
  );
}

function groupsIn(plain: string): number[][] {
  return [...plain.matchAll(RANGE)].flatMap(([, from, to]) => {
    const first = Number(from) - 1;
    const count = Number(to ?? from) - first;
    return first < 0 || count < 1 || count > MAX_RANGE ? [] : [Array.from({ length: count }, (_, i) => first + i)];
  });
}

/** Whether a text speaks of pages that only a look into a document could find. */
export const namesUnknownPages = (text: string): boolean =>
  /\b(?:last|blank|empty|even|odd|landscape|portrait|every (?:other|second|third)|duplicate)\b[\s\p{L}\d]{0,12}\b(?:pages?|sheets?)\b/iu.test(
    text,
  );
