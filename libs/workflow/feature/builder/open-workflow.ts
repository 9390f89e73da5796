import type { WritableSignal } from '@angular/core';
import { Injectable, computed, inject, linkedSignal, signal } from '@angular/core';
import type { SavedWorkflowChanges, WorkflowMode } from '@orvend/shared-utils';
import { WorkflowManagerService, WorkflowRunStatusService, editedNow, workflowModeOf } from '@orvend/shared-utils';
import { LiveRunNotice, WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import type { OpenedStep } from '@orvend/workflow-utils';
import { INITIAL_RUN_STATE, isLiveStatus } from '@orvend/workflow-utils';

/**
 * The workflow that the builder shows, for everything on the page. Whoever waits for an answer keeps the id from before
 * the wait and hands it back: by then another workflow may be open.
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
  /** Its row in the list of workflows; a new workflow has none before its first change. */
  readonly entry = computed(() => this.manager.savedWorkflows().find(({ id }) => id === this.id()));
  readonly mode = computed<WorkflowMode>(() => workflowModeOf(this.entry() ?? {}));
  readonly isAutomatic = computed(() => this.mode() === 'auto');
  /** The switch: its documents folder is being watched. */
  readonly isWatching = computed(() => this.entry()?.watchEnabled === true);

  /** False until the steps are those of `id`. Whatever stores, runs or mends the workflow waits for it. */
  readonly isLoaded = this.manager.isInBuilder;

  /** Its current or last run, which goes on without the page. */
  readonly run = computed(() => this.store.runs().get(this.id()) ?? INITIAL_RUN_STATE);
  /** Also while a run is being prepared or stopped. */
  readonly isRunning = computed(() => isLiveStatus(this.run().status));
  /** Nothing of the workflow may be changed now. */
  readonly isLocked = computed(() => this.isRunning() || !this.isLoaded());

  /** -1 when no step is selected. Among other steps it stays in its place, as far as there is one. */
  readonly selectedIndex = linkedSignal<readonly OpenedStep[], number>({
    source: this.steps,
    computation: ({ length }, before) => Math.min(Math.max(before?.value ?? 0, 0), length - 1),
  });

  private readonly openings = signal(0);
  /** Another text for each workflow that is opened, also when it is the same one again. */
  readonly opening = computed(() => `${this.openings()} ${this.id()}`);

  /** A value that is forgotten as soon as a workflow is opened. */
  whileOpen<T>(initial: T): WritableSignal<T> {
    return linkedSignal({ source: this.opening, computation: () => initial });
  }

  /** For a press that would change the workflow: one that comes too late hears why nothing happens. */
  mayChange(): boolean {
    return !this.notice.isInTheWay(this.id()) && !this.isLocked();
  }

  /** For whoever has put another workflow's steps on the page. */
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

  /** A workflow is listed from its first change on. */
  ensureListed(): void {
    this.manager.ensureEntry(this.steps().length);
  }

  /** What the last run came to no longer describes the workflow. A live run stays. */
  forgetFinishedRun(): void {
    const id = this.id();
    if (this.runs.isLive(id)) return;
    this.store.resetRun(id);
    this.badges.clear(id);
  }
}
