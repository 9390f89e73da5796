import { NO, YES, placesPicked } from './spoken-answer';

/** A request with more than one reading, and what the person may pick. */
export interface QuestionRow {
  readonly says?: string;
  readonly question: string;
  /** Several answers can be right at once. */
  readonly multiple?: true;
  /** Has to be asked even when the rest of the request is clear. */
  readonly isPressing?: true;
  /** The answer goes before the words that left it open, since they say more. */
  readonly goesBefore?: true;
  readonly options: readonly QuestionOption[];
}

interface QuestionOption {
  readonly label: string;
  /** The blocks that it would add. */
  readonly steps?: readonly string[];
  /** The same wish in words that leave no doubt; they take the place of the vague ones. */
  readonly means: string;
}

/** A question, and which part of the request left it open. */
export type Open = { readonly question: QuestionRow; readonly start: number; readonly end: number } | undefined;

const SEARCHABLE = { label: 'Make text searchable', steps: ['ocr-pdf'], means: 'make them searchable' };
const SMALLER = { label: 'Make files smaller', steps: ['optimize-pdf'], means: 'make them smaller' };
const ONE_FILE = { label: 'Put everything into one file', steps: ['merge-pdfs'], means: 'merge them' };
const PASSWORD = { label: 'Add a password', steps: ['protect-pdf'], means: 'add a password' };
const NO_PERSONAL_DATA = {
  label: 'Remove personal information',
  steps: ['extract-pii', 'redact-pdf'],
  means: 'redact personal information',
};
const UPRIGHT = { label: 'Turn pages the right way up', steps: ['rotate-pdf'], means: 'rotate them' };

const TO_SHARE: QuestionRow = {
  says: `
    send|share|publish|mail|submit|deliver document; want send|share|mail|publish; run send|share; convert for sharing`,
  question: 'What should happen before they go out? Pick any.',
  multiple: true,
  options: [SMALLER, ONE_FILE, NO_PERSONAL_DATA, PASSWORD],
};

const TO_TIDY: QuestionRow = {
  says: '^change$; tidy; do something; mess; sort out; good look; look good|better; ready',
  question: 'What should happen to your documents? Pick any.',
  multiple: true,
  options: [SEARCHABLE, SMALLER, NO_PERSONAL_DATA, UPRIGHT],
};

export const FROM_WHAT: QuestionRow = {
  question: 'What kind of files do you want as PDF?',
  isPressing: true,
  options: [
    { label: 'Word, Excel or PowerPoint', steps: ['office-to-pdf'], means: 'convert office files to pdf' },
    { label: 'Photos and other images', steps: ['image-to-pdf'], means: 'convert images to pdf' },
    { label: 'Web pages, CSV or RTF', steps: ['misc-to-pdf'], means: 'convert html files to pdf' },
  ],
};

const TO_WHAT: QuestionRow = {
  says: 'convert; change * format; another|different format',
  question: 'What should they become?',
  options: [
    { label: 'Word files', steps: ['pdf-to-office'], means: 'convert them to word' },
    { label: 'Excel files', steps: ['pdf-to-office'], means: 'convert them to excel' },
    { label: 'Images', steps: ['pdf-to-image'], means: 'convert them to images' },
    { label: 'PDF/A for archiving', steps: ['pdf-to-pdfa'], means: 'convert them to PDF/A' },
  ],
};

export const REDACT_WHAT: QuestionRow = {
  question: 'What should be blacked out?',
  options: [
    { label: 'Personal information', steps: ['extract-pii', 'redact-pdf'], means: 'redact personal information' },
    { label: 'Certain words', steps: ['extract-text-bounding-boxes', 'redact-pdf'], means: 'redact certain words' },
  ],
};

const TO_EDIT: QuestionRow = {
  says: 'i|we cannot change; want * change$; want * change * text',
  question: 'How do you want to change them?',
  options: [
    { label: 'In Word', steps: ['pdf-to-office'], means: 'convert them to word' },
    { label: 'As PDF: they are locked', steps: ['unprotect-pdf'], means: 'unlock them' },
  ],
};

const CUT_HOW: QuestionRow = {
  says: 'cut * page|cover',
  question: 'What should happen to these pages?',
  isPressing: true,
  goesBefore: true,
  options: [
    { label: 'Delete them', steps: ['delete-pages'], means: 'delete' },
    { label: 'Save them as a file of their own', steps: ['split-pdf'], means: 'extract' },
  ],
};

const PASSWORD_HOW: QuestionRow = {
  says: 'password',
  question: 'What should happen with the password?',
  options: [PASSWORD, { label: 'Take the password off', steps: ['unprotect-pdf'], means: 'unlock them' }],
};

