import { inject, Injectable } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunEvent, RunHistoryEntry } from '@orvend/core-utils';
import { formatRunLog, getFileName, leftoversOf, unfinishedFilesFrom } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowStore } from '../workflow-store';
import type { LiveRun } from './live-run';
import type { WorkflowRunSnapshot } from './run-snapshot';
import { rowOf } from './run-row';

/** Events between which the page gets its turn: the text of a large run takes its time, and so does sending it. */
const LOGGED_AT_ONCE = 1_000;

export type RunRecordedListener = (entry: RunHistoryEntry, run: WorkflowRunSnapshot) => void;

/** Turns a run that has ended into its one row in History and its log. */
@Injectable({ providedIn: 'root' })
export class RunRecorder {
  private readonly history = inject(HistoryStore);
  private readonly store = inject(WorkflowStore);
  private readonly bridge = inject(BridgeService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly listeners = new Set<RunRecordedListener>();

  /** Called while the run is still live. Returns what removes the listener. */
  onRunRecorded(listener: RunRecordedListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Once for each run, however it ended; not for one that never started. */
  record(run: LiveRun): void {
    const state = this.store.runs().get(run.workflowId);
    if (!state || !run.snapshot || run.recorded) return;
    run.recorded = true;

    const { files, dataRows, merged } = leftoversOf(run.digest, run.snapshot.sourceFiles, run.snapshot.dataRows);
    const unfinished = files.map(getFileName);
    this.store.setUnfinishedFiles(run.workflowId, unfinished, dataRows);
    // The workflow may have been renamed while it ran.
    const workflowName = this.workflows.names().get(run.workflowId) ?? run.snapshot.workflowName;
    const entry: RunHistoryEntry = {
      ...rowOf(run, { ...run.snapshot, workflowName }),
      ...(unfinished.length > 0 && {
        unfinishedFiles: {
          ...unfinishedFilesFrom(unfinished, dataRows, merged),
          // A run that has failed by itself has no last event, and nobody has stopped it.
          ...(!run.outcome && { cutOffBy: 'crash' }),
        },
      }),
    };
    this.history.recordRun(entry);
    for (const listener of this.listeners) listener(entry, run.snapshot);
    void this.writeLog(entry.id, state.events);
  }

  /** A run counts as recorded with or without its log. */
  private async writeLog(id: string, events: Iterable<RunEvent>): Promise<void> {
    let path = '';
    let from = 0;
    for (const part of inParts(events)) {
      const content = formatRunLog(part);
      if (!content) continue;
      path = await this.bridge.invoke('log:write-run', { id, content, from }).catch(() => '');
      if (!path) return;
      from += content.length;
    }
    if (path) this.history.setLogPath(id, path);
  }
}

function* inParts(events: Iterable<RunEvent>): Generator<RunEvent[]> {
  let part: RunEvent[] = [];
  for (const event of events) {
    if (part.push(event) < LOGGED_AT_ONCE) continue;
    yield part;
    part = [];
  }
  yield part;
}
