import type { FailedAnswer } from './cloud-failure';
import { isSuccessStatus } from './cloud-failure';
import type { Problem } from './problem-body';
import { readProblem } from './problem-body';

export const TOO_MANY_FILES_ERROR_TYPE = 'TooManyFilesError';
export const COMBINED_FILE_SIZE_TOO_LARGE_ERROR_TYPE = 'CombinedFileSizeTooLarge';

/** These two say nothing useful in their title. */
const FILE_LIMIT_SENTENCES: ReadonlyMap<unknown, string> = new Map([
  [TOO_MANY_FILES_ERROR_TYPE, 'Too many files were submitted — the operation has a file-count limit.'],
  [
    COMBINED_FILE_SIZE_TOO_LARGE_ERROR_TYPE,
    'The combined size of the files submitted is too large for this operation.',
  ],
]);

const MAX_EXCERPT = 200;
const MAX_WORD = 40;

/** The sentence of a failed cloud call: what was tried, the status where it helps, and what the service said. */
export function apiFailureMessage(action: string, { status, body }: FailedAnswer): string {
  const isSuccess = isSuccessStatus(status);
  const shownStatus = status === 0 || isSuccess ? '' : ` (${status})`;
  // Other text that comes with a success status is a document's, or a part of one.
  const detail = isSuccess && !readProblem(body) ? '' : describeApiError(body);
  const sentence = `${action}${shownStatus}${detail}`;
  return /[.!?]$/.test(sentence) ? sentence : `${sentence}.`;
}

/** ": " and a short, safe account of an error body, or "". */
export function describeApiError(body: string): string {
  const problem = readProblem(body);
  const detail = problem ? detailOf(problem) : excerptOf(body.trim());
  return detail && `: ${detail}`;
}

/** What the service says of its refusal, for the person; undefined for a body that isn't in its documented form. */
export function problemSentence(body: string): string | undefined {
  const problem = readProblem(body);
  const detail = problem ? detailOf(problem).replace(/\s+/g, ' ') : '';
  return isForPeople(detail) ? shorten(detail) : undefined;
}

/** Ends a long text after a sentence if it can, or else after a word. */
function shorten(text: string): string {
  if (text.length <= MAX_EXCERPT) return text;
  const start = text.slice(0, MAX_EXCERPT);
  const [sentences] = /^.*[.!?](?= )/.exec(start) ?? [];
  return sentences ?? `${start.replace(/ \S*$/, '')}…`;
}

/** The first member that is there decides, even when it holds no text. */
function detailOf({ type, top, error }: Problem): string {
  const limitSentence = FILE_LIMIT_SENTENCES.get(type);
  const names = limitSentence === undefined ? ['detail', 'message', 'title'] : ['detail', 'message'];
  const found = [top, error].flatMap((members) => names.map((name) => members[name])).find((value) => value != null);
  return (typeof found === 'string' && found.trim()) || (limitSentence ?? '');
}

/** Gateways answer with pages, stores with encoded records: those stay out of what people read and the log keeps. */
const excerptOf = (text: string): string => (isForPeople(text) ? text.slice(0, MAX_EXCERPT) : '');

function isForPeople(text: string): boolean {
  const isMarkup = /<[a-z!?/]/i.test(text);
  const isOpaque = text.length > MAX_WORD && !text.slice(0, MAX_EXCERPT).includes(' ');
  return text !== '' && !isMarkup && !isOpaque;
}
