import { languagesIn } from './languages';
import { cutsIn, pagesIn, NUMBERS, ORDINALS, placeOf } from './pages';
import { DATA_KINDS, PERSONAL } from './personal-data';
import { QUOTED } from './quotes';
import { rightsIn } from './rights';
import { namesIn, valuesIn } from './values';

/** What a part of a text gives a step to work with. */
export type TermKind =
  | 'aside'
  | 'author'
  | 'called'
  | 'conformance'
  | 'cut'
  | 'data'
  | 'file'
  | 'keywords'
  | 'key'
  | 'language'
  | 'level'
  | 'limit'
  | 'master'
  | 'name'
  | 'pages'
  | 'rights'
  | 'secret'
  | 'step'
  | 'subject'
  | 'text'
  | 'title'
  | 'words';

export interface Term {
  readonly kind: TermKind;
  /** As the steps' settings have it; empty where the text names something without saying what exactly. */
  readonly value: string;
  readonly start: number;
  readonly end: number;
  /** Something else may be meant. */
  readonly isGuess?: boolean;
  /** "German, not Dutch" names the second to rule it out. */
  readonly isRejected?: boolean;
}

/** A password, whatever it is for. */
export const isSecret = (term?: Term): boolean => ['key', 'master', 'secret'].includes(term?.kind ?? '');

type Row = readonly [kind: TermKind, says: RegExp, value: string | ((match: RegExpExecArray) => string)];

const lower = ([all]: RegExpExecArray): string => all.toLowerCase();

const COUNT = `\\d{1,2}|${NUMBERS.join('|')}`;
const PLACE = `\\d{1,2}(?:st|nd|rd|th)|${ORDINALS.join('|')}|last|final`;
const STEPS = new RegExp(
  `\\bsteps? (?:no\\.? |number |#)?(?:${COUNT})\\b(?:(?:,| and| to)+ (?:step )?(?:${COUNT})\\b(?! of))*`,
  'gi',
);
const stepsIn = ([all]: RegExpExecArray): string =>
  (all.match(new RegExp(`\\b(?:${COUNT})\\b`, 'gi')) ?? []).map(placeOf).join(',');

// The first that fits a place in the text counts. These come before page numbers, the others after them.
const BEFORE_PAGES: readonly Row[] = [
  // Courtesy, and what goes without saying.
  [
    'aside',
    /\bnot the other way(?: a?round)?\b|\b(?:it )?(?:would|['’]d) be (?:so |very |really )?(?:great|nice|good|cool|lovely|perfect|helpful|fantastic|better) (?:if|to)\b|\b(?:capital|upper ?case|small|lower ?case) [a-z]\b(?!['’])|\bif (?:(?:it|that)(?:['’]s| is) )?(?:not too much (?:trouble|work)|possible|ok(?:ay)?|you (?:can|could|don['’]?t mind|have time))\b|\b(?:(?:kind|best|warm) )?regards\b[^\n]*|\b(?:is|are) (?:that|this|it|they) (?:an? problem|ok(?:ay)?|fine|bad|right|correct)\b|\b(?:the )?(?:rest|others?|everything else)\b(?: of \w+ \w+)? (?:(?:can|should|may|must|is|are|was|were) )*(?:stays?|fine|ok(?:ay)?|not|unchanged|remains?|right|good)(?: (?:clean|readable|visible|legible|there|in|as (?:it|they) (?:is|are)|the same|unchanged))?\b/gi,
    '',
  ],
  ['conformance', /\bpdf ?[/-]?a ?-?([123]b)\b/gi, ([, level = '']) => level.toLowerCase()],
  ['text', QUOTED, ({ groups }) => groups?.['double'] ?? groups?.['single'] ?? ''],
  ['file', /\b[\w-]+\.(?:pdf|docx?|xlsx?|pptx?|png|jpe?g|tiff?|gif|svg|html?|csv|rtf|txt)\b/gi, lower],
  ['step', STEPS, stepsIn],
  [
    'step',
    new RegExp(`(?<!\\b(?:be|as|go|to)(?: the)? )\\b(${PLACE}) (?:step|thing)\\b`, 'gi'),
    ([, word = '']) => String(placeOf(word)),
  ],
  // "Contracts are between 4 and 20 pages" says how long they are, not which pages.
  [
    'aside',
    /\b(?:between|about|around|up to|at least|has|have|are|is|with) \d+(?: ?(?:and|to|or|-|–) ?\d+)? pages\b/gi,
    '',
  ],
];
const AFTER_PAGES: readonly Row[] = [
  [
    'limit',
    /\b(?:under|below|less than|(?:no|not) (?:more|bigger|larger|over)(?: than)?|smaller than|at most|max(?:imum)?\.?|up to|within) (?:of )?\d+(?:[.,]\d+)? ?(?:[kmg]b?|megs?|megabytes?)\b|\b\d+(?:[.,]\d+)? ?[kmg]b (?:max(?:imum)?|limit|or less|tops|at most)\b/gi,
    '',
  ],
  // Beside an archive, no class at school.
  ['level', /\b([123]b)\b/gi, ([, level = '']) => level.toLowerCase()],
  ['data', PERSONAL.says, PERSONAL.value],
  ...DATA_KINDS.map(([value, says]): Row => ['data', says, value]),
];

