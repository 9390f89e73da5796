/*
 * Turns what is known of a run into an explanation that a person can act on. Complaints come from
 * two places, the lines quoted in the question and the run's log or events, and explainRun puts
 * them in one list. It narrows them to the files that the question names, looks up each message in
 * the ordered PROBLEMS table, and groups files that share an explanation. The first remedy found
 * goes along with the text.
 */
import { recordsIn } from './assistant-request';
import { FIX_IMAGES, FIX_LOCKED, FIX_MISC, FIX_OFFICE, RUN_AGAIN } from './questions';
import type { QuestionRow } from './questions';

/**
 * Texts in the table start in lower case because “a.pdf: ” usually comes before them; explainRun
 * capitalises the first letter where no file is known.
 */
const ONLY_PDFS = 'the step takes only PDFs. Convert it first.';
/**
 * The row with this text carries no fix, unlike the rows for Office files, images and markup above
 * it.
 */
const OTHER_KIND =
  'of a kind that the step can’t work with. Save it as PDF in the program that it comes from, then run it again.';

/** Why a file didn't go through, told by the words of a run's messages and titles; the first that fits counts. */
const PROBLEMS: readonly (readonly [says: RegExp, text: string, fix?: QuestionRow])[] = [
  [/unprotect pdf has no password/i, 'locked, and “Unprotect PDF” has no password yet: type it in its settings.'],
  [
    /password for changes|owner.{0,12}password/i,
    'the password in “Unprotect PDF” only opens it. Unlocking takes the one that allows changes.',
  ],
  [
    /wrong password|incorrect password|password is (?:wrong|incorrect)|password.{0,40}didn't open/i,
    'the password in “Unprotect PDF” doesn’t open it: type the right one in the step’s settings.',
  ],
  [
    /password|encrypted|protected/i,
    'locked, so no step can change it. “Unprotect PDF” has to open it first, with its password.',
    FIX_LOCKED,
  ],
  [/cannot process \.(?:do[ct]|xl|pp)|can't open (?:word|excel|powerpoint)/i, ONLY_PDFS, FIX_OFFICE],
  [/cannot process \.(?:png|jpe?g|tiff?|gif|svg)|can't open image/i, ONLY_PDFS, FIX_IMAGES],
  [/cannot process \.(?:html?|xml|csv|eps|rtf)|can't open (?:html|xml|csv)/i, ONLY_PDFS, FIX_MISC],
  [/cannot process|can't open|unsupported|not supported|n't supported/i, OTHER_KIND],
  [
    /there is no page|out of range|every page|at least one page/i,
    'it has other pages than the step expects. Change the page numbers in its settings.',
  ],
  [/nothing to redact/i, 'nothing had to be blacked out, so it was saved as it is.'],
  [
    /damaged|corrupt|file is empty|not a real pdf|no page found|can(?:no|')t be read/i,
    'damaged or empty. Save or scan it again.',
  ],
  [
    /pages of its own/i,
    'a form whose pages are only made when it is opened, so no step can change it. Print it to a new PDF, and use that.',
  ],
  [/larger than|too (?:large|big)|100 mb/i, 'too big. Split it into smaller files.'],
  [/no room left at ostrel/i, 'fine, but the disk that Ostrel works on is full. Run it again later.', RUN_AGAIN],
  [/enough space|enospc/i, 'the disk is full. Make room, then run it again.', RUN_AGAIN],
  [/not allowed to save|eacces|eperm/i, 'the results folder can’t be written to. Choose another one below the steps.'],
  [
    /can't find|result couldn't be saved/i,
    'the result couldn’t be saved. Check the drive of the results folder, or choose another one.',
  ],
  [/in use|another app|ebusy/i, 'open in another program. Close it, then run it again.', RUN_AGAIN],
  [/moved or deleted|enoent|no longer/i, 'moved or deleted during the run.'],
  [/link to a file elsewhere/i, 'a link. Put the file itself into the documents folder.'],
  [/no value for/i, 'the data file has an empty field that a step needs. Fill it in.'],
  [/accept your account/i, 'Ostrel doesn’t accept your account. Sign in with another one.'],
  [
    /watermark's picture/i,
    'the watermark’s picture is gone, or can’t be read. Choose it again in the step’s settings.',
  ],
  [/can't read the file/i, 'its drive may be damaged, or this application isn’t allowed to open it.'],
  [/usage limit/i, 'the usage limit is reached. Run it again later.'],
  [/credits/i, 'there are no credits left.'],
  [
    /signed out|sign in|not authori[sz]ed/i,
    'you were signed out. Sign in under Settings, then run it again.',
    RUN_AGAIN,
  ],
  [
    /in time|time(?:d )?out|unavailable|went wrong|couldn't process|connection|too many requests|busy/i,
    'Ostrel had trouble with it. That is usually over soon: run it again.',
    RUN_AGAIN,
  ],
];

interface Explanation {
  readonly text: string;
  /** All went through, or nothing has run. */
  readonly isFine: boolean;
  /**
   * The explicit undefined lets explainRun hand on the result of its search as it is, even under
   * exactOptionalPropertyTypes.
   */
  readonly fix?: QuestionRow | undefined;
}

interface Complaint {
  /**
   * Matched against PROBLEMS, and shown word for word where no row fits.
   */
  readonly message: string;
  /** The document, or "3 files"; "" where nobody knows. */
  readonly whose: string;
}

/** The application forgets a run's events when its page is left, so this doesn't mean that there was none. */
const NO_EVENTS =
  'I see no run of this workflow here. “Run workflow” above the steps starts one, or say “run it”. To ask about an earlier run, open it in History and press “Ask Ostrel Assistant to help fix this”.';

/** Explains a run from what the person was told about it and from what the application has of its log. */
export function explainRun(asked: string, log: Readonly<Record<string, unknown>>): Explanation {
  const events = recordsIn(log.events);
  // What the person was told comes first, so its remedy wins over one from the log.
  const all = [...toldProblems(asked), ...loggedProblems(log)];
  if (events.length + all.length === 0)
    return { text: log.log === undefined ? NO_EVENTS : 'Its log shows no problem.', isFine: true };
  const wentThrough = events.flatMap(({ success, fileName }) => (success === true ? String(fileName) : []));
  // "What about the lease.pdf?"
  const named = [...wentThrough, ...all.map(({ whose }) => whose)].filter((name) => name && asked.includes(name));
  // A question that names no known file is about all of them. A quoted “- 2 files failed …” also
  // counts as naming, since “2 files” is found in the text; logged complaints about files that the
  // question doesn't mention then drop out, and so do those without a file.
  const isMeant = (name: string): boolean => named.length === 0 || named.includes(name);
  const done = wentThrough.filter(isMeant);
  // The order of the table matters here: “wrong password” has to be tried before plain “password”,
  // and the rows for known file endings before the general “cannot process”, or the wider row
  // would take their messages.
  const found = all
    .filter(({ whose }) => isMeant(whose))
    .map(({ message, whose }) => {
      // Messages that nothing is known about are shown as they are.
      const [, line = message, fix] = PROBLEMS.find(([says]) => says.test(message)) ?? [];
      return { line, fix, whose };
    });
  // Without a runCompleted event the run counts as still going, and the latest event that names a
  // step tells where it is. This stays undefined where no event names one, as with a mere text
  // log.
  const now = events.some(({ type }) => type === 'runCompleted')
    ? undefined
    : events.findLast(({ stepName }) => stepName !== undefined);
  // Step indices count from 0, so a stepIndex of 1 is shown as step 2. Parts that come out empty
  // are filtered away before the rest are joined as paragraphs.
  const text = [
    now
      ? `The run is at step ${Number(now.stepIndex) + 1}, “${String(now.stepName)}”. Below the steps you see how far each file is. If nothing moves for long, press “Stop” above them, and run the rest again.`
      : '',
    done.length > 0 ? `${namesOf(done)} went through, into the results folder.` : '',
    ...[...new Set(found.map(({ line }) => line))].map((line) => {
      // The “|| []” drops complaints with another explanation and those without a file name alike.
      const names = namesOf(found.flatMap((each) => (each.line === line && each.whose) || []));
      return names ? `${names}: ${line}` : line.charAt(0).toUpperCase() + line.slice(1);
    }),
  ];
  // The fallback sentence covers events that leave neither a step in progress, nor a finished
  // file, nor a problem to tell. isFine looks at all complaints and not only at the found ones, so
  // asking about one good file doesn't make a run with other failures fine.
  return {
    text: text.filter(Boolean).join('\n\n') || 'The run ended before any file was finished.',
    isFine: !now && all.length === 0,
    fix: found.find(({ fix }) => fix)?.fix,
  };
}

/**
 * Anchored at both ends, so a document called “3 files.pdf” stays a name.
 */
const COUNT = /^(\d+) files?$/;

/** "Letter.pdf, Offer.pdf and 3 more"; where only counts are known, their sum. */
function namesOf(all: readonly string[]): string {
  const count = all.reduce((sum, name) => sum + Number(COUNT.exec(name)?.[1] ?? 0), 0);
  // Each count is replaced by the same total, which the Set then reduces to one entry: “2 files”
  // and “1 file” become a single “3 files”. Repeated file names collapse in the same way.
  const names = [
    ...new Set(all.map((name) => (COUNT.test(name) ? `${count} ${count === 1 ? 'file' : 'files'}` : name))),
  ];
  // Ten names are shown in full; eleven become nine “and 2 more”, so it never says “and 1 more”.
  const more = names.length > 10 ? ` and ${names.length - 9} more` : '';
  return `${names.slice(0, more ? 9 : 10).join(', ')}${more}`;
}

/** The lines of a question that names a run's problems: "- 2 files failed at step 2 (OCR): …". */
const toldProblems = (asked: string): Complaint[] =>
  asked.split('\n').flatMap((line) => {
    // The lazy middle part stops at the first colon followed by a space, so later colons stay in
    // the message. Lines of any other form yield nothing.
    const [, whose, message] = /^- (\d+ files?) .*?: (.*)$/.exec(line) ?? [];
    return whose !== undefined && message !== undefined ? { whose, message } : [];
  });

/** A step that skips a file lets it go on to the next ones, so this says nothing yet of what became of it. */
function loggedProblems({ events, log }: Readonly<Record<string, unknown>>): Complaint[] {
  // A text log takes precedence and the events aren't read then. Its messages are kept without a
  // file, hence the empty “whose”.
  if (typeof log === 'string') {
    const messages = log
      .split('\n')
      .flatMap((line) => /(?:Step \d+: .*? failed|File .*?: skipped) - (.*)$/.exec(line)?.[1] ?? []);
    return messages.map((message) => ({ message, whose: '' }));
  }
  const all = recordsIn(events);
  // Collected from all events beforehand, because the event with the error may carry only the
  // file's index. An index that no event names gives "".
  const names = new Map(
    all.flatMap(({ fileIndex, fileName }) => (typeof fileName === 'string' ? [[fileIndex, fileName]] : [])),
  );
  return all.flatMap(({ error, skipReason, fileIndex }) =>
    [error, skipReason]
      .filter((text) => typeof text === 'string')
      .map((message) => ({ message, whose: names.get(fileIndex) ?? '' })),
  );
}
