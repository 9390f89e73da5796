import type { RunAttempt } from '@orvend/core-utils';
import { attemptReasonSettles, describeRunAttemptReason, folderName, getFileName } from '@orvend/core-utils';
import type { ListedFile } from './file-list.component';

/** A watched folder may get thousands at once, which would hold the page up. */
const LISTED_FILES = 200;

/** A reason that settles promises that the files will run, which isn't true of a row that has been given up. */
const GIVEN_UP = 'Nothing ran within 24 hours, and nothing will start by itself anymore.';

/** A run that never started: why, and which files were there for it. */
export interface RunAttemptView {
  readonly title: string;
  readonly explanation: string;
  readonly heading: string;
  readonly files: readonly ListedFile[];
  readonly unlistedNote: string;
}

export function attemptViewOf(attempt: RunAttempt): RunAttemptView {
  const { status, reason, waitingFiles, waitingCount, sourceFolder, destFolder, blockerLine } = attempt;
  const { title, explanation } = describeRunAttemptReason(reason, {
    fileCount: waitingCount,
    ...(sourceFolder && { sourceFolderName: folderName(sourceFolder) }),
    ...(destFolder && { outputFolderName: folderName(destFolder) }),
    ...(blockerLine && { blockerLine }),
  });
  const files = waitingFiles.slice(0, LISTED_FILES).map((path) => ({ name: getFileName(path) }));
  return {
    title,
    explanation: status === 'didnt-run' && attemptReasonSettles(reason) ? GIVEN_UP : explanation,
    heading: waitingCount === 1 ? '1 file waiting' : `${waitingCount} files waiting`,
    files,
    unlistedNote: unlistedNote(waitingCount - files.length),
  };
}

/** Under a list that was cut; "" when it is whole. */
export function unlistedNote(count: number): string {
  if (count <= 0) return '';
  return count === 1 ? '1 more file is not listed.' : `${count} more files are not listed.`;
}