/** Somebody changes their mind while they write. */
const REGRET =
  /(?<=\S.*)\b(?:no,? wait|wait,? no|better not|or no|oops|scratch that|(?<!\b(?:i|would|i['’]d) )forget (?:that|it|all that)|on second thoughts?|actually,? no|sorry,? no|no,? sorry|hang on|i meant?)\b/is;
/** Of these, a step takes one at a time: "German, not Dutch". */
const SINGLE: readonly TermKind[] = ['conformance', 'key', 'language', 'level', 'master', 'secret'];
const NOT = /(?:\b(?:not|instead of|rather than)|n['’]t)(?: (?:the|in|from|an?|\p{L}+))? $/iu;
/** "Not on the first page", "no logo on page 3", but not "no need for page 3" */
const NOT_ON =
  /\b(?:not|never|except|without|apart from|other than|(?:all|every\w*)(?: pages?)? but|no (?!one|need)\w+)(?: (?!needs?\b|wants?\b)[\w'’]+){0,3} $/i;
/** What the steps that stand can take more of. */
export interface Known {
  readonly hasPassword: boolean;
  /** Whether a lock shall come on or off. */
  readonly wantsPassword: boolean;
  readonly hasPages: boolean;
  /** What the steps are called, in their order. */
  readonly names: readonly string[];
}

/** The values in a text, in its order. No two share a place. */
export function termsIn(text: string, { hasPassword, wantsPassword, hasPages, names }: Known): Term[] {
  const terms: Term[] = [];
  const taken = new Uint8Array(text.length + 1);
  const add = (term: Term): void => {
    if (taken.subarray(term.start, term.end).includes(1)) return;
    taken.fill(1, term.start, term.end);
    terms.push(term);
  };
  const read = ([kind, says, value]: Row): void => {
    for (const match of text.matchAll(says)) {
      const found = typeof value === 'string' ? value : value(match);
      add({ kind, value: found, start: match.index, end: match.index + match[0].trimEnd().length });
    }
  };
  for (const [place, name] of names.entries()) {
    const start = text.indexOf(`“${name}”`);
    if (start !== -1) add({ kind: 'step', value: String(place), start, end: start + name.length + 2 });
  }
  cutsIn(text).forEach(add);
  valuesIn(text, hasPassword, wantsPassword).forEach(add);
  rightsIn(text, hasPassword).forEach(add);
  BEFORE_PAGES.forEach(read);
  pagesIn(text, hasPages).forEach(add);
  AFTER_PAGES.forEach(read);
  languagesIn(text).forEach(add);
  namesIn(text).forEach(add);
  const isRejected = ({ kind, start }: Term): boolean =>
    (SINGLE.includes(kind) && NOT.test(text.slice(0, start))) ||
    (kind === 'pages' && NOT_ON.test(text.slice(0, start)));
  // "Pages 3 to 5, no sorry, 3 to 6"
  const regret = REGRET.exec(text)?.index ?? 0;
  const isReplaced = ({ kind, start }: Term): boolean =>
    start < regret && kind !== 'aside' && terms.some((other) => other.kind === kind && other.start > regret);
  return terms
    .filter((term) => !isReplaced(term))
    .map((term) => (isRejected(term) ? { ...term, isRejected: true } : term))
    .sort((a, b) => a.start - b.start);
}
