import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { AnalyticsEventName, describeWatchStop, folderName } from '@orvend/core-utils';
import { AuthStore, SettingsStore, WatchFolderService } from '@orvend/settings-data-access';
import {
  WORKFLOW_EXPORT_HANDLER,
  WorkflowManagerService,
  WorkflowRunStatusService,
  isWorkflowRunnable,
} from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { FolderWatches, WATCH_DEBOUNCE_MS, WorkflowStore, hasOneFolder } from '@orvend/workflow-data-access';
import type { WorkflowRowAutomaticEvent, WorkflowRowOpenEvent, WorkflowRowRenameEvent } from '@orvend/workflow-ui';
import { isHeldBack } from '@orvend/workflow-utils';
import { WorkflowDeletion } from '../builder/workflow-deletion';
import { LastRunsService } from './last-runs.service';
import type { WorkflowRowModel } from './workflow-rows';
import { byRecency, checkStored, hasStoredBlockers } from './workflow-rows';

/** Rows and actions for all lists of workflows. Folders aren't checked, since a slow drive would delay the list. */
@Injectable({ providedIn: 'root' })
export class WorkflowListService {
  private readonly workflows = inject(WorkflowManagerService);
  private readonly lastRuns = inject(LastRunsService);
  private readonly settings = inject(SettingsStore);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly live = inject(WorkflowStore).liveWorkflows;
  private readonly watches = inject(FolderWatches);
  private readonly watchFolders = inject(WatchFolderService);
  private readonly deletion = inject(WorkflowDeletion);
  private readonly analytics = inject(AnalyticsService);
  private readonly notifications = inject(NotificationStore);
  private readonly router = inject(Router);
  private readonly exportWorkflow = inject(WORKFLOW_EXPORT_HANDLER, { optional: true });

  readonly isSignedOut = inject(AuthStore).isSignedOut;

  /** Workflows that watch a folder which is gone. */
  private readonly lost = signal<ReadonlySet<string>>(new Set());
  /** Whether an entry has blockers. Entries are replaced when they change, so each is checked only once. */
  private readonly judged = new WeakMap<SavedWorkflowEntry, boolean | undefined>();

  /** Sorted by the last run or change, newest first. */
  readonly rows = computed<readonly WorkflowRowModel[]>(() => {
    const { executionMode } = this.settings.settings();
    return this.workflows
      .savedWorkflows()
      .map((entry): WorkflowRowModel => {
        const lastRun = this.lastRuns.of(entry);
        const judge = () => this.hasBlockers(entry);
        return {
          entry,
          lastRunAt: lastRun?.startedAt ?? null,
          lastRunFailed: lastRun?.failed ?? false,
          sourceUnreadable: this.lost().has(entry.id),
          watchPaused: isHeldBack(entry, executionMode),
          running: this.live().has(entry.id),
          // A getter, so that only the rows that are drawn are checked.
          get hasBlockers() {
            return judge();
          },
        };
      })
      .sort(byRecency);
  });

  constructor() {
    const stop = this.watchFolders.followStatuses((statuses) =>
      this.lost.set(new Set(statuses.flatMap(({ id, outOfReach }) => (outOfReach ? id : [])))),
    );
    inject(DestroyRef).onDestroy(stop);
  }

  open({ entry, openMethod }: WorkflowRowOpenEvent): void {
    const wasActive = this.workflows.isActive() && entry.id === this.workflows.id();
    // If the workflow is open already, the builder may hold newer changes than its entry.
    if (!wasActive) this.workflows.loadFromIndex(entry);
    const runPhase = this.badges.badgeFor(entry.id)?.phase;
    this.badges.acknowledge(entry.id);
    void this.router.navigate(['/build']);
    this.analytics.track(AnalyticsEventName.WorkflowOpened, {
      workflow_id: entry.id,
      step_count: entry.stepCount,
      watch_enabled: entry.watchEnabled === true,
      run_phase: runPhase,
      open_method: openMethod,
      was_active: wasActive,
    });
  }

  rename({ entry, name }: WorkflowRowRenameEvent): void {
    this.workflows.renameInIndex(entry.id, name);
  }

  /** The handler tells the person about the result. */
  async export(entry: SavedWorkflowEntry): Promise<void> {
    await this.exportWorkflow?.(entry);
  }

  /** Called after the person has confirmed. A workflow isn't deleted if a run has begun in the meantime. */
  remove({ id }: SavedWorkflowEntry): void {
    this.deletion.delete(id);
  }

  async toggleAutomatic({ entry, enabled }: WorkflowRowAutomaticEvent): Promise<void> {
    const [blocker] = checkStored(entry, true)?.blockers ?? [];
    const hasConflict = hasOneFolder(entry);
    const isAvailable = isWorkflowRunnable(entry) && !blocker && !hasConflict;
    this.analytics.track(AnalyticsEventName.WatchToggled, {
      workflow_id: entry.id,
      enabled,
      watch_available: isAvailable,
      watch_paused: this.rows().find((row) => row.entry.id === entry.id)?.watchPaused ?? false,
      folders_conflict: hasConflict,
      debounce_ms: WATCH_DEBOUNCE_MS,
      step_count: entry.stepCount,
    });
    if (!enabled) await this.watches.switchOff(entry);
    else if (isAvailable) await this.switchOn(entry);
    else {
      this.notifications.notify(
        'warning',
        blocker
          ? `"${entry.name}" can't run automatically yet — ${blocker.title}: ${blocker.explanation}`
          : `"${entry.name}" needs a source folder, an output folder and at least one step before it can run automatically.`,
      );
    }
  }

  /** The builder has a banner for what goes wrong here. */
  private async switchOn(entry: SavedWorkflowEntry): Promise<void> {
    await this.watches.switchOn(entry);
    const {
      watchStopped,
      name,
      sourceFolder = '',
    } = this.workflows.savedWorkflows().find(({ id }) => id === entry.id) ?? entry;
    if (!watchStopped) return;
    const facts = { workflowName: name, watchedFolderName: folderName(sourceFolder) };
    const { title, body } = describeWatchStop(watchStopped, facts);
    this.notifications.notify('warning', `${title} ${body}`);
  }

  private hasBlockers(entry: SavedWorkflowEntry): boolean | undefined {
    if (!this.judged.has(entry)) this.judged.set(entry, hasStoredBlockers(entry));
    return this.judged.get(entry);
  }
}
