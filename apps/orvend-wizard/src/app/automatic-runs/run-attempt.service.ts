import { DestroyRef, Injectable, computed, effect, inject, untracked } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunAttempt, RunAttemptReasonId } from '@orvend/core-utils';
import { attemptAutoStarts, attemptExpired, attemptStatusFor } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { LiveRunNotice, WorkflowRunService } from '@orvend/workflow-data-access';
import type { ArrivedFiles, AttemptEntry, RunAttemptInput } from './attempt-entry';
import { attemptEntry, isAttemptEntry } from './attempt-entry';
import { AutomaticRunGate } from './automatic-run-gate.service';
import type { AttemptStartResult, RunCause } from './automatic-run-starter.service';
import { AutomaticRunStarter, WORKFLOW_IS_GONE } from './automatic-run-starter.service';
import { partsOf, stoppedRun } from './cut-off-run';

/** The time between two looks at the waiting rows: not every cause gives a sign when it has gone. */
export const SWEEP_MS = 300_000;

/**
 * Owns the rows of automatic runs that didn't start. A waiting one always settles: its run starts as soon as its cause has
 * gone, however long that takes; or, when it was left for later, its files run in another way or it gives up after a day.
 *
 * The files of an automatic run stand in a row as well, which nobody sees: the folder watcher offers no file twice, so
 * they would be forgotten if the application ended before the run. What such rows come to is settled here, too.
 */
