/*
 * Counts for each step how many documents succeeded, failed or were skipped. Events go through
 * take one by one, filling one map with counts made here and another with the totals that a batch
 * step reports. read joins the two by step index, and a reported total replaces the count made
 * here.
 */
import type { RunEvent } from '../models/run-event';
import { RunEventType } from '../models/run-event';
import type { RunStepResult } from '../models/run-history';
import { isInformationalReason } from './run-reasons';

/**
 * RunStepResult without its readonly, so that take can raise the counts in place.
 */
type Tally = { -readonly [Field in keyof RunStepResult]: RunStepResult[Field] };

/** A step that runs file by file says its counts itself; Merge, or a step that was cut off, is counted here. */
export class StepTallies {
  private readonly counted = new Map<number, Tally>();
  private readonly told = new Map<number, RunStepResult>();
  /** Documents that a step left as they were, by its index; it counts them among the failed. */
  private readonly unchanged = new Map<number, number>();

  take(event: RunEvent): void {
    if (event.type === RunEventType.STEP_COMPLETED) this.tallyOf(event).succeeded++;
    if (event.type === RunEventType.STEP_FAILED) {
      // An informational reason, such as nothing to redact, arrives as a failed step but counts as
      // skipped.
      const isUnchanged = isInformationalReason(event.reasonId);
      this.tallyOf(event)[isUnchanged ? 'skipped' : 'failed']++;
      if (isUnchanged) this.unchanged.set(event.stepIndex, this.unchangedBy(event) + 1);
    }
    if (event.type === RunEventType.STEP_SKIPPED) this.tallyOf(event).skipped++;
    if (event.type === RunEventType.BATCH_STEP_COMPLETED) {
      const { stepIndex, stepName, succeededCount: succeeded, failedCount, skippedCount = 0 } = event;
      // Needs the step's failures to have been taken before this event. With 3 reported as failed
      // and 1 of them unchanged, the step gets 2 failed and 1 more skipped.
      const unchanged = this.unchangedBy(event);
      const failed = failedCount - unchanged;
      const skipped = skippedCount + unchanged;
      this.told.set(stepIndex, { stepIndex, stepName, succeeded, failed, skipped });
    }
  }

  read(): RunStepResult[] {
    // For a key in both maps the later entry wins, so `told` must come second.
    return [...new Map<number, RunStepResult>([...this.counted, ...this.told]).values()]
      .map((tally) => ({ ...tally }))
      .sort((a, b) => a.stepIndex - b.stepIndex);
  }

  private unchangedBy({ stepIndex }: Pick<RunStepResult, 'stepIndex'>): number {
    return this.unchanged.get(stepIndex) ?? 0;
  }

  private tallyOf({ stepIndex, stepName }: Pick<RunStepResult, 'stepIndex' | 'stepName'>): Tally {
    const tally = this.counted.get(stepIndex) ?? { stepIndex, stepName, succeeded: 0, failed: 0, skipped: 0 };
    this.counted.set(stepIndex, tally);
    return tally;
  }
}
