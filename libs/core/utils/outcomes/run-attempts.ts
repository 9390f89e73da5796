import type { DataRowsLeft } from './data-rows';

/**
 * An automatic run that was triggered and did not start: it waits for its cause to clear, or it is given up. "running":
 * a run is at work, whoever started it. Nobody sees such a row until the application has ended before the run.
 */
export type RunAttemptStatus = 'waiting' | 'running' | 'didnt-run';

export const ATTEMPT_MAX_WAIT_MS = 24 * 60 * 60 * 1000;

export interface RunAttempt {
  readonly status: RunAttemptStatus;
  readonly reason: RunAttemptReasonId;
  /** Absolute paths of all of them; old rows that were given up may have lost them. */
  readonly waitingFiles: readonly string[];
  readonly waitingCount: number;
  /** Rows of the data file that the files are to run with. Absent: all. */
  readonly dataRows?: DataRowsLeft | undefined;
  /** ISO 8601 UTC; the wait ends `ATTEMPT_MAX_WAIT_MS` after it. */
  readonly waitingSince: string;
  readonly sourceFolder: string;
  readonly destFolder: string;
  /** The folder watch that triggered it. */
  readonly configId?: string;
  /** For "needs-setup": the first blocker as one line. */
  readonly blockerLine?: string;
  /** How often in a row the application has crashed while a run had the files. */
  readonly crashes?: number;
  /** The run that had the files was cut off because somebody quit the application, which is no crash. */
  readonly endedByQuit?: boolean;
  /** Somebody has stopped the run that has the files, so it doesn't go on by itself. */
  readonly isStopped?: boolean;
}

export interface RunAttemptFacts {
  /** How many files are waiting. */
  readonly fileCount?: number;
  readonly sourceFolderName?: string;
  readonly outputFolderName?: string;
  readonly blockerLine?: string;
}

export interface RunAttemptReasonView {
  readonly id: RunAttemptReasonId;
  readonly title: string;
  readonly explanation: string;
}

interface AttemptReason {
  /** The cause goes away by itself, and the files wait for that. */
  readonly settles: boolean;
  /** The run may then start without anybody asking for it. */
  readonly autoStarts: boolean;
  readonly title: string;
  readonly explain: (facts: RunAttemptFacts) => string;
}

function files({ fileCount }: RunAttemptFacts): string {
  return fileCount === undefined ? 'The files' : `${fileCount} file${fileCount === 1 ? '' : 's'}`;
}

const CLEARS = { settles: true, autoStarts: true };
const STAYS = { settles: false, autoStarts: false };

/** The ids are stored with the rows, so they never change. */
const REASONS = {
  'signed-out': {
    ...CLEARS,
    title: 'Signed out',
    explain: (facts) => `${files(facts)} are waiting and will run once you're signed back in.`,
  },
  offline: {
    ...CLEARS,
    title: 'Waiting for a connection',
    explain: (facts) => `${files(facts)} are waiting. The run starts again once Ostrel can be reached.`,
  },
  'documents-folder-missing': {
    ...STAYS,
    title: 'Can’t find the documents folder',
    explain: ({ sourceFolderName }) => `${sourceFolderName || 'It'} may have been moved or renamed, so nothing ran.`,
  },
  'results-folder-missing': {
    ...STAYS,
    title: 'Can’t find the results folder',
    explain: ({ outputFolderName }) =>
      `${outputFolderName || 'It'} may have been moved or renamed, or its drive is disconnected.`,
  },
  'results-in-watched-folder': {
    ...STAYS,
    title: 'Results go into the watched folder',
    explain: () => 'Every result would be processed again. Choose another folder for results.',
  },
  'results-come-back': {
    ...STAYS,
    title: 'Results come back to the watched folder',
    explain: () =>
      'Other automatic workflows would bring them there, and each would be processed again. Choose another folder for results.',
  },
  'drive-away': {
    ...CLEARS,
    title: 'Waiting for a drive',
    explain: (facts) => `${files(facts)} are waiting and run once the drive with the workflow's folders answers.`,
  },
  'needs-setup': {
    ...STAYS,
    title: 'The workflow has something to fix',
    explain: ({ blockerLine }) => blockerLine || 'Open the workflow to see what needs setting up.',
  },
  'run-in-progress': {
    ...CLEARS,
    title: 'A run was already going',
    explain: (facts) => `${files(facts)} are waiting and run when the current run finishes.`,
  },
  'not-now': {
    settles: true,
    // The person chose to leave the files for later.
    autoStarts: false,
    title: 'Left for later',
    explain: (facts) => `${files(facts)} are waiting until the workflow runs.`,
  },
  'may-have-run': {
    settles: true,
    // Nobody but the person can tell.
    autoStarts: false,
    title: 'May have run already',
    explain: (facts) =>
      `${files(facts)} may have run since your settings were saved: these come from a backup or another computer. Nothing runs until you say so.`,
  },
  'switched-off': {
    ...CLEARS,
    // By its switch, or with all others.
    title: 'Automatic runs are on hold',
    explain: (facts) => `${files(facts)} are waiting and run once the workflow runs automatically again.`,
  },
  'not-noted': {
    ...CLEARS,
    title: 'No room to note the run',
    explain: (facts) =>
      `${files(facts)} are waiting. Ostrel Orvend can't save its own data, usually because the disk is full. The run starts once it can.`,
  },
} satisfies Readonly<Record<string, AttemptReason>>;

export type RunAttemptReasonId = keyof typeof REASONS;
export const RUN_ATTEMPT_REASON_IDS = Object.keys(REASONS) as RunAttemptReasonId[];

/** Stored by a later version: nothing starts by itself on the strength of it, and the row's status says the rest. */
const UNKNOWN_REASON: AttemptReason = {
  ...STAYS,
  title: 'The run didn’t start',
  explain: () => 'A newer version of Ostrel Orvend recorded why.',
};

const lookUp = (id: RunAttemptReasonId): AttemptReason => (Object.hasOwn(REASONS, id) ? REASONS[id] : UNKNOWN_REASON);

/** A row waits only for a cause that can go away by itself. */
export function attemptStatusFor(reason: RunAttemptReasonId): RunAttemptStatus {
  return attemptReasonSettles(reason) ? 'waiting' : 'didnt-run';
}

export function attemptReasonSettles(reason: RunAttemptReasonId): boolean {
  return lookUp(reason).settles;
}

export function attemptAutoStarts(reason: RunAttemptReasonId): boolean {
  return lookUp(reason).autoStarts;
}

/** Whether a row has waited too long. With a time that can't be read, it has: otherwise it would wait for ever. */
export function attemptExpired({ waitingSince }: RunAttempt, now: number): boolean {
  const since = Date.parse(waitingSince);
  return Number.isNaN(since) || now - since >= ATTEMPT_MAX_WAIT_MS;
}

export function describeRunAttemptReason(id: RunAttemptReasonId, facts: RunAttemptFacts = {}): RunAttemptReasonView {
  const { title, explain } = lookUp(id);
  return { id, title, explanation: explain(facts) };
}
