import type { WritableSignal } from '@angular/core';
import { Injectable, computed, inject, linkedSignal, signal, untracked } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import type { SavedWorkflowChanges, WorkflowMode } from '@orvend/shared-utils';
import { WorkflowManagerService, WorkflowRunStatusService, editedNow, workflowModeOf } from '@orvend/shared-utils';
import { LiveRunNotice, WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import type { OpenedStep } from '@orvend/workflow-utils';
import { INITIAL_RUN_STATE, isLiveStatus } from '@orvend/workflow-utils';
import { asyncScheduler, throttleTime } from 'rxjs';

/** Drawing each event of a large run would take a third of a weak computer's time away from the run. */
const DRAWN_EVERY_MS = 200;

/**
 * The workflow that the builder shows. Code that waits for something passes the `workflowId` from before the wait,
 * since another workflow may be open afterwards.
 */
@Injectable()
export class OpenWorkflow {
  private readonly manager = inject(WorkflowManagerService);
  private readonly store = inject(WorkflowStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly notice = inject(LiveRunNotice);

  readonly id = this.manager.id.asReadonly();
  readonly name = this.manager.name.asReadonly();
  /** "" while no workflow is open. */
  readonly title = computed(() => (this.manager.isActive() ? this.name() : ''));
  readonly steps = this.store.builder.steps;
  /** "" when none is chosen, like `destFolder`. */
  readonly sourceFolder = this.manager.sourceFolder.asReadonly();
  readonly destFolder = this.manager.destFolder.asReadonly();
  /** The workflow's entry in the list; a new workflow has none before its first change. */
  readonly entry = computed(() => this.manager.savedWorkflows().find(({ id }) => id === this.id()));
  readonly mode = computed<WorkflowMode>(() => workflowModeOf(this.entry() ?? {}));
  readonly isAutomatic = computed(() => this.mode() === 'auto');
  /** Whether the documents folder is being watched. */
  readonly isWatching = computed(() => this.entry()?.watchEnabled === true);

  /** False until the builder holds the steps of `id`. Before that, nothing may be stored, run or changed. */
  readonly isLoaded = this.manager.isInBuilder;

  /** Its current or last run, which goes on without the page. */
  readonly run = computed(() => this.store.runs().get(this.id()) ?? INITIAL_RUN_STATE);
  private readonly status = computed(() => this.run().status);
  private readonly nextDrawing = toSignal(
    toObservable(this.run).pipe(throttleTime(DRAWN_EVERY_MS, asyncScheduler, { leading: true, trailing: true })),
  );
  /** The run for what shows its progress, which follows a little later; another workflow or status shows at once. */
  readonly drawnRun = computed(() => {
    this.id();
    this.status();
    this.nextDrawing();
    return untracked(this.run);
  });
  /** Also while a run is being prepared or stopped. */
  readonly isRunning = computed(() => isLiveStatus(this.status()));
  /** Whether the workflow can't be changed at the moment. */
  readonly isLocked = computed(() => this.isRunning() || !this.isLoaded());

  /** The selected step; -1 for none. When steps change, the selection keeps its place as far as possible. */
  readonly selectedIndex = linkedSignal<readonly OpenedStep[], number>({
    source: this.steps,
    computation: ({ length }, before) => Math.min(Math.max(before?.value ?? 0, 0), length - 1),
  });

  private readonly openings = signal(0);
  /** Changes whenever a workflow is opened, even if it is the same one again. */
  readonly opening = computed(() => `${this.openings()} ${this.id()}`);

  /** A signal that returns to its initial value whenever a workflow is opened. */
  whileOpen<T>(initial: T): WritableSignal<T> {
    return linkedSignal({ source: this.opening, computation: () => initial });
  }

  /** Whether the workflow can be changed. During a run it also tells the person why it can't. */
  mayChange(): boolean {
    return !this.notice.isInTheWay(this.id()) && !this.isLocked();
  }

  /** Called after the steps of another workflow were put into the builder. */
  markOpened(): void {
    this.openings.update((count) => count + 1);
    this.selectedIndex.set(Math.min(0, this.steps().length - 1));
  }

  setSourceFolder(sourceFolder: string, workflowId = this.id()): void {
    if (workflowId === this.id()) this.manager.setSourceFolder(sourceFolder);
    this.changeEntry({ sourceFolder, ...editedNow() }, workflowId);
  }

  setDestFolder(destFolder: string, workflowId = this.id()): void {
    if (workflowId === this.id()) this.manager.setDestFolder(destFolder);
    this.changeEntry({ destFolder, ...editedNow() }, workflowId);
  }

  /** Changes the workflow's row in the list and stores it; a workflow that was deleted meanwhile stays deleted. */
  changeEntry(changes: SavedWorkflowChanges, workflowId = this.id()): void {
    if (workflowId === this.id()) this.ensureListed();
    this.manager.changeEntry(workflowId, changes);
  }

  /** Adds a new workflow to the list, which happens with its first change. */
  ensureListed(): void {
    this.manager.ensureEntry(this.steps().length);
  }

  /** Removes the result of the last run after a change, since it no longer describes the workflow. A live run stays. */
  forgetFinishedRun(): void {
    const id = this.id();
    if (this.runs.isLive(id)) return;
    this.store.resetRun(id);
    this.badges.clear(id);
  }
}
