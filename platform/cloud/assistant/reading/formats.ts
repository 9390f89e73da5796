import { FAINT } from '../certainty';
import { isEveryday, meaningOf } from '../meaning/reader';
import { nearestOf } from './spelling';

/** Names without a plural's "s", by the step that makes PDFs of such files, and by the format's own value there. */
const NAMES: readonly (readonly [from: string, value: string, words: string])[] = [
  ['', 'pdf', 'pdf'],
  ['office-to-pdf', 'docx', 'word docx doc docm'],
  ['office-to-pdf', 'xlsx', 'excel xl xls xlsx spreadsheet workbook'],
  ['office-to-pdf', 'pptx', 'powerpoint ppt pptx slide'],
  ['office-to-pdf', '', 'office'],
  ['image-to-pdf', 'jpeg', 'jpg jpeg'],
  ['image-to-pdf', 'png', 'png'],
  [
    'image-to-pdf',
    '',
    'image picture pic snap photo foto photograph photographed fotographed screenshot tiff tif gif svg',
  ],
  ['misc-to-pdf', '', 'html htm webpage csv xml rtf eps'],
];
const FORMATS = new Map(
  NAMES.flatMap(([from, value, words]) => words.split(' ').map((word) => [word, { from, value }] as const)),
);
const MISSPELT = ['excel', 'powerpoint', 'spreadsheet', 'picture', 'photograph', 'photographed'];

export interface Format {
  /** The step that makes PDFs of such files; empty for PDFs themselves. */
  readonly from: string;
  /** For the step that makes such files of PDFs; empty where the word names several formats. */
  readonly value: string;
  /** Whether the documents shall become that, and aren't it already. */
  readonly isAim: boolean;
}

/** "Find a word", "the office", "our logo is a PNG" and "two photos per page" name no format, nor does "Excel, not Word". */
const OTHERS =
  /\b(?:not|instead of|rather than|no|per) (?:an? |in |as )?\p{L}+|\b(?:the|a|one|each|every|any|this|that|certain|find|search) words?\b(?! (?:file|doc|version|format))|\b(?:logo|stamp|seal|watermark)(?: \p{L}+){0,3} (?:png|jpe?g|svg|picture|image)\b|\bword count\b|\bwords\b|\boffice\b(?! (?:files?|documents?|docs?)\b)|\bpdf ?[/-]?a\b|\b[\w-]+\.(?:png|jpe?g|svg|gif)\b/giu;

/** How much what stands in front of a format in its clause speaks for an aim, above 0, or for what there is. */
const SIGNS: readonly (readonly [weight: number, says: RegExp])[] = [
  [4, /(?:\b(?:to|into|as|back to|back into)|[-=]>|→|>)(?: (?:an?|one|single|proper|normal|separate))*\s*$/i],
  [1, /\bin(?: an?)?\s*$/i],
  [
    2,
    /\b(?:wants?|needs?|make|convert|turn|create|export|like|prefers?|accepts?|takes|eats|should|must|can|could|get me|give me)\b/i,
  ],
  [
    -5,
    /\b(?:is|are|was|were|r|com(?:es?|ing)|came|arrives?|sends?|sent|gets?|got|has|have|had|does|(?<!\bto )write|makes|made|took|saved|exported|they['’]?re|it['’]?s an?|gives?(?! me an?\b))\b[^@]*$/i,
  ],
  [-6, /\b(?:from|out of|of|instead of|than)(?: (?:the|my|our|an?|these|those|\d+))?\s*$/i],
  [-2, /\b(?:the|this|these|those|my|our|some|\d+)(?: \p{L}+)?\s*$/iu],
];
/** "Word?", "Excel would be good" */
const ASKED_FOR = /^s?(?:\?| (?:please|pls|would|is (?:better|fine|enough)))/i;

/** How much likelier one must be than the other. */
const CLEARLY = 30;
/** What no step reads, by its name or its ending. */
const UNREADABLE =
  /\b(?:dwg|dxf|stl|idml|indd|psd|hei[cf]|dcm|dicom|msg|eml|od[tsp]|epub|vsdx?|webp|bmp|tex|djvu|txt|mp[34]s?|videos?)\b/i;
export const hasUnreadable = (text: string): boolean =>
  UNREADABLE.test(text) ||
  [...text.matchAll(/(?<![\p{L}\d])[\w-]*\.(\p{Ll}{3,4})\b(?![.@/])/gu)].some(
    ([, ending = '']) => !FORMATS.has(ending) && !isEveryday(ending),
  );

/** Whether PDFs or Office files are wanted, where the learned sentences leave no doubt. */
function learnedAim(text: string): string | undefined {
  const ways = meaningOf(text, () => false).readings.filter(({ label }) => ['to-pdf', 'pdf-to-office'].includes(label));
  const [best, other] = ways;
  return best && other && best.chance > FAINT && best.chance > CLEARLY * other.chance ? best.label : undefined;
}

export function formatsIn(text: string): Format[] {
  const aim = learnedAim(text);
  const plain = text.replace(OTHERS, (all) => ' '.repeat(all.length));
  return [...plain.matchAll(/\p{L}+/gu)].flatMap(({ 0: typed, index }) => {
    const word = typed.toLowerCase().replace(/s$/, '');
    const format = FORMATS.get(word) ?? FORMATS.get(nearestOf(MISSPELT, word) ?? '');
    if (!format) return [];
    const isPdf = format.value === 'pdf';
    // "Letter.docx" is there.
    if (/[\w-]\.$/.test(plain.slice(0, index))) return { ...format, isAim: false };
    if (aim && (isPdf || format.from === 'office-to-pdf')) return { ...format, isAim: isPdf === (aim === 'to-pdf') };
    const before = plain
      .slice(0, index)
      .replace(/^.*(?:[.,;:!?\n]|\b(?:and(?! (?:as|an?)\b)|but|so|then)\b)(?=\s)/s, '');
    const weight = SIGNS.reduce(
      (sum, [own, says]) => sum + (says.test(before) ? own : 0),
      ASKED_FOR.test(plain.slice(index + typed.length)) ? 2 : 0,
    );
    // "In a PDF" may as well tell where something stands.
    return { ...format, isAim: weight > (isPdf ? 1 : 0) };
  });
}
