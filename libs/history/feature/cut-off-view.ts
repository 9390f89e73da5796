import type { RunHistoryEntry } from '@orvend/core-utils';
import { describeRunBanner, recordedRun } from '@orvend/workflow-utils';

/** Why a run didn't come to its end, in the words that the builder has for such a run. */
export interface CutOffView {
  readonly title: string;
  readonly body: string;
}

/** Undefined for a run that wasn't cut off by the end of the application. */
export const cutOffViewOf = (run: RunHistoryEntry): CutOffView | undefined =>
  run.unfinishedFiles?.cutOffBy && describeRunBanner(recordedRun(run));
