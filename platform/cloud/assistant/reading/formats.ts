import type { Clause } from './clauses';
import { FILE_NAME } from './words';
import type { Word } from './words';

export type FormatKind = 'pdf' | 'office' | 'picture' | 'misc';

export interface Format {
  readonly kind: FormatKind;
  /** The format's value in the steps' settings, where the word names a single format. */
  readonly value?: string;
  /** Whether documents are to become this, rather than being it. */
  readonly wanted: boolean;
  readonly position: number;
  /** Whether the format is named as unwanted, as Word in "PDF, not Word". */
  readonly rejected: boolean;
}

const NAMES: readonly (readonly [kind: FormatKind, value: string | undefined, words: string])[] = [
  ['pdf', undefined, 'pdf pdfs'],
  ['office', 'docx', 'word docx doc docs'],
  ['office', 'xlsx', 'excel xls xlsx spreadsheet spreadsheets workbook workbooks'],
  ['office', 'pptx', 'powerpoint powerpoints ppt pptx slides presentation presentations'],
  ['office', undefined, 'office'],
  ['picture', 'jpeg', 'jpg jpgs jpeg jpegs photo photos foto fotos photograph photographs'],
  ['picture', 'png', 'png pngs'],
  ['picture', undefined, 'image images picture pictures pic pics photographed'],
  ['picture', undefined, 'screenshot screenshots snapshot snapshots tiff tiffs tif gif gifs svg svgs'],
  ['misc', undefined, 'html htm webpage webpages website websites web csv csvs xml rtf eps'],
];
const FORMATS = new Map(
  NAMES.flatMap(([kind, value, words]) => words.split(' ').map((word) => [word, { kind, value }] as const)),
);

