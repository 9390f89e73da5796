import { DestroyRef, inject, Injectable } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunEvent, RunHistoryEntry } from '@orvend/core-utils';
import { leftoversOf } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { LiveRun } from './live-run';
import type { WorkflowRunSnapshot } from './run-snapshot';
import { rowOf } from './run-row';

/** The time between two notes of what runs have saved; each note writes the whole history. */
const NOTE_SAVED_MS = 3_000;

/**
 * Every run has its row in History from the start, which nobody sees as long as the run is at work. If the application
 * ends before the run, the next start learns from it what was done.
 */
@Injectable({ providedIn: 'root' })
export class HiddenRows {
  private readonly bridge = inject(BridgeService);
  private readonly history = inject(HistoryStore);
  /** Runs that have saved something since the last note. */
  private readonly progressed = new Set<LiveRun>();
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearInterval(this.timer));
  }

  begin(run: LiveRun, snapshot: WorkflowRunSnapshot): void {
    const { sourceFiles: documents, destFolder: resultsFolder } = snapshot;
    this.history.beginRun(hiddenRowOf(run, snapshot), documents);
    // An automatic run has a hidden row already: its files were taken, and its notes begun, before it could start.
    if (snapshot.rowId) return;
    // An automatic workflow that somebody runs by hand would otherwise find the same files new, and make them twice.
    this.bridge.invoke('watch:take', { id: snapshot.workflowId, files: documents }).catch(() => undefined);
    // Whoever starts a run sees whether it comes to its end, so it may do without notes.
    this.bridge.invoke('run:begin', { runId: run.rowId, documents, resultsFolder }).catch(() => undefined);
  }

  /** At once: whoever stops a run may quit before it has come to its end. */
  noteStop(run: LiveRun): void {
    if (run.snapshot && !run.recorded) this.history.updateRunning([hiddenRowOf(run, run.snapshot)]);
  }

  take(run: LiveRun, event: RunEvent): void {
    if (!('isSaved' in event)) return;
    this.progressed.add(run);
    this.timer ??= setInterval(() => this.noteSaved(), NOTE_SAVED_MS);
  }

  private noteSaved(): void {
    const rows = [...this.progressed].flatMap((run) =>
      run.snapshot && !run.recorded ? hiddenRowOf(run, run.snapshot) : [],
    );
    this.progressed.clear();
    if (rows.length > 0) {
      this.history.updateRunning(rows);
    } else {
      clearInterval(this.timer);
      this.timer = undefined;
    }
  }
}

function hiddenRowOf(run: LiveRun, snapshot: WorkflowRunSnapshot): RunHistoryEntry {
  const { startedAt, sourceFolder, destFolder } = snapshot;
  const { files: waitingFiles, dataRows } = leftoversOf(run.digest, snapshot.sourceFiles, snapshot.dataRows);
  return {
    ...rowOf(run, snapshot),
    attempt: {
      status: 'running',
      reason: 'run-in-progress',
      waitingFiles,
      waitingCount: waitingFiles.length,
      // Also when there are none: the row may hold those of a moment ago.
      dataRows,
      waitingSince: startedAt,
      sourceFolder,
      destFolder,
      ...(run.cancelToken.cancelled && { isStopped: true }),
    },
  };
}
