import type { AssistantBlock } from './assistant-request';
import type { Draft } from './draft';
import { rowOf } from './steps';
import { ANSWERS } from './topics';

/** A request with more than one reading, and what the person may pick. */
export interface QuestionRow {
  readonly question: string;
  /** Several answers can be right at once. */
  readonly multiple?: true;
  readonly options: readonly QuestionOption[];
  /** What the numbers mean that somebody types instead; undefined for other words. */
  readonly typed?: (answer: string) => string | undefined;
}

interface QuestionOption {
  readonly label: string;
  /** What it means for certain, by the labels of the examples. */
  readonly means: readonly string[];
  /** What it adds to the wish, as if it had been typed. */
  readonly says: string;
}

const option = (label: string, ...means: readonly string[]): QuestionOption => ({ label, means, says: '' });
/** An answer that names a value: "Pages 1 and 2". */
const words = (label: string, says = label): QuestionOption => ({ label, means: [], says });
const ask = (question: string, ...options: readonly QuestionOption[]): QuestionRow => ({ question, options });

const SEARCHABLE = option('Make text searchable', 'add ocr-pdf');
const SMALLER = option('Make files smaller', 'add optimize-pdf');
const ONE_FILE = option('Put everything into one file', 'add merge-pdfs');
const PASSWORD = option('Lock them with a password', 'add protect-pdf');
const PERSONAL = ['add redact-pdf', 'redact-pdf finder=extract-pii'];
const CERTAIN = ['add redact-pdf', 'redact-pdf finder=extract-text-bounding-boxes'];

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
  typed: (answer) => (/^\d/.test(answer) ? `pages ${answer}` : undefined),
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
/** Offers lengths that can be cut into parts of that size. */
export const howManyPages = (size: number): QuestionRow => ({
  ...ask(
    'How many pages does each document have? Steps go by page numbers, the same in every file. Pick, or type it.',
    ...[2, 3, 4].map((parts) => words(`${parts * size} pages`)),
    words('They differ', ''),
  ),
  // "Between 4 and 9" is no length.
  typed: (answer) => {
    const [length, ...others] = answer.match(/\d+/g) ?? [];
    return others.length > 0 ? '' : length && `${length} pages`;
  },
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

const OTHER = option('Something else');
const removalOf = (name: string): string => `Take out “${name}”`;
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

const isTopic = (text: string): boolean => text in ANSWERS || text === OTHER.label;

/** Lets the person choose among the likeliest readings, be they wishes or questions. */
export function chooseAmong(labels: readonly string[], draft: Draft): QuestionRow | undefined {
  const options = labels.flatMap((label): QuestionOption[] => {
    if (label in ANSWERS) return [option(label)];
    const id = label.replace('remove ', '');
    return label !== id && rowOf(id)
      ? [option(removalOf(draft.nameOf(id)))]
      : WHICH.options.filter(({ means }) => means[0] === label);
  });
  return options.length > 0 ? { ...WHICH, multiple: true, options: [...options.slice(0, 4), OTHER] } : undefined;
}

/** Questions whose answers complete the wish that left them open. */
const QUESTIONS = [
  ...[WHICH, INTO_WHAT, WHAT, REDACT_WHAT, FROM_WHAT],
  ...[WHICH_WAY, WHICH_PAGES, howManyPages(1), PAGES_OF_WHAT, STAY_OR_GO],
];

const NOT_NOW = option('Not now');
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
  words('A folder that I choose', 'Is anything missing?'),
);
const OFFERS = [DO_THAT, FIX_LOCKED, FIX_LOCKED_EARLY, FIX_OFFICE, FIX_IMAGES, FIX_MISC, RUN_AGAIN, RESULTS_WHERE];

/** How people take up what they are offered, instead of pressing its button, and what they add to it. */
const YES =
  /^\W*(?:yes|yeah|yep|yup|sure|ok(?:ay)?|please|do (?:it|that|so)|go ahead|add it|definitely)\b(?:\W+(?:please|pls|plz|thanks|thx|do (?:it|that)))*\W*(?<more>.*)$/is;
const NO = /^\W*(?:no|nah|nope|not now|later|don['’]?t)(?:,? (?:thanks?|thank you|please|thx))?\W*$/i;

/** What is asked for once a question has been answered. */
export interface Asked {
  readonly text: string;
  /** What answers to questions add, such as "6 pages": values alone, which change nothing of what is wanted. */
  readonly details: string;
  /** The person has seen what it comes to, and wants it. */
  readonly isAgreed: boolean;
  /** What they say to an offer has to be shown once more. */
  readonly isReply?: true;
  /** Questions that it answers already. */
  readonly settled: readonly string[];
  /** What was picked, and what was left: no words have to be read for that. */
  readonly picked: readonly string[];
  readonly left: readonly string[];
}

export const sentences = (...all: readonly (string | undefined)[]): string => all.filter(Boolean).join('. ');

/** "Word -> PDF" is one to the other. */
export const plain = (text: string, isAgreed = false, picked: readonly string[] = []): Asked => ({
  text: isTopic(text) ? '' : text.replace(/ (?:[-=]*>|→) /g, ' to '),
  details: '',
  isAgreed,
  settled: [],
  picked: isTopic(text) ? [text] : picked,
  left: [],
});

/** A wish together with the answer to the question that it left open; one typed in words may speak for itself. */
export function withAnswer(
  wish: Asked,
  question: unknown,
  answers: readonly string[],
  blocks: readonly AssistantBlock[],
): Asked {
  const [first = ''] = answers;
  const { options = [], typed } = [...OFFERS, ...QUESTIONS].find((row) => row.question === question) ?? {};
  // These say all by themselves.
  const own = [
    ...blocks.map(({ id, name }) => option(removalOf(name), `remove ${id}`)),
    ...answers.filter(isTopic).map((topic) => option(topic, topic)),
  ];
  const chosen = answers.flatMap((answer) => [...own, ...options].find(({ label }) => label === answer) ?? []);
  const picked = chosen.flatMap(({ means }) => means);
  if (QUESTIONS.some((row) => row.question === question)) {
    const details = answers.map((answer) => chosen.find(({ label }) => label === answer)?.says ?? typed?.(answer));
    const others = answers.filter((_, index) => details[index] === undefined);
    const left = options.flatMap(({ means }) => means).filter((label) => !picked.includes(label));
    const isClear = chosen.length === answers.length && chosen.every((each) => own.includes(each));
    return {
      text: isClear ? '' : sentences(wish.text, ...others),
      details: isClear ? '' : sentences(wish.details, ...details),
      isAgreed: wish.isAgreed,
      settled: [...wish.settled, String(question)],
      picked: [...wish.picked, ...picked],
      left: picked.length > 0 ? [...wish.left, ...left] : wish.left,
    };
  }
  if (first === NOT_NOW.label || NO.test(first)) return plain('');
  const [offer = NOT_NOW] = options;
  const offered = question === DO_THAT.question ? wish : plain(offer.says, true, offer.means);
  if (first === offer.label) return { ...offered, isAgreed: true };
  const more = YES.exec(first)?.groups?.['more'];
  // "Without the logo" is said to what was offered.
  if (more === undefined)
    return question === DO_THAT.question
      ? { ...plain(sentences(wish.text, wish.details, first)), isReply: true }
      : plain(chosen[0]?.says ?? first);
  return { ...offered, text: sentences(offered.text, more), isAgreed: more === '' };
}
