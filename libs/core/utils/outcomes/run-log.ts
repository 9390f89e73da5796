/*
 * Turns the events of a run into English sentences and joins them into the text of its log.
 * `formatRunLog` drops progress events, puts the timestamp before each remaining sentence and
 * keeps every event on one line. The sentences come from one switch over the event type, with
 * small helpers for the parts that several events share or that depend on a file's or a run's
 * outcome. Nothing is kept between calls, so the same events give the same text.
 */
import { phaseOfCompletedRun } from '../models/live-run';
import type { RunPhase } from '../models/live-run';
import type { FileCompletedEvent, RunCompletedEvent, RunEvent } from '../models/run-event';
import { RunEventType } from '../models/run-event';

/** A file's name may contain line breaks, with which it would write lines of its own. */
const BREAKS = /[\p{Cc}\p{Zl}\p{Zp}]+/gu;

/** A run's log as it is stored, a line for each event; "" when there is nothing to tell. */
export function formatRunLog(events: readonly RunEvent[]): string {
  // Breaks are replaced before the closing "\n" is added, which the pattern would otherwise match
  // too.
  return events
    .filter(({ type }) => type !== RunEventType.STEP_PROGRESS)
    .map((event) => `${event.timestampUtc}  ${formatRunEventMessage(event).replace(BREAKS, ' ')}\n`)
    .join('');
}

/**
 * The sentence may still contain line breaks from names or error texts; only `formatRunLog`
 * removes them.
 */
export function formatRunEventMessage(event: RunEvent): string {
  switch (event.type) {
    case RunEventType.RUN_STARTED:
      return `Run started: ${event.fileCount} file(s), ${event.stepCount} step(s)`;
    case RunEventType.FILE_STARTED:
      return `Processing file: ${event.fileName}`;
    case RunEventType.BATCH_STEP_STARTED:
      return `${step(event)} (${event.fileCount} files)`;
    case RunEventType.STEP_STARTED:
      return step(event);
    case RunEventType.STEP_PROGRESS:
      // Progress is a fraction of 1: 0.125 gives 13%.
      return `${step(event)} — ${Math.round(event.progress * 100)}%`;
    case RunEventType.STEP_COMPLETED: {
      const { outputBytes } = event;
      // Compared with null rather than tested for truth, so that an output of 0 bytes still reads
      // "(0.0 KB)".
      return `${step(event)} completed${outputBytes === null ? '' : ` (${(outputBytes / 1024).toFixed(1)} KB)`}`;
    }
    case RunEventType.STEP_FAILED:
      return `${step(event)} failed - ${event.error}`;
    case RunEventType.STEP_SKIPPED:
      return `${step(event)} skipped - ${event.reason}`;
    case RunEventType.BATCH_STEP_COMPLETED: {
      const { succeededCount, failedCount, skippedCount } = event;
      return `${step(event)} — ${succeededCount} succeeded, ${failedCount} failed${ifAny(skippedCount, 'skipped')}`;
    }
    case RunEventType.REVIEW_PAUSED:
      return `Paused for review at step ${event.stepIndex + 1}: ${event.stepName}`;
    case RunEventType.REVIEW_RESUMED:
      return `Review ${event.action === 'cancel' ? 'cancelled' : 'continued'} at step ${event.stepIndex + 1}`;
    case RunEventType.FILE_COMPLETED:
      return `File ${event.fileName}: ${fileOutcome(event)}`;
    case RunEventType.RUN_COMPLETED:
      return runOutcome(event);
    case RunEventType.RUN_LOG:
      return event.message;
    default:
      return 'Unknown event';
  }
}

function step({ stepIndex, stepName }: { readonly stepIndex: number; readonly stepName: string }): string {
  return `Step ${stepIndex + 1}: ${stepName}`;
}

/**
 * Brings its own comma, so it can be appended directly; a count that is zero or absent adds
 * nothing.
 */
function ifAny(count: number | undefined, outcome: string): string {
  return count ? `, ${count} ${outcome}` : '';
}

/**
 * The order decides when several flags are set: skipped goes before excluded, and both before
 * success, as when `DocumentEvents` counts files.
 */
function fileOutcome({ skipped, skipReason, excluded, success }: FileCompletedEvent): string {
  if (skipped) return skipReason ? `skipped - ${skipReason}` : 'skipped';
  if (excluded) return 'excluded';
  return success ? 'completed' : 'failed';
}

/**
 * Phases without an entry here are printed under their own name, as in "Run failed".
 */
const VERDICTS: Readonly<Partial<Record<RunPhase, string>>> = { completedWithIssues: 'finished with issues' };

function runOutcome(event: RunCompletedEvent): string {
  const phase = phaseOfCompletedRun(event);
  const { succeededFiles, failedFiles, skippedFiles, excludedFiles, cancelled } = event;
  // A cancelled run leaves out the remark on missing output. With 0 succeeded and 4 skipped, an
  // uncancelled run ends in ", 4 skipped — no output produced".
  return (
    `Run ${VERDICTS[phase] ?? phase}: ${succeededFiles} succeeded, ${failedFiles} failed` +
    `${ifAny(skippedFiles, 'skipped')}${ifAny(excludedFiles, 'excluded')}` +
    (!cancelled && succeededFiles === 0 ? ' — no output produced' : '')
  );
}