const HIDE_HOW: QuestionRow = {
  says: `
    nobody|people not|cannot read; nobody * read; forbid * read; keep * secret; secret; safe; be secure; make secure;
    security; lock privacy|clients|customers|people|identity`,
  question: 'How should it be kept from others?',
  options: [
    { ...PASSWORD, label: 'Lock the documents with a password' },
    { ...NO_PERSONAL_DATA, label: 'Black out personal information' },
    {
      label: 'Black out certain words',
      steps: ['extract-text-bounding-boxes', 'redact-pdf'],
      means: 'redact certain words',
    },
  ],
};

/** For a password where one step opens the documents and another locks them. */
export const PASSWORD_OF_WHICH: QuestionRow = {
  question: 'Which password is that?',
  options: [
    { label: 'The one that opens them now', steps: ['unprotect-pdf'], means: 'unlock them' },
    { label: 'The new one', steps: ['protect-pdf'], means: 'lock them' },
  ],
};

/** For a password of documents that have rights, which take one of their own. */
export const PASSWORD_FOR_WHAT: QuestionRow = {
  question: 'What is that password for?',
  options: [
    { label: 'Opening the documents', means: 'for opening' },
    { label: 'Lifting what is forbidden', means: 'for the owner' },
  ],
};

/** Asks which step is meant, where several have the name that somebody uses. */
export const whichStep = (id: string, places: readonly number[]): QuestionRow => ({
  question: 'Which of these steps do you mean?',
  multiple: true,
  options: places.map((place) => ({ label: `Step ${place + 1}`, steps: [id], means: `step ${place + 1}` })),
});

export const NOT_NOW = { label: 'Not now', means: 'not now' };

export const FIX_LOCKED: QuestionRow = {
  question: 'Shall I add it?',
  options: [{ label: 'Add Unprotect PDF', steps: ['unprotect-pdf'], means: 'unlock them' }, NOT_NOW],
};

const convertFirst = (step: string, files: string): QuestionRow => ({
  question: `Shall I convert the ${files} first, and run it again?`,
  options: [{ label: 'Convert and run again', steps: [step], means: `convert ${files} to pdf and run it` }, NOT_NOW],
});
export const FIX_OFFICE = convertFirst('office-to-pdf', 'Office files');
export const FIX_IMAGES = convertFirst('image-to-pdf', 'images');
export const FIX_MISC = convertFirst('misc-to-pdf', 'HTML files');

export const EMPTY_IT: QuestionRow = {
  question: 'That takes out all steps of this workflow. Shall I?',
  options: [{ label: 'Take them out', means: '' }, NOT_NOW],
};

export const RUN_AGAIN: QuestionRow = {
  question: 'Shall I run it again?',
  options: [{ label: 'Run it again', means: 'run it' }, NOT_NOW],
};

export const RESULTS_WHERE: QuestionRow = {
  question: 'Where should the results go?',
  options: [
    { label: 'A new folder called “Processed”', means: 'save the results in a new folder and run it' },
    { label: 'A folder that I choose', means: 'change the results folder' },
  ],
};

/** Questions that a vague request leaves open. */
export const QUESTIONS: readonly QuestionRow[] = [CUT_HOW, HIDE_HOW, PASSWORD_HOW, TO_SHARE, TO_TIDY, TO_WHAT, TO_EDIT];

const ON_DETAILS = [FROM_WHAT, REDACT_WHAT, PASSWORD_OF_WHICH, PASSWORD_FOR_WHAT];
const OFFERS = [FIX_LOCKED, FIX_OFFICE, FIX_IMAGES, FIX_MISC, EMPTY_IT, RUN_AGAIN, RESULTS_WHERE];
const ALL = [...QUESTIONS, ...ON_DETAILS, ...OFFERS];

/** The wish behind an answer; one that the person typed may name an option, or speak for itself. */
export function meaningOfAnswer(question: unknown, answer: string): string {
  const { options = [] } = ALL.find((each) => each.question === question) ?? {};
  const picked = options.find(({ label }) => label === answer);
  if (picked) return picked.means;
  const named = placesPicked(answer, options.length).flatMap((place) => options[place]?.means ?? []);
  if (named.length > 0) return named.join(', ');
  const [offer] = options;
  if (!offer || !options.includes(NOT_NOW)) return answer;
  // "Yes, their password is Elm-4" says more than yes.
  return YES.test(answer) ? `${offer.means}, ${answer}` : NO.test(answer) ? NOT_NOW.means : answer;
}
