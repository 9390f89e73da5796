import type { Draft } from './draft';
import { rowOf } from './steps';
import { ANSWERS } from './topics';

/** A request with more than one reading, and what the person may pick. */
export interface QuestionRow {
  readonly question: string;
  /** Several answers can be right at once. */
  readonly multiple?: true;
  readonly options: readonly QuestionOption[];
  /** What the numbers mean that somebody types instead. */
  readonly takes?: keyof typeof TYPED;
}

interface QuestionOption {
  readonly label: string;
  /** What it means for certain, by the labels of the examples. */
  readonly means: readonly string[];
  /** What it adds to the wish, as if it had been typed. */
  readonly says: string;
}

export const option = (label: string, ...means: readonly string[]): QuestionOption => ({ label, means, says: '' });
/** An answer that names a value: "Pages 1 and 2". */
const words = (label: string, says = label): QuestionOption => ({ label, means: [], says });
const ask = (question: string, ...options: readonly QuestionOption[]): QuestionRow => ({ question, options });

const SEARCHABLE = option('Make text searchable', 'add ocr-pdf');
const SMALLER = option('Make files smaller', 'add optimize-pdf');
const ONE_FILE = option('Put everything into one file', 'add merge-pdfs');
const PASSWORD = option('Lock them with a password', 'add protect-pdf');
const PERSONAL = ['add redact-pdf', 'redact-pdf finder=extract-pii'];
const CERTAIN = ['add redact-pdf', 'redact-pdf finder=extract-text-bounding-boxes'];

const DIFFER = /\b(?:differ\w*|depends|var(?:y|ies))\b/i;
/** What a typed answer adds to the wish; undefined for one that says something else. */
export const TYPED = {
  pages: (answer) =>
    /^(?:pages? )?\d+(?:\s*(?:[-–,&+]|and|to)\s*\d+)*$/i.test(answer)
      ? `pages ${answer.replace(/^pages? /i, '')}`
      : undefined,
  // "1 to 12" are as many files.
  size: (answer) => {
    const [, all, size] = /^(?:1 ?(?:-|–|to|till|until) ?(\d+)|(\d+|one)(?: pages?)?(?: each)?)$/i.exec(answer) ?? [];
    if (all) return `one page each. ${all} pages`;
    return size ? `${size} ${/^(?:1|one)$/i.test(size) ? 'page' : 'pages'} each` : DIFFER.test(answer) ? '' : undefined;
  },
  // "Between 4 and 9" is no length.
  length: (answer) =>
    /^(?:(?:they|it|all|each|always|has|have) )*(?:1 ?(?:-|–|to) ?)?(\d+)(?: pages?)?(?: each|, which makes \d+ files)?$/i
      .exec(answer)?.[1]
      ?.concat(' pages') ?? (/\d\D+\d/.test(answer) || DIFFER.test(answer) ? '0 pages' : undefined),
} satisfies Record<string, (answer: string) => string | undefined>;

export const REDACT_WHAT = ask(
  'What should be blacked out?',
  option('Personal information', ...PERSONAL),
  option('Certain words', ...CERTAIN),
);
export const FROM_WHAT = ask(
  'What kind of files do you want as PDF?',
  option('Word, Excel or PowerPoint', 'add office-to-pdf'),
  option('Photos and other images', 'add image-to-pdf'),
  option('Web pages, CSV or RTF', 'add misc-to-pdf'),
  option('They are PDFs already'),
);
export const WHICH_PAGES: QuestionRow = {
  ...ask(
    'Which pages? Steps know them by their numbers alone. Pick them, or type theirs.',
    ...['Page 1', 'Page 2', 'Pages 1 and 2', 'Pages 2 and 3'].map((each) => words(each)),
  ),
  takes: 'pages',
};
/** What most people want of a split: a file for each page, or for each person. */
export const PART_SIZE: QuestionRow = {
  ...ask(
    'How many pages belong together in one new file?',
    words('1 page: each becomes a file', 'one page each'),
    words('2 pages', '2 pages each'),
    words('3 pages', '3 pages each'),
    words('They differ: I’ll name the pages', ''),
  ),
  takes: 'size',
};
/** Nobody wants the same pages gone and in a file of their own. */
export const STAY_OR_GO = ask(
  'Shall only these pages stay, or go?',
  option('Only they stay', 'add split-pdf'),
  option('They go', 'add delete-pages'),
);
export const WHICH_WAY = ask(
  'Which way shall they turn?',
  option('A quarter to the right', 'rotate-pdf amount=90'),
  option('A quarter to the left', 'rotate-pdf amount=270'),
  option('Upside down', 'rotate-pdf amount=180'),
);
/** Behind Merge, page 2 is another one than before it. */
export const PAGES_OF_WHAT = ask(
  'Are these the pages of each file, or of the merged one?',
  words('Of each file, before they are merged', 'of each file'),
  words('Of the merged file', 'of the merged file'),
);
/** Offers lengths that can be cut into parts of that size; "1 page" can't. */
export const howManyPages = (size: number, isCut = false, isAgain = false): QuestionRow => ({
  ...ask(
    isAgain
      ? 'So few? Count all pages that such a file has now, not only those of one part.'
      : 'How many pages does each of your files have now, from its first to its last? Steps go by page numbers, the same in every file. Pick, or type it.',
    ...[2, 3, 4].map((parts) => words(`${parts * size} pages${isCut ? `, which makes ${parts} files` : ''}`)),
    words('They differ', '0 pages'),
  ),
  takes: 'length',
});
/** For vague requests, and for whoever wasn't understood. */
export const WHAT: QuestionRow = {
  ...ask(
    'What should happen to your documents? Pick any, or say it in other words.',
    ...[SEARCHABLE, SMALLER, ONE_FILE, PASSWORD],
    option('Black out personal information', ...PERSONAL),
    option('Make another kind of file of them', 'vague-convert'),
  ),
  multiple: true,
};
export const INTO_WHAT = ask(
  'What should they become?',
  option('Word files', 'add pdf-to-office', 'pdf-to-office to=docx'),
  option('Excel files', 'add pdf-to-office', 'pdf-to-office to=xlsx'),
  option('Images', 'add pdf-to-image'),
  option('PDF/A for archiving', 'add pdf-to-pdfa'),
);