@Injectable({ providedIn: 'root' })
export class RunAttemptService {
  private readonly bridge = inject(BridgeService);
  private readonly history = inject(HistoryStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly notice = inject(LiveRunNotice);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly gate = inject(AutomaticRunGate);
  private readonly starter = inject(AutomaticRunStarter);
  private readonly destroyRef = inject(DestroyRef);

  private hasBegun = false;
  private sweeping = false;
  private isSweepDue = false;
  private waitedAtStart: ReadonlySet<string> = new Set();
  private readonly watching = computed(() =>
    this.workflows
      .savedWorkflows()
      .flatMap((workflow) => (workflow.watchEnabled ? workflow.id : []))
      .join(),
  );

  constructor() {
    // Looks at the rows again whenever something that holds them back has changed.
    effect(() => {
      this.workflows.names();
      this.watching();
      this.gate.outOfReach();
      this.gate.hold();
      untracked(() => void this.settleAll());
    });
  }

  /**
   * From now on, waiting rows start their runs. The history must be loaded: its rows are looked at right away. When it
   * may be outdated, their files may have run already, and wait until somebody asks for them.
   */
  begin(mayBeOutdated: boolean): void {
    this.hasBegun = true;
    this.settleCutOff(mayBeOutdated);
    if (mayBeOutdated) this.leaveToPerson();
    this.waitedAtStart = new Set(
      this.waiting().flatMap(({ workflowId, attempt }) => attempt.waitingFiles.map((file) => `${workflowId} ${file}`)),
    );
    const timer = setInterval(() => void this.lookAgain(), SWEEP_MS);
    this.destroyRef.onDestroy(() => clearInterval(timer));
    this.destroyRef.onDestroy(this.runs.onRunFinished(() => void this.settleAll()));
    // A drive may be back.
    this.destroyRef.onDestroy(this.bridge.on('watch:statuses-changed', () => void this.settleAll()));
    void this.settleAll();
  }

  /** Answers the id of the row that holds the files now; a workflow has one row for each cause. */
  record(input: RunAttemptInput): string {
    return this.history.upsertAttempt(attemptEntry(input, attemptStatusFor(input.reason)));
  }

  /** Runs a workflow on files that have just arrived, or records why that isn't possible. */
  async take(arrived: ArrivedFiles): Promise<AttemptStartResult> {
    // During a pause only files come that a folder was left with.
    const cause = this.gate.outOfReach() ?? this.gate.hold();
    if (cause) {
      this.record({ ...arrived, reason: cause });
      return { started: false, reason: cause };
    }
    // Recorded before anything is awaited: the watcher counts these files as seen, and won't offer them again.
    const row = attemptEntry({ ...arrived, reason: 'run-in-progress' }, 'running');
    this.history.recordRun(row);
    const result = await this.tryStart(row, 'arrival');
    if (result.started) return result;
    const { reason, blockerLine } = result;
    const files = this.history.filesLeftIn(row.id);
    if (reason && files.length > 0) this.record({ ...arrived, files, reason, blockerLine });
    this.history.settleAttempt(row.id);
    return result;
  }

  /** Whether the file waited at the start. The watcher offers it again if it had no time to note it before the end. */
  isFromBefore(workflowId: string, file: string): boolean {
    return this.waitedAtStart.has(`${workflowId} ${file}`);
  }

  /** The person asks for it, so this also starts what was left for later. */
  async runNow(id: string): Promise<void> {
    const row = this.findWaiting(id);
    if (!row || this.gate.outOfReach() || this.notice.isInTheWay(row.workflowId ?? '')) return;
    await this.startWaiting(row, 'person');
  }

  /** Counts the files of all workflows that will run as soon as somebody is signed in and online. */
  waitingFileCount(): number {
    if (this.gate.hold()) return 0;
    return this.waiting()
      .filter((row) => attemptAutoStarts(row.attempt.reason) && !this.isSwitchedOff(row))
      .reduce((count, { attempt }) => count + attempt.waitingCount, 0);
  }

  /** Looks at every waiting row again. One sweep at a time; what changes during one is looked at after it. */
  async settleAll(now = Date.now()): Promise<void> {
    this.isSweepDue = true;
    if (this.sweeping) return;
    this.sweeping = true;
    try {
      while (this.isSweepDue) {
        this.isSweepDue = false;
        await this.sweep(now);
      }
    } finally {
      this.sweeping = false;
    }
  }

  private async sweep(now: number): Promise<void> {
    this.settleCutOff();
    this.relabel(now);
    // Oldest first: where workflows save into one folder, a busy one would otherwise never let the others have it.
    for (const { id } of this.waiting().reverse()) {
      if (this.gate.outOfReach()) break;
      // The row may have changed while others were started.
      const row = this.findWaiting(id);
      if (row && attemptAutoStarts(row.attempt.reason) && !this.holdOf(row)) await this.startWaiting(row, 'wait');
    }
    // The rows that still wait may have another reason by now.
    this.relabel(now);
  }

  private async lookAgain(): Promise<void> {
    // The first read of the workflows or of the history may have failed.
    if (!this.workflows.isIndexLoaded()) await this.workflows.loadIndex();
    await this.history.loadHistory();
    await this.settleAll();
  }

  /**
   * Gives up what was left for later and has waited too long, and what waits for a deleted workflow. The others are
   * promised a run, and say what holds it.
   */
  private relabel(now: number): void {
    const outcomes = new Map<string, RunAttempt>();
    for (const row of this.waiting()) {
      const { id, attempt } = row;
      if (this.workflows.isIndexLoaded() && !this.workflows.names().has(row.workflowId ?? '')) {
        outcomes.set(id, { ...attempt, status: 'didnt-run', ...WORKFLOW_IS_GONE });
      } else if (attemptAutoStarts(attempt.reason)) {
        const reason = this.holdOf(row) ?? attempt.reason;
        if (reason !== attempt.reason) outcomes.set(id, { ...attempt, reason });
      } else if (attemptExpired(attempt, now)) {
        outcomes.set(id, { ...attempt, status: 'didnt-run' });
      }
    }
    if (outcomes.size > 0) this.history.settleAttempts(outcomes);
  }

  /** What keeps the row's run from starting by itself, if anything does. */
  private holdOf(row: AttemptEntry): RunAttemptReasonId | undefined {
    const { workflowId = '', attempt } = row;
    const cause = this.gate.outOfReach() ?? this.gate.hold();
    if (cause) return cause;
    if (this.isSwitchedOff(row)) return 'switched-off';
    const isBusy = this.runs.isLive(workflowId) || this.runs.destFolderInUse(attempt.destFolder, workflowId);
    return isBusy ? 'run-in-progress' : undefined;
  }

  private async startWaiting(waiting: AttemptEntry, cause: RunCause): Promise<void> {
    // Tried before the row goes out of sight: somebody may be reading there why nothing runs.
    if (waiting.attempt.reason === 'not-noted' && !(await this.hasRoomAgain(waiting))) return;
    const row = this.findWaiting(waiting.id);
    if (!this.hasBegun || !row) return;
    const { id, attempt } = row;
    // From here on, new files wait in a row of their own.
    this.history.settleAttempt(id, { ...attempt, status: 'running' });
    const result = await this.tryStart(row, cause);
    if (result.started) return;
    const { reason = attempt.reason, blockerLine } = result;
    this.history.settleAttempt(id, { status: attemptStatusFor(reason), reason, ...(blockerLine && { blockerLine }) });
  }

  private async tryStart(row: AttemptEntry, cause: RunCause): Promise<AttemptStartResult> {
    try {
      return (await this.isNoted(row)) ? await this.starter.start(row, cause) : { started: false, reason: 'not-noted' };
    } catch (error) {
      this.history.settleAttempt(row.id, { ...row.attempt, status: 'waiting' });
      throw error;
    }
  }

  private hasRoomAgain(row: AttemptEntry): Promise<boolean> {
    // Without a change, but it stores the history once more.
    this.history.settleAttempt(row.id, row.attempt);
    return this.isNoted(row);
  }

  /** A run that is cut off before anybody has noted it would do everything a second time. */
  private async isNoted({ id, attempt }: AttemptEntry): Promise<boolean> {
    if (!(await this.history.isStored())) return false;
    const { configId, waitingFiles } = attempt;
    // Before the run: the watcher would offer the files again to a page that follows a crash.
    if (configId) await this.bridge.invoke('watch:take', { id: configId, files: waitingFiles }).catch(() => undefined);
    const run = { runId: id, documents: attempt.waitingFiles, resultsFolder: attempt.destFolder };
    return this.bridge.invoke('run:begin', run).then(
      () => true,
      () => false,
    );
  }

  /** Only automatic runs go on by themselves, unless they were stopped. In doubt, the files of all wait for the person. */
  private settleCutOff(isInDoubt = false): void {
    for (const row of this.history.cutOffRuns().filter(isAttemptEntry)) {
      const goesOn = row.trigger === 'watch' && !row.attempt.isStopped;
      this.history.replaceBy(row.id, goesOn || isInDoubt ? partsOf(row) : [stoppedRun(row)]);
    }
  }

  private leaveToPerson(): void {
    const waitingSince = new Date().toISOString();
    const rows = this.waiting().filter(({ attempt }) => attemptAutoStarts(attempt.reason));
    this.history.settleAttempts(
      new Map(rows.map(({ id, attempt }) => [id, { ...attempt, reason: 'may-have-run', waitingSince }])),
    );
  }

  private waiting(): AttemptEntry[] {
    return this.history.waitingAttempts().filter(isAttemptEntry);
  }

  private findWaiting(id: string): AttemptEntry | undefined {
    return this.waiting().find((row) => row.id === id);
  }

  private isSwitchedOff({ workflowId }: AttemptEntry): boolean {
    const workflow = this.workflows.savedWorkflows().find(({ id }) => id === workflowId);
    return workflow !== undefined && !workflow.watchEnabled;
  }
}
