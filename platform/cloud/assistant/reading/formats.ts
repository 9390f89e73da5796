import type { Clause, Word } from './clauses';

type Kind = 'pdf' | 'office' | 'picture' | 'misc';

/** Their names without a plural's "s". */
const NAMES: readonly (readonly [kind: Kind, value: string, words: string])[] = [
  ['pdf', '', 'pdf'],
  ['office', 'docx', 'word docx doc docm'],
  ['office', 'xlsx', 'excel xl xlsx spreadsheet workbook'],
  ['office', 'pptx', 'powerpoint ppt pptx slide'],
  ['office', '', 'office'],
  ['picture', 'jpeg', 'jpg jpeg'],
  ['picture', 'png', 'png'],
  ['picture', '', 'image picture pic photo foto photograph screenshot tiff tif gif svg'],
  ['misc', '', 'html htm web webpage csv xml rtf eps'],
];
const FORMATS = new Map(
  NAMES.flatMap(([kind, value, words]) => words.split(' ').map((word) => [word, { kind, value }] as const)),
);

export interface Format {
  readonly kind: Kind;
  /** For the converting step; empty where the word names several formats. */
  readonly value: string;
  readonly word: Word;
  readonly clause: Clause;
  /** What the documents are to become, what they are, or neither for sure. */
  readonly role: 'target' | 'source' | 'unclear' | 'rejected';
  /** It may as well be what they are. */
  readonly isWeak?: boolean;
}

/** Stands for the format that is being looked at. */
const HERE = '§';
const ADJECTIVES =
  '(?:(?:an?|one|1|single|big|normal|proper|searchable|editable|separate|small|new|real|good|nice|its|own|also) )*';
const TARGET = new RegExp(
  [
    `\\b(?:to|into|as|(?<=\\w )2|become|be) ${ADJECTIVES}${HERE}`,
    `\\bin (?:one|1|a single) (?:\\w+ )?${HERE}`,
    `\\b(?:as|into) an? (?:\\w+ ){0,3}${HERE}`,
    `\\b(?:want|need|like|get|have|make|give|convert|turn|save|export|work|edit|open|use|put)\\w*\\b[^${HERE}]{0,40} in ${ADJECTIVES}${HERE}`,
    `(?:\\b(?:wants?|needs?|make|create|get|produce|prefer|accepts?|takes?|only|give (?:me|us)|send (?:me|us)|can i have) (?:me |us |them |it |some )?)${ADJECTIVES}${HERE}(?! (?:files? )?(?:to|into|as) (?:an? |one )?(?:pdf|word|excel|powerpoint|jpe?g|png)\\b)`,
    `\\b(?:make|turn)\\b[^${HERE}]{0,40} an? ${ADJECTIVES}${HERE}`,
    `\\bpdfs?\\b[^${HERE}]{0,30} (?:in|as) ${HERE}`,
    `\\b(?:means?|meant) ${ADJECTIVES}${HERE}`,
    `${HERE} as (?:the |a )?(?:result|output|format)\\b`,
    `${HERE} (?:files? )?(?:from|of|out of) (?:(?:the|these|those|my|our|this|each|every|all) )*(?:pdfs?|documents?|files?|scans?|pages?|these|those|this|it|them|each)\\b`,
  ].join('|'),
);
const SOURCE = new RegExp(
  `\\b(?:it|they|that|these)['’]?(?:s|re) (?:also |all |just )?${ADJECTIVES}${HERE}|${HERE} (?:too|as well|also|in there|are in|(?:is|are|was)(?:n['’]?t| not) (?:in|there|inside)|(?:is|are) missing)\\b|\\b(?:from|of|the|my|our|these|those|are|is|were|all|some|sent|got|have|in) ${ADJECTIVES}${HERE}(?! out of)|${HERE}(?: \\w+)? (?:to|into|as|in)\\b|\\b(?:mixed|both) ${HERE}`,
);
const REJECTED = new RegExp(
  `\\b(?:not|no|(?:do|ca)n['’]?t|cannot|never|without|instead of|rather than)\\b[^${HERE}]{0,20}${HERE}`,
);
/** "I have it as PNG" tells what there is. */
const TOLD = new RegExp(
  `^(?:we|i|they) (?:\\w+ )?(?:get|receive|got) [^${HERE}]{0,20}${HERE}(?: \\w+)? (?:from|by|via)\\b|^(?!.*\\b(?:can|could|want|need|like)\\b).*\\b(?:have|got|are|is|were|saved|scanned|exported|comes?|came|arrives?|sent)\\b(?: \\w+){0,4} (?:as|in) ${HERE}`,
);
/** "The cash book as Excel" may be what there is. */
const WISH = /\b(?:want|need|like|get|make|give|convert|turn|save|export|send|can|could|please|pls|instead|also)/;

/** The formats that a text speaks of, and whether the documents have them or shall get them. */
export function formatsIn(clauses: readonly Clause[]): Format[] {
  return clauses.flatMap((clause) =>
    clause.words.flatMap((word, position): Format[] => {
      const format = word.term ? undefined : FORMATS.get(word.text.toLowerCase().replace(/s$/, ''));
      if (!format || !isFormat(clause.words, position)) return [];
      const text = clause.words.map((each) => (each === word ? HERE : each.text.toLowerCase())).join(' ');
      // "Lists in Excel. PDF please"
      const isAlone =
        clause === clauses.at(-1) && clause.words.every((each) => each === word || each.weight === 'none');
      const roles = {
        rejected: REJECTED.test(text) || clause.joint === 'instead' || clause.joint === 'except',
        target: !TOLD.test(text) && TARGET.test(text),
        source: SOURCE.test(text) || TOLD.test(text),
      };
      const role =
        (['rejected', 'target', 'source'] as const).find((name) => roles[name]) ?? (isAlone ? 'target' : 'unclear');
      return [{ ...format, word, clause, role, isWeak: isAlone || (!WISH.test(text) && text.includes(`as ${HERE}`)) }];
    }),
  );
}

/** "Find a word", "the word Falcon" and "presentation of the plans" name no format. */
function isFormat(words: readonly Word[], position: number): boolean {
  const [before, own, after] = [-1, 0, 1].map((by) => words[position + by]?.text.toLowerCase() ?? '');
  if (own === 'word') {
    return (
      (words[position + 1]?.term?.kind !== 'words' &&
        !/^(?:the|a|one|another|certain|single|every|each|this|that|any|find|search)$/.test(before ?? '')) ||
      /^(?:from|into|to|in)$/.test(words[position - 2]?.text.toLowerCase() ?? '') ||
      /^(?:files?|docs?|documents?|versions?|format)$/.test(after ?? '')
    );
  }
  if (own === 'words') return false;
  if (own === 'web') return /^pages?$/.test(after ?? '');
  if (own === 'doc') return /^(?:to|into|files?)$/.test(after ?? '');
  return (
    own !== 'office' || /^(?:files?|documents?|docs?|to)$/.test(after ?? '') || /^(?:to|into|in)$/.test(before ?? '')
  );
}
