import type { Draft } from './draft';
import { rowOf } from './steps';
import { ANSWERS } from './topics';

/** A request with more than one reading, and what the person may pick. */
export interface QuestionRow {
  readonly question: string;
  /** Several answers can be right at once. */
  readonly multiple?: true;
  readonly options: readonly QuestionOption[];
  /** What a number means that somebody types instead: "# pages". */
  readonly typed?: string;
}

interface QuestionOption {
  readonly label: string;
  /** The steps that it would add, or another label of the examples. */
  readonly steps: readonly string[];
  /** The same wish in words that leave no doubt. */
  readonly means: string;
}

const option = (label: string, steps = '', means = label): QuestionOption => ({
  label,
  steps: steps.split(' ').filter(Boolean),
  means,
});
const ask = (question: string, ...options: readonly QuestionOption[]): QuestionRow => ({ question, options });

const SEARCHABLE = option('Make text searchable', 'ocr-pdf');
const SMALLER = option('Make files smaller', 'optimize-pdf');
const ONE_FILE = option('Put everything into one file', 'merge-pdfs');
const PASSWORD = option('Lock them with a password', 'protect-pdf');
const NO_PERSONAL_DATA = option('Black out personal information', 'extract-pii redact-pdf');
const CERTAIN_WORDS = option('Black out certain words', 'extract-text-bounding-boxes redact-pdf');

export const REDACT_WHAT = ask(
  'What should be blacked out?',
  { ...NO_PERSONAL_DATA, label: 'Personal information' },
  { ...CERTAIN_WORDS, label: 'Certain words' },
);
export const FROM_WHAT = ask(
  'What kind of files do you want as PDF?',
  option('Word, Excel or PowerPoint', 'office-to-pdf', 'they are office files'),
  option('Photos and other images', 'image-to-pdf', 'they are images'),
  option('Web pages, CSV or RTF', 'misc-to-pdf', 'they are html files'),
);
export const WHICH_PAGES: QuestionRow = {
  ...ask(
    'Which pages? Pick them, or type their numbers.',
    ...['Page 1', 'Page 2', 'Pages 1 and 2'].map((each) => option(each)),
  ),
  typed: 'pages #',
};
/** "Our logo, but not on page 1" */
export const OTHER_PAGES: QuestionRow = {
  ...ask(
    'No step can leave out single pages: it takes all of them, or those whose numbers you name. Which ones?',
    ...['All pages', 'Page 2', 'Pages 2 and 3'].map((each) => option(each)),
  ),
  typed: 'pages #',
};
export const WHICH_NUMBER: QuestionRow = {
  ...ask(
    'Pages go by their numbers here: which number does that page have?',
    ...['Page 2', 'Page 3', 'Page 4', 'Page 5'].map((each) => option(each)),
  ),
  typed: 'pages #',
};
/** Behind Merge, page 2 is another one than before it. */
export const PAGES_OF_WHAT = ask(
  'Are these the pages of each file, or of the merged one?',
  option('Of each file, before they are merged', '', 'of each file'),
  option('Of the merged file', '', 'of the merged file'),
);
export const HOW_MANY_PAGES: QuestionRow = {
  ...ask('How many pages does each document have?', ...['2 pages', '4 pages', '6 pages'].map((each) => option(each))),
  typed: '# pages',
};
export const PASSWORD_FOR_WHAT = ask(
  'What is that password for?',
  option('They have it already: open them with it', 'unprotect-pdf', 'unlock them'),
  option('Lock the results with it', 'protect-pdf', 'lock them'),
);
export const WHO_NEEDS_PASSWORD = ask(
  'Who needs that password?',
  option('Everybody who opens the files', '', ''),
  option('Only who may do more than others', '', 'everybody may open them'),
);
/** For vague requests, and for whoever wasn't understood. */
export const WHAT: QuestionRow = {
  ...ask(
    'What should happen to your documents? Pick any, or say it in other words.',
    ...[SEARCHABLE, SMALLER, ONE_FILE, PASSWORD, NO_PERSONAL_DATA],
    option('Make another kind of file of them', '', 'convert'),
  ),
  multiple: true,
};
export const HOW_KEPT = ask('How should it be kept from others?', PASSWORD, NO_PERSONAL_DATA, CERTAIN_WORDS);
export const INTO_WHAT = ask(
  'What should they become?',
  option('Word files', 'pdf-to-office', 'convert to word'),
  option('Excel files', 'pdf-to-office', 'convert to excel'),
  option('Images', 'pdf-to-image', 'convert to images'),
  option('PDF/A for archiving', 'pdf-to-pdfa', 'archive'),
);

const OTHER = option('Something else');
const REMOVAL = 'Take out “';
export const removalOf = (id: string, draft: Draft): string => `${REMOVAL}${draft.nameOf(id)}”`;
/** What a few words may ask for. */
const WHICH = ask(
  'Do you mean one of these?',
  ...[SEARCHABLE, SMALLER, ONE_FILE, PASSWORD],
  option('Black something out', 'redact-pdf', 'redact them'),
  option('Take off the password that they have', 'unprotect-pdf', 'unlock them'),
  option('Leave pages out', 'delete-pages', 'delete pages'),
  option('Make several files of each', 'split-pdf', 'split them'),
  option('Turn the pages', 'rotate-pdf'),
  option('Put a picture on the pages', 'watermark-pdf', 'add our logo'),
  option('Fix form fields and comments in the page', 'flatten-pdf', 'flatten them'),
  option('Write title or author into the file', 'set-pdf-properties'),
  option('Keep them for an archive', 'pdf-to-pdfa', 'convert to pdf/a'),
  option('Make PDFs of them', 'to-pdf', 'convert to pdf'),
  option('Make Word, Excel or PowerPoint files', 'pdf-to-office', 'convert to office'),
  option('Make images of the pages', 'pdf-to-image'),
  option('Run the workflow', 'run', 'run it'),
  option('Take back what changed last', 'undo', 'undo'),
  OTHER,
);

