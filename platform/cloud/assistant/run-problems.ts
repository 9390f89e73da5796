import { recordsIn } from './assistant-request';
import { FIX_IMAGES, FIX_LOCKED, FIX_MISC, FIX_OFFICE, RUN_AGAIN } from './questions';
import type { QuestionRow } from './questions';

/** Why documents didn't go through, told by the words of a run's messages and titles; the first that fits counts. */
const PROBLEMS: Readonly<Record<string, RegExp>> = {
  'They are locked, and “Unprotect PDF” has no password yet. Type it in its settings.':
    /unprotect pdf has no password/i,
  'The password in “Unprotect PDF” only opens them. Unlocking takes the one that allows changes: type it in its settings.':
    /password for changes|owner.{0,12}password/i,
  'The password in “Unprotect PDF” doesn’t open them. Type the right one in its settings.':
    /wrong password|incorrect password|password.{0,40}didn't open/i,
  'They are locked, and no step can change a locked document. Unlock them first: add “Unprotect PDF” with their password.':
    /password|encrypted|protected/i,
  'They are Office files, and the step takes only PDFs. Convert them first.':
    /cannot process \.(?:do[ct]|xl|pp)|can't open (?:word|excel|powerpoint)/i,
  'They are images, and the step takes only PDFs. Convert them first.':
    /cannot process \.(?:png|jpe?g|tiff?|gif|bmp|webp|svg)|can't open image/i,
  'They are no PDFs, and the step takes nothing else. Convert them first.':
    /cannot process \.(?:html?|xml|csv|eps|rtf)|can't open (?:html|xml|csv)/i,
  'The step can’t work with files of this kind.': /cannot process|can't open/i,
  'They have other pages than the step expects. Change the page numbers in its settings.':
    /there is no page|out of range|every page/i,
  'Nothing in them had to be blacked out, so they were saved as they are.': /nothing to redact/i,
  'They are damaged. Save or scan them again.': /damaged|corrupt|not a real pdf|no page found|can(?:no|')t be read/i,
  'They are too big. Split them into smaller files.': /larger than|too (?:large|big)|100 mb/i,
  'The disk is full. Make room, then run it again.': /enough space|enospc/i,
  'The results folder can’t be written to. Choose another one below the steps.': /not allowed to save|eacces|eperm/i,
  'Their results couldn’t be saved. Check the drive of the results folder, or choose another one.':
    /can't find|result couldn't be saved/i,
  'Another program has them open. Close it, then run it again.': /in use|another app|ebusy/i,
  'They were moved or deleted during the run.': /moved or deleted|enoent|no longer/i,
  'They are links. Put the files themselves into the documents folder.': /link to a file elsewhere/i,
  'The data file has an empty field that a step needs. Fill it in.': /no value for/i,
  'Ostrel doesn’t accept your account. Sign in with another one.': /accept your account/i,
  'The picture of the watermark is gone, or can’t be read. Choose it again in the step’s settings.':
    /watermark's picture/i,
  'They can’t be read. Their drive may be damaged, or this application isn’t allowed to open them.':
    /can't read the file/i,
  'The usage limit is reached. Run it again later.': /usage limit/i,
  'There are no credits left.': /credits/i,
  'You were signed out. Sign in under Settings, then run it again.': /signed out|sign in|not authori[sz]ed/i,
  'Ostrel had trouble with them. That is usually over soon: run it again.':
    /in time|time(?:d )?out|unavailable|went wrong|couldn't process|connection|too many requests|busy/i,
};

/** What the tools can do about it. */
const FIXES: readonly (readonly [means: RegExp, fix: QuestionRow])[] = [
  [/Unlock them first/, FIX_LOCKED],
  [/^They are Office files/, FIX_OFFICE],
  [/^They are images/, FIX_IMAGES],
  [/^They are no PDFs/, FIX_MISC],
  [/run it again\b/i, RUN_AGAIN],
];

interface Explanation {
  readonly text: string;
  readonly fix?: QuestionRow | undefined;
}

interface Complaint {
  readonly message: string;
  /** The document, or "3 files"; "" where nobody knows. */
  readonly whose: string;
}

/** The application forgets a run's events when its page is left, so this doesn't mean that there was none. */
const NO_EVENTS =
  'I can’t see a run here. Say “run it” to start one. To ask about an earlier run, open it in History and press “Ask Ostrel Assistant to help fix this”.';

/** "Which ones worked?" */
const ASKS_FOR_SUCCESS = /\b(?:work|succe|went (?:ok|fine|well|through)|go through|done|finish|ready|complete)/i;
const DENIES = /\bnot\b|n['’]?t\b|\bfail|\bwrong\b|\bwhy\b/i;

/** Explains a run from what the person was told about it and from what the application has of its log. */
export function explainRun(asked: string, log: Readonly<Record<string, unknown>>): Explanation {
  const all = [...toldProblems(asked), ...loggedProblems(log)];
  const done = recordsIn(log.events).flatMap(({ success, fileName }) =>
    success === true && typeof fileName === 'string' ? [fileName] : [],
  );
  const isNamed = (file: string): boolean => asked.toLowerCase().includes(file.toLowerCase());
  const named = all.filter(({ whose }) => whose !== '' && isNamed(whose));
  const complaints = named.length > 0 ? named : all;
  const file = /\S+\.(?:pdf|docx?|xlsx?|pptx?|png|jpe?g|tiff?|gif|svg|html?|csv|rtf)\b/i.exec(asked)?.[0];
  if (named.length === 0 && done.length + all.length > 0) {
    const asksForSuccess = ASKS_FOR_SUCCESS.test(asked) && !DENIES.test(asked);
    const meant = done.some(isNamed) ? done.filter(isNamed) : asksForSuccess ? done : [];
    if (meant.length > 0) return { text: `${namesOf(meant)} went through.` };
    if (file && !asked.includes('\n')) return { text: `The log of the last run doesn’t mention ${file}.` };
  }
  const hasRun = typeof log.message !== 'string' || log.events === undefined;
  if (complaints.length === 0) return { text: hasRun ? 'The log of the last run shows no problem.' : NO_EVENTS };
  const found = new Map<string, Complaint[]>();
  for (const complaint of complaints) {
    const means = Object.keys(PROBLEMS).find((text) => PROBLEMS[text]?.test(complaint.message)) ?? '';
    found.set(means, [...(found.get(means) ?? []), complaint]);
  }
  const known = [...found.keys()].filter(Boolean);
  // Messages that nothing is known about are shown as they are.
  const unknown = (found.get('') ?? []).slice(0, 3).map(({ message, whose }) => `- ${whose && `${whose}: `}${message}`);
  const lines = known.map((means) => {
    const names = namesOf((found.get(means) ?? []).flatMap(({ whose }) => whose || []));
    return `${known.length > 1 ? '- ' : ''}${names && `${names}: `}${means}`;
  });
  return {
    text: [...lines, ...(unknown.length > 0 ? ['The run reports:', ...unknown] : [])].join('\n'),
    fix: FIXES.find(([says]) => known.some((means) => says.test(means)))?.[1],
  };
}

/** "Letter.pdf, Offer.pdf and 3 more". */
function namesOf(all: readonly string[]): string {
  const names = [...new Set(all)];
  const more = names.length > 10 ? ` and ${names.length - 9} more` : '';
  return `${names.slice(0, more ? 9 : 10).join(', ')}${more}`;
}

/** The lines of a question that names a run's problems: "- 2 files failed at step 2 (OCR): …". */
const toldProblems = (asked: string): Complaint[] =>
  asked.split('\n').flatMap((line) => {
    const [, whose, message] = /^- (\d+ files?) .*?: (.*)$/.exec(line) ?? [];
    return whose !== undefined && message !== undefined ? { whose, message } : [];
  });

function loggedProblems({ events, log }: Readonly<Record<string, unknown>>): Complaint[] {
  if (typeof log === 'string') {
    const messages = log
      .split('\n')
      .flatMap((line) => /Step \d+: .*? (?:failed|skipped) - (.*)$/.exec(line)?.[1] ?? []);
    return messages.map((message) => ({ message, whose: '' }));
  }
  const all = recordsIn(events);
  const names = new Map(
    all.flatMap(({ fileIndex, fileName }) => (typeof fileName === 'string' ? [[fileIndex, fileName]] : [])),
  );
  return all.flatMap(({ error, reason, fileIndex }) =>
    [error, reason]
      .filter((text) => typeof text === 'string')
      .map((message) => ({ message, whose: names.get(fileIndex) ?? '' })),
  );
}