/** A question that can be picked as an answer. */
const topic = (label: string): QuestionOption => option(label, label);
export const OTHER = topic('Something else');
/** What a few words may ask for. */
const WHICH = ask(
  'Do you mean any of these? Pick all that fit.',
  ...[SEARCHABLE, SMALLER, ONE_FILE, PASSWORD],
  option('Black something out', 'add redact-pdf'),
  option('Black out other things', 'change redact-pdf'),
  option('Take off the password that they have', 'add unprotect-pdf'),
  option('Leave pages out', 'add delete-pages'),
  option('Make several files of each', 'add split-pdf'),
  option('Turn the pages', 'add rotate-pdf'),
  option('Put a picture on the pages', 'add watermark-pdf'),
  option('Fix form fields and comments in the page', 'add flatten-pdf'),
  option('Write title or author into the file', 'add set-pdf-properties'),
  option('Keep them for an archive', 'add pdf-to-pdfa'),
  option('Make PDFs of Office files', 'add office-to-pdf'),
  option('Make PDFs of images', 'add image-to-pdf'),
  option('Make PDFs of web pages or tables', 'add misc-to-pdf'),
  option('Make Word, Excel or PowerPoint files', 'add pdf-to-office'),
  option('Make images of the pages', 'add pdf-to-image'),
  option('Run the workflow', 'run'),
  option('Take back what changed last', 'undo'),
);

/** What can be asked by picking its question. */
export const isTopic = (text: string): boolean => text in ANSWERS || text === OTHER.label;

/** Lets the person choose among the likeliest readings, be they wishes or questions. */
export function chooseAmong(labels: readonly string[], draft: Draft): QuestionRow | undefined {
  const options = labels.flatMap((label): QuestionOption[] => {
    if (label in ANSWERS) return [topic(label)];
    const id = label.replace('remove ', '');
    return label !== id && rowOf(id)
      ? [option(`Take out “${draft.nameOf(id)}”`, label)]
      : WHICH.options.filter(({ means }) => means[0] === label);
  });
  return options.length > 0 ? { ...WHICH, multiple: true, options: [...options.slice(0, 4), OTHER] } : undefined;
}

export const NOT_NOW = option('Not now');
/** Offers what a doubtful request seems to ask for. */
export const DO_THAT = ask('Shall I?', option('Do that'), NOT_NOW);
export const FIX_LOCKED = ask('Shall I add it?', option('Add Unprotect PDF', 'add unprotect-pdf'), NOT_NOW);
export const FIX_LOCKED_EARLY = ask(
  'Shall I move it to the end, and run it again?',
  option('Move it and run again', 'sort', 'run'),
  NOT_NOW,
);
const convertFirst = (step: string, files: string): QuestionRow =>
  ask(
    `Shall I convert the ${files} first, and run it again?`,
    option('Convert and run again', `add ${step}`, 'run'),
    NOT_NOW,
  );
export const FIX_OFFICE = convertFirst('office-to-pdf', 'Office files');
export const FIX_IMAGES = convertFirst('image-to-pdf', 'images');
export const FIX_MISC = convertFirst('misc-to-pdf', 'HTML files');
export const RUN_AGAIN = ask('Shall I run it again?', option('Run it again', 'run'), NOT_NOW);
export const RESULTS_WHERE = ask(
  'Where should the results go?',
  option('A new folder called “Processed”', 'results-folder', 'run'),
  option('A folder that I choose', 'Is anything missing?'),
);