const OWNED = 'the this that my our your their these those all his her'.split(' ');
const MAKING = 'make turn create convert want change'.split(' ');
/** "To print the slides" wants no slides. */
const VERBS = 'print add remove read save merge split search shrink redact lock'.split(' ');
/** "I get them as Word files" and "the letters are in Word" tell what they are; "can I have them in Word" doesn't. */
const TOLD =
  /\b(?:(?<!\b(?:can|could|do|if|may) )(?:i|we)(?:['’]ve)? (?:get|got|receive)|['’](?:ve|re)|comes?|came|gave|gives|arrives?|sent|(?:saved|stored|exported|scanned)(?<!\b(?:have|get|be|want|need)\b.{0,30})|(?:we|they|people) (?:\w+ )?(?:keep|write|save|store|send)|(?:keep|write|save|store|send|deliver)s|is|are|were|(?<!\b(?:to|rather|can i|could i|can we|could we) )(?:have|has))\b(?! to\b)/;
const FILES = 'file files doc docs document documents format version versions copy copies page pages'.split(' ');
/** "Pictures of page 1 to 3", "a Word file from this scan". */
const MADE_OF =
  /^(?:(?:files?|documents?) )?(?:out )?(?:of|from) (?:(?:the|my|this) )?(?:(?:first|last) )?(?:\w+ )?(?:pages?|pdfs?|each|every|all|scans?|rest|these|this|it|them)\b/;

/** "The portal only takes PDF." */
const ACCEPTED =
  /\b(?:only|just) (?:takes?|accepts?|reads?|opens?|allows?|wants?|likes?)$|\b(?:takes?|accepts?|reads?|opens?|allows?|wants?) (?:only|just|nothing but)$/;

/** "In Word files" is a place, "in Word format" isn't. */
const HELD_IN = FILES.filter((word) => word !== 'format' && word !== 'version');

/** The formats that a clause speaks of, which may be the whole request. */
export function formatsIn({ words }: Clause, isWhole: boolean): Format[] {
  const plain = words.map(({ text }) => text.toLowerCase().replace(/^.*\./, ''));
  return plain.flatMap((name, position): Format[] => {
    const format = FORMATS.get(name);
    if (!format || !isFormat(words, plain, position)) return [];
    const { kind, value } = format;
    const rejected = /\bnot(?: as| in| to)?$/.test(plain.slice(Math.max(0, position - 2), position).join(' '));
    const isOpen = isWhole && isAlone(words, position) && !isTold(words, plain, position);
    const isNamed = words[position]?.meaning === FILE_NAME;
    const wanted = !rejected && !isNamed && (isOpen || isWanted(words, plain, position));
    return [{ kind, ...(value && { value }), wanted, rejected, position }];
  });
}

/** "The word Falcon" and "on the web" name no format. */
function isFormat(words: readonly Word[], plain: readonly string[], position: number): boolean {
  const [before = '', after = ''] = [plain[position - 1], plain[position + 1]];
  if (['book', 'album'].includes(after)) return false;
  if (plain[position] === 'web') return after.startsWith('page');
  // "Our website" is a place.
  if (plain[position] === 'website')
    return !plain.slice(Math.max(0, position - 2), position).some((word) => ['on', 'for', 'our', 'my'].includes(word));
  if (plain[position]?.startsWith('doc') && plain[position] !== 'docx') return ['to', 'into'].includes(after);
  if (plain[position] === 'office') return FILES.includes(after) || ['to', 'into', 'in'].includes(before);
  if (plain[position] !== 'word') return true;
  const isNamed =
    words[position]?.text === 'Word' && (before !== 'the' || /^\p{Ll}/u.test(words[position + 1]?.text ?? ''));
  return (
    isNamed ||
    FILES.includes(after) ||
    (words[position + 1]?.meaning === 'document' &&
      (before !== 'the' || ['to', 'into', 'as'].includes(plain[position + 2] ?? ''))) ||
    ['to', 'into', 'as', 'in', 'from', 'convert', 'editable', 'become', 'are', 'both'].includes(before)
  );
}

function isWanted(words: readonly Word[], plain: readonly string[], position: number): boolean {
  // "… and Word files to PDF."
  if (
    /^(?:(?:files?|docs?|documents?) )?(?:in)?to (?:an? )?pdf/.test(plain.slice(position + 1, position + 5).join(' '))
  )
    return false;
  // "Please PDF them."
  if (plain[position] === 'pdf' && ['it', 'them', 'these'].includes(plain[position + 1] ?? '')) return true;
  if (/^(?:version|cop(?:y|ies))/.test(plain[position + 1] ?? '')) return !isTold(words, plain, position);
  if (ACCEPTED.test(plain.slice(Math.max(0, position - 4), position).join(' '))) return true;
  if (MADE_OF.test(plain.slice(position + 1, position + 8).join(' '))) return true;
  let isOwned = false;
  // Looks back over "one big searchable …" to the word that decides.
  for (let at = position - 1; at >= Math.max(0, position - 5); at -= 1) {
    const word = plain[at] ?? '';
    const meaning = words[at]?.meaning ?? '';
    if (word === 'as') return !isTold(words, plain, at);
    if (word === 'into' || word === 'be') return true;
    // "Add a logo to the photos."
    if (word === 'to') return !words.slice(0, at).some((each) => each.meaning === 'add');
    if (word === 'in') return !isOwned && !isTold(words, plain, at) && !HELD_IN.includes(plain[position + 1] ?? '');
    if (['from', 'of', 'on', 'with'].includes(word)) return false;
    const isHanded = ['give', 'send'].includes(word);
    if (VERBS.includes(meaning) && !isHanded) return false;
    if (MAKING.includes(meaning) || isHanded)
      return !isOwned && meaning !== 'convert' && !becomesOther(plain, position);
    isOwned ||= OWNED.includes(word);
  }
  return false;
}

/** Whether the words up to a place tell what there is, and wish for nothing. */
const isTold = (words: readonly Word[], plain: readonly string[], end: number): boolean =>
  TOLD.test(plain.slice(Math.max(0, end - 8), end).join(' ')) &&
  !words.slice(Math.max(0, end - 8), end).some(({ meaning, text }) => MAKING.includes(meaning) && text !== 'get');

/** "Excel, please." */
const isAlone = (words: readonly Word[], position: number): boolean =>
  !words.some(({ light, meaning }, at) => at !== position && (!light || meaning === 'document'));

/** "Make photos into a PDF": what follows decides what the photos are. */
function becomesOther(plain: readonly string[], position: number): boolean {
  return plain.slice(position + 1, position + 6).some((word) => ['to', 'into', 'as'].includes(word));
}