/** Lets the person choose among the likeliest readings, be they wishes or questions. */
export function chooseAmong(labels: readonly string[], draft: Draft): QuestionRow | undefined {
  const options = [...new Set(labels)].flatMap((label): QuestionOption[] => {
    if (label in ANSWERS) return [option(label)];
    const wishes = WHICH.options.filter(({ steps }) => steps[0] === label);
    if (draft.indexOf(label) === -1) return wishes;
    // The name of a step tells which one shall go.
    const removal = option(removalOf(label, draft));
    return rowOf(label)?.lists ? [...wishes, removal] : [removal];
  });
  return options.length > 0 ? { ...WHICH, options: [...options.slice(0, 4), OTHER] } : undefined;
}

/** Questions whose answers complete the wish that left them open. */
const QUESTIONS = [
  ...[WHICH, HOW_KEPT, INTO_WHAT, WHAT, REDACT_WHAT, FROM_WHAT],
  ...[PASSWORD_FOR_WHAT, WHO_NEEDS_PASSWORD, OTHER_PAGES, WHICH_PAGES, WHICH_NUMBER, HOW_MANY_PAGES, PAGES_OF_WHAT],
];

const NOT_NOW = option('Not now', '', '');
/** Offers what a doubtful request seems to ask for. */
export const DO_THAT = ask('Shall I?', option('Do that', '', ''), NOT_NOW);
export const FIX_LOCKED = ask(
  'Shall I add it?',
  option('Add Unprotect PDF', 'unprotect-pdf', 'unlock the originals'),
  NOT_NOW,
);
const convertFirst = (step: string, files: string): QuestionRow =>
  ask(
    `Shall I convert the ${files} first, and run it again?`,
    option('Convert and run again', step, `convert ${files} to pdf and run it`),
    NOT_NOW,
  );
export const FIX_OFFICE = convertFirst('office-to-pdf', 'Office files');
export const FIX_IMAGES = convertFirst('image-to-pdf', 'images');
export const FIX_MISC = convertFirst('misc-to-pdf', 'HTML files');
export const RUN_AGAIN = ask('Shall I run it again?', option('Run it again', '', 'run it'), NOT_NOW);
export const RESULTS_WHERE = ask(
  'Where should the results go?',
  option('A new folder called “Processed”', '', 'make a new folder for the results and run it'),
  option('A folder that I choose', '', 'I choose the results folder'),
);
const OFFERS = [DO_THAT, FIX_LOCKED, FIX_OFFICE, FIX_IMAGES, FIX_MISC, RUN_AGAIN, RESULTS_WHERE];

/** How people take up what they are offered, instead of pressing its button, and what they add to it. */
const YES =
  /^\W*(?:yes|yeah|yep|yup|sure|ok(?:ay)?|please|do (?:it|that|so)|go ahead|add it|definitely)\b(?:\W+(?:please|pls|plz|thanks|thx|do (?:it|that)))*\W*(?<more>.*)$/is;
const NO = /^\W*(?:no|nah|nope|not now|later|don['’]?t)(?:,? (?:thanks?|thank you|please|thx))?\W*$/i;

/** What is asked for once a question has been answered. */
export interface Asked {
  readonly text: string;
  /** The person has seen what it comes to, and wants it. */
  readonly isAgreed: boolean;
  /** Questions that it answers already. */
  readonly settled: readonly string[];
}

/** "Word -> PDF" is one to the other. */
export const plain = (text: string, isAgreed = false): Asked => ({
  text: text.replace(/ (?:[-=]*>|→) /g, ' to '),
  isAgreed,
  settled: [],
});

/** A wish together with the answer to the question that it left open; one typed in words may speak for itself. */
export function withAnswer(wish: Asked, question: unknown, answers: readonly string[]): Asked {
  const [picked = ''] = answers;
  if (picked in ANSWERS || picked === OTHER.label) return plain(picked);
  if (picked.startsWith(REMOVAL)) return plain(picked, true);
  const completes = QUESTIONS.some((row) => row.question === question);
  const { options = [], typed } = [...OFFERS, ...QUESTIONS].find((row) => row.question === question) ?? {};
  const read = (answer: string): string => (typed && /^\d/.test(answer) ? typed.replace('#', answer) : answer);
  const meant = answers
    .map((answer) => options.find(({ label }) => label === answer)?.means ?? read(answer))
    .join(', ');
  if (completes) return { ...wish, text: `${wish.text}. ${meant}`, settled: [...wish.settled, String(question)] };
  const [first = ''] = answers;
  if (first === NOT_NOW.label || NO.test(first)) return plain('');
  const offered = question === DO_THAT.question ? wish.text : (options[0]?.means ?? '');
  if (first === options[0]?.label) return plain(offered, true);
  const more = YES.exec(first)?.groups?.['more'];
  return more === undefined ? plain(meant, meant !== first) : plain(`${offered}. ${more}`, more === '');
}
