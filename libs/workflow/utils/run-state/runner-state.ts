import type {
  DataRowsLeft,
  FileRunState,
  ReviewModalData,
  RunEvent,
  RunSummary,
  StepRunState,
} from '@orvend/core-utils';
import { PagedList } from './paged-list';

export type RunStatus =
  | 'idle'
  /** Reserved; what has to be checked before a run is being checked. */
  | 'starting'
  | 'running'
  | 'reviewPaused'
  | 'cancelling'
  | 'cancelled'
  | 'completed'
  /** There is output, but a file was skipped or excluded. */
  | 'completedWithIssues'
  | 'failed';

const LIVE: Readonly<Record<RunStatus, boolean>> = {
  idle: false,
  starting: true,
  running: true,
  reviewPaused: true,
  cancelling: true,
  cancelled: false,
  completed: false,
  completedWithIssues: false,
  failed: false,
};

/** Whether a run is still going; the one answer for everybody who asks. */
export function isLiveStatus(status: RunStatus): boolean {
  return LIVE[status];
}

/** Where the run is; indices count from 0. */
export interface RunProgressState {
  readonly fileIndex: number;
  readonly fileCount: number;
  readonly stepIndex: number;
  readonly stepCount: number;
  readonly stepName: string;
  readonly fileName: string;
  /** Files that the step under way has to take; 0 for a merge, which makes one document of all. */
  readonly filesInStep: number;
  /** How many of them it is done with, whatever came of them. */
  readonly filesDone: number;
  /** How far the furthest of those is that it works on, from 0 to 1. */
  readonly fileShare: number;
}

/** How far the step under way is with all its files, from 0 to 1. */
export const shareOfStep = ({ filesInStep, filesDone, fileShare }: RunProgressState): number =>
  filesInStep > 0 ? (filesDone + fileShare) / filesInStep : fileShare;

/** The share of a run that is done, from 0 to 1: the finished steps, and what the step under way has done. */
export function shareDone(progress: RunProgressState): number {
  const { stepIndex, stepCount } = progress;
  return stepCount > 0 ? Math.min(1, (stepIndex + shareOfStep(progress)) / stepCount) : 0;
}

/** What is known of a workflow's current or last run. */
export interface RunnerState {
  readonly status: RunStatus;
  /** Everything that happened, oldest first. */
  readonly events: PagedList<RunEvent>;
  readonly progress: RunProgressState;
  /** One for each step card. */
  readonly stepRunStates: readonly StepRunState[];
  /** Absent until a run has started. */
  readonly summary?: RunSummary | undefined;
  /** What the run waits for the person to look at. */
  readonly review?: ReviewModalData | undefined;
  /** By file index: the sources, or what is made from them for data rows. */
  readonly fileStates: PagedList<FileRunState>;
  /** Names of the source files that the run didn't come through with, known once it is recorded. */
  readonly unfinishedFiles: readonly string[];
  /** If the run made its documents from a data file. */
  readonly unfinishedDataRows?: DataRowsLeft | undefined;
  /** The folder of the source files, "" without a run; the workflow may have another documents folder by now. */
  readonly sourceFolder: string;
}

/** What views show for a workflow that has no run. */
export const INITIAL_RUN_STATE: RunnerState = {
  status: 'idle',
  events: PagedList.empty(),
  progress: {
    ...{ fileIndex: 0, fileCount: 0, stepIndex: 0, stepCount: 0, stepName: '', fileName: '' },
    ...{ filesInStep: 0, filesDone: 0, fileShare: 0 },
  },
  stepRunStates: [],
  fileStates: PagedList.empty(),
  unfinishedFiles: [],
  sourceFolder: '',
};

export interface StartRunInit {
  readonly stepCount: number;
  readonly fileCount: number;
  /** "" for a workflow without steps. */
  readonly firstStepName: string;
  /** The documents folder. */
  readonly sourceFolder: string;
  /** The results folder. */
  readonly outputFolder: string;
  /** ISO 8601 UTC. */
  readonly startedAt: string;
}

export function startedRunState({
  stepCount,
  fileCount,
  firstStepName,
  sourceFolder,
  ...run
}: StartRunInit): RunnerState {
  return {
    ...INITIAL_RUN_STATE,
    sourceFolder,
    status: 'running',
    progress: { ...INITIAL_RUN_STATE.progress, fileCount, stepCount, stepName: firstStepName },
    stepRunStates: Array.from({ length: stepCount }, () => ({ status: 'idle' })),
    summary: {
      phase: 'running',
      totalFiles: fileCount,
      succeededFiles: 0,
      failedFiles: 0,
      skippedFiles: 0,
      excludedFiles: 0,
      lastRunAt: run.startedAt,
      outputFolder: run.outputFolder,
    },
  };
}
