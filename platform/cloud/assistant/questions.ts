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
  /** The blocks that it would add. */
  readonly steps?: readonly string[];
  /** The same wish in words that leave no doubt. */
  readonly means: string;
}

const SEARCHABLE = { label: 'Make text searchable', steps: ['ocr-pdf'], means: 'make them searchable' };
const SMALLER = { label: 'Make files smaller', steps: ['optimize-pdf'], means: 'make them smaller' };
const ONE_FILE = { label: 'Put everything into one file', steps: ['merge-pdfs'], means: 'merge them' };
const PASSWORD = { label: 'Lock them with a password', steps: ['protect-pdf'], means: 'lock them' };
const NO_PERSONAL_DATA = {
  label: 'Black out personal information',
  steps: ['extract-pii', 'redact-pdf'],
  means: 'redact personal information',
};
const CERTAIN_WORDS = {
  label: 'Black out certain words',
  steps: ['extract-text-bounding-boxes', 'redact-pdf'],
  means: 'redact certain words',
};

export const REDACT_WHAT: QuestionRow = {
  question: 'What should be blacked out?',
  options: [
    { ...NO_PERSONAL_DATA, label: 'Personal information' },
    { ...CERTAIN_WORDS, label: 'Certain words' },
  ],
};

export const FROM_WHAT: QuestionRow = {
  question: 'What kind of files do you want as PDF?',
  options: [
    { label: 'Word, Excel or PowerPoint', steps: ['office-to-pdf'], means: 'they are office files' },
    { label: 'Photos and other images', steps: ['image-to-pdf'], means: 'they are images' },
    { label: 'Web pages, CSV or RTF', steps: ['misc-to-pdf'], means: 'they are html files' },
  ],
};

const pages = (...means: readonly string[]): QuestionOption[] =>
  means.map((text) => ({ label: text.charAt(0).toUpperCase() + text.slice(1), means: text }));

export const WHICH_PAGES: QuestionRow = {
  question: 'Which pages? Pick them, or type their numbers.',
  options: pages('page 1', 'page 2', 'pages 1 and 2'),
  typed: 'pages #',
};
export const WHICH_NUMBER: QuestionRow = {
  question: 'Pages go by their numbers here: which number does that page have?',
  options: pages('page 2', 'page 3', 'page 4', 'page 5'),
  typed: 'pages #',
};
export const HOW_MANY_PAGES: QuestionRow = {
  question: 'How many pages does each document have?',
  options: pages('2 pages', '4 pages', '6 pages', '10 pages'),
  typed: '# pages',
};

export const PASSWORD_FOR_WHAT: QuestionRow = {
  question: 'What is that password for?',
  options: [
    { label: 'They have it already: open them with it', steps: ['unprotect-pdf'], means: 'unlock them' },
    { label: 'Lock the results with it', steps: ['protect-pdf'], means: 'lock them' },
  ],
};

/** For vague requests, and for whoever wasn't understood. */
export const WHAT: QuestionRow = {
  question: 'What should happen to your documents? Pick any, or say it in other words.',
  multiple: true,
  options: [
    SEARCHABLE,
    SMALLER,
    ONE_FILE,
    PASSWORD,
    NO_PERSONAL_DATA,
    { label: 'Make another kind of file of them', means: 'convert' },
  ],
};

export const HOW_KEPT: QuestionRow = {
  question: 'How should it be kept from others?',
  options: [PASSWORD, NO_PERSONAL_DATA, CERTAIN_WORDS],
};
export const INTO_WHAT: QuestionRow = {
  question: 'What should they become?',
  options: [
    { label: 'Word files', steps: ['pdf-to-office'], means: 'convert to word' },
    { label: 'Excel files', steps: ['pdf-to-office'], means: 'convert to excel' },
    { label: 'Images', steps: ['pdf-to-image'], means: 'convert to images' },
    { label: 'PDF/A for archiving', steps: ['pdf-to-pdfa'], means: 'archive' },
  ],
};

