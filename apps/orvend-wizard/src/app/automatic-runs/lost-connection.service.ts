import { DestroyRef, Injectable, computed, effect, inject, untracked } from '@angular/core';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { getFileName, UNANSWERED_REASONS } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { WorkflowRunSnapshot } from '@orvend/workflow-data-access';
import { WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import { ConnectivityWatchService } from '../top-banner/connectivity-watch.service';
import type { ArrivedFiles } from './attempt-entry';
import { AutomaticRunGate } from './automatic-run-gate.service';
import { RunAttemptService } from './run-attempt.service';

/** What may come through in another run. */
type Left = Pick<ArrivedFiles, 'files' | 'dataRows'>;
const NOTHING: Left = { files: [] };

/**
 * When an automatic run has lost the cloud or the session, the files that it didn't come through with wait and run once
 * more. The banners promise it, and nobody is there to press "Run again".
 */
@Injectable({ providedIn: 'root' })
export class LostConnectionService {
  private readonly connectivity = inject(ConnectivityStore);
  private readonly connectivityWatch = inject(ConnectivityWatchService);
  private readonly gate = inject(AutomaticRunGate);
  private readonly history = inject(HistoryStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly runStates = inject(WorkflowStore).runs;
  private readonly attempts = inject(RunAttemptService);
  private readonly destroyRef = inject(DestroyRef);

  private readonly isLost = computed(() => this.connectivity.strikes() > 0 || this.gate.outOfReach() !== undefined);
  /** The rows of the runs that were at work when the cloud or the session was lost, or came back. */
  private readonly interrupted = new Set<string>();
  /** Files that have run once more although the cloud answers, by workflow and path. */
  private readonly triedAgain = new Set<string>();
  private readonly listeners = new Set<(run: RunHistoryEntry) => void>();

  constructor() {
    effect(() => {
      this.isLost();
      this.connectivity.silences();
      for (const { id } of untracked(this.history.runningAttempts)) this.interrupted.add(id);
    });
  }

  start(): void {
    this.destroyRef.onDestroy(this.runs.onRunRecorded((entry, run) => void this.settle(entry, run)));
  }

  /**
   * Called with what there is to tell of a run that has ended, once it is known which of its files run again. Returns
   * what removes the listener.
   */
  onRunSettled(listener: (run: RunHistoryEntry) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private async settle(entry: RunHistoryEntry, run: WorkflowRunSnapshot): Promise<void> {
    if (await this.keepUnfinished(entry, run)) for (const listener of this.listeners) listener(entry);
  }

  /** Answers whether there is anything to tell: not when all files run again at once. */
  private async keepUnfinished(entry: RunHistoryEntry, run: WorkflowRunSnapshot): Promise<boolean> {
    const wasLost = this.interrupted.delete(entry.id) || this.isLost();
    const { files, dataRows } = wasLost && run.trigger === 'watch' ? this.worthAnotherTry(entry, run) : NOTHING;
    const keyOf = (file: string) => `${run.workflowId} ${file}`;
    const unanswered = new Set(files);
    // Forgets the files that are done: another document may come under the same name.
    for (const file of run.sourceFiles) if (!unanswered.has(file)) this.triedAgain.delete(keyOf(file));
    if (files.length === 0) return true;
    // Asked also while the window counts as offline: a firewall that blocks two documents looks the same.
    const isOutage = this.gate.outOfReach() === 'signed-out' || !(await this.connectivityWatch.isAnswering());
    const { merged = [] } = entry.unfinishedFiles ?? {};
    // Whatever fails by itself each time, though the cloud answers, would otherwise run for ever.
    const again = this.stillLeft(files, entry).filter(
      (file) => isOutage || entry.succeeded > merged.length || !this.triedAgain.delete(keyOf(file)),
    );
    if (again.length === 0) return true;
    if (!isOutage) for (const file of again) this.triedAgain.add(keyOf(file));

    this.attempts.record({ ...run, files: again, dataRows, reason: 'offline' });
    this.history.takeUnfinished(entry.id, new Set(again.map(getFileName)));
    void this.attempts.settleAll();
    return isOutage || again.length < entry.filesProcessed;
  }

  /** Without those that somebody has run again while the cloud was asked. */
  private stillLeft(files: readonly string[], { id, unfinishedFiles: atFirst }: RunHistoryEntry): readonly string[] {
    const row = this.history.entries().find((run) => run.id === id);
    const { fileNames = [], merged = [] } = row?.unfinishedFiles ?? {};
    if (fileNames.length === atFirst?.fileNames.length) return files;
    const isIn = (names: readonly string[]) => {
      const known = new Set(names);
      return (file: string) => known.has(getFileName(file));
    };
    // What was merged runs again only with a document that it lacks.
    return files.some(isIn(fileNames)) ? files.filter(isIn([...fileNames, ...merged])) : [];
  }

  private worthAnotherTry(
    { fileResults = [], unfinishedFiles: left }: RunHistoryEntry,
    run: WorkflowRunSnapshot,
  ): Left {
    if (!left || this.runStates().get(run.workflowId)?.status === 'cancelled') return NOTHING;
    const { fileNames, dataRows, merged = [] } = left;
    const answered = fileResults.filter(
      ({ failure }) => failure?.reasonId && !UNANSWERED_REASONS.includes(failure.reasonId),
    );
    const names = new Set(fileNames);
    const filesLeft = () => run.sourceFiles.filter((file) => names.has(getFileName(file)));
    // The documents of all rows are made from the same files.
    if (dataRows) return dataRows.rows.length > answered.length ? { files: filesLeft(), dataRows } : NOTHING;
    for (const { fileName } of answered) names.delete(fileName);
    // Alone, they would become a merged document of their own.
    if (names.size > 0) for (const name of merged) names.add(name);
    return { files: filesLeft() };
  }
}