/** What a few words may ask for, by the labels of the examples, and the same in words that leave no doubt. */
const READINGS: Readonly<Record<string, QuestionOption>> = {
  'ocr-pdf': SEARCHABLE,
  'optimize-pdf': SMALLER,
  'merge-pdfs': ONE_FILE,
  'protect-pdf': PASSWORD,
  'redact-pdf': { label: 'Black something out', steps: ['redact-pdf'], means: 'redact them' },
  'unprotect-pdf': { label: 'Take off the password that they have', steps: ['unprotect-pdf'], means: 'unlock them' },
  'delete-pages': { label: 'Leave pages out', steps: ['delete-pages'], means: 'delete pages' },
  'split-pdf': { label: 'Make several files of each', steps: ['split-pdf'], means: 'split them' },
  'rotate-pdf': { label: 'Turn the pages', steps: ['rotate-pdf'], means: 'rotate them' },
  'watermark-pdf': { label: 'Put a picture on the pages', steps: ['watermark-pdf'], means: 'add our logo' },
  'flatten-pdf': { label: 'Fix form fields and comments in the page', steps: ['flatten-pdf'], means: 'flatten them' },
  'set-pdf-properties': {
    label: 'Write title or author into the file',
    steps: ['set-pdf-properties'],
    means: 'set the title',
  },
  'pdf-to-pdfa': { label: 'Keep them for an archive', steps: ['pdf-to-pdfa'], means: 'convert to pdf/a' },
  'to-pdf': { label: 'Make PDFs of them', means: 'convert to pdf' },
  'pdf-to-office': {
    label: 'Make Word, Excel or PowerPoint files',
    steps: ['pdf-to-office'],
    means: 'convert to office',
  },
  'pdf-to-image': { label: 'Make images of the pages', steps: ['pdf-to-image'], means: 'convert to images' },
  run: { label: 'Run the workflow', means: 'run it' },
  undo: { label: 'Take back what changed last', means: 'undo' },
};

const OTHER = { label: 'Something else', means: '' };
const WHICH: QuestionRow = {
  question: 'Which of these do you mean?',
  options: [...Object.values(READINGS), OTHER],
};

/** What somebody may want to know who is angry, or at a loss. */
const AT_A_LOSS = ['How did the run go?', 'What do the steps do?', 'Can I undo a change?', 'Who else can help me?'];

/** Lets the person choose among the likeliest readings, be they wishes or questions. */
export function chooseAmong(labels: readonly string[], draft: Draft): QuestionRow {
  // A single one is no choice.
  const offered = new Set(labels).size < 2 && draft.length > 0 ? [...labels, ...AT_A_LOSS] : labels;
  const options = [...new Set(offered)].flatMap((label): QuestionOption | readonly QuestionOption[] => {
    if (label in ANSWERS) return { label, means: label };
    const option = READINGS[label] ?? [];
    // The name of a step tells which one shall go.
    const removal = { label: `Take out “${draft.nameOf(label)}”`, means: '' };
    if (draft.indexOf(label) === -1) return option;
    return rowOf(label)?.lists ? [option, removal].flat() : removal;
  });
  return options.length > 1 ? { ...WHICH, options: [...options.slice(0, 4), OTHER] } : WHAT;
}

/** Questions whose answers complete the wish that left them open. */
const QUESTIONS: readonly QuestionRow[] = [
  WHICH,
  HOW_KEPT,
  INTO_WHAT,
  WHAT,
  REDACT_WHAT,
  FROM_WHAT,
  PASSWORD_FOR_WHAT,
  WHICH_PAGES,
  WHICH_NUMBER,
  HOW_MANY_PAGES,
];

const NOT_NOW = { label: 'Not now', means: '' };

/** Offers what a doubtful request seems to ask for. */
export const DO_THAT: QuestionRow = { question: 'Shall I?', options: [{ label: 'Do that', means: '' }, NOT_NOW] };

export const FIX_LOCKED: QuestionRow = {
  question: 'Shall I add it?',
  options: [{ label: 'Add Unprotect PDF', steps: ['unprotect-pdf'], means: 'unlock the originals' }, NOT_NOW],
};

const convertFirst = (step: string, files: string): QuestionRow => ({
  question: `Shall I convert the ${files} first, and run it again?`,
  options: [{ label: 'Convert and run again', steps: [step], means: `convert ${files} to pdf and run it` }, NOT_NOW],
});
export const FIX_OFFICE = convertFirst('office-to-pdf', 'Office files');
export const FIX_IMAGES = convertFirst('image-to-pdf', 'images');
export const FIX_MISC = convertFirst('misc-to-pdf', 'HTML files');

export const RUN_AGAIN: QuestionRow = {
  question: 'Shall I run it again?',
  options: [{ label: 'Run it again', means: 'run it' }, NOT_NOW],
};

export const RESULTS_WHERE: QuestionRow = {
  question: 'Where should the results go?',
  options: [
    { label: 'A new folder called “Processed”', means: 'make a new folder for the results and run it' },
    { label: 'A folder that I choose', means: 'I choose the results folder' },
  ],
};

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
  const [topic = ''] = answers;
  if (topic in ANSWERS) return plain(topic);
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
