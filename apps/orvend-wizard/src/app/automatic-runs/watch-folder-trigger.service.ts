import { DestroyRef, Injectable, effect, inject, signal, untracked } from '@angular/core';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunAttemptReasonId, WatchFolderConfig, WatchStopReason } from '@orvend/core-utils';
import { endlessWatchReason } from '@orvend/core-utils';
import type { WatchCatchupItem, WatchTriggeredEvent } from '@orvend/settings-data-access';
import { AuthStore, SettingsStore, WatchFolderService } from '@orvend/settings-data-access';
import { WorkflowManagerService, workflowModeOf } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import type { ArrivedFiles } from './attempt-entry';
import { LostConnectionService } from './lost-connection.service';
import { RunAttemptService } from './run-attempt.service';

/** The most files that arrived while the application was closed and run without asking. */
export const CATCHUP_AUTO_RUN_LIMIT = 20;
const CATCHUP_RETRY_MS = 60_000;

/** Refusals whose cause can't clear while the workflow stays as it is. */
const STOPS: { readonly [Reason in RunAttemptReasonId]?: WatchStopReason } = {
  'documents-folder-missing': 'folder-missing',
  'results-in-watched-folder': 'results-in-watched-folder',
  'results-come-back': 'results-come-back',
};

/** Turns files that arrive in watched folders into runs, also those that arrived while the application was closed. */
@Injectable({ providedIn: 'root' })
export class WatchFolderTriggerService {
  private readonly watches = inject(WatchFolderService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly attempts = inject(RunAttemptService);
  private readonly lostConnections = inject(LostConnectionService);
  private readonly settings = inject(SettingsStore);
  private readonly auth = inject(AuthStore);
  private readonly notifications = inject(NotificationStore);
  private readonly destroyRef = inject(DestroyRef);

  private readonly started = signal(false);
  private reconciled = false;
  private catchupAsked = false;

  constructor() {
    // The settings or the workflows may come late, when their first read failed.
    effect(() => {
      if (this.settings.settingsLoaded() && this.workflows.isIndexLoaded()) untracked(() => this.reconcile());
    });
    // Waits for the sign-in: the watcher offers each missed file once, and without a session none could run.
    effect(() => {
      if (this.started() && this.auth.isSignedIn()) untracked(() => void this.catchUp());
    });
  }

  /**
   * Needs the settings, the workflows and the history. When these may be outdated, files that wait in them may have run
   * already, so none of them runs without asking.
   */
  start(mayBeOutdated: boolean): void {
    this.reconcile();
    // Before any run starts: the rows that are marked as running belong to runs that were cut off.
    this.attempts.begin(mayBeOutdated);
    this.lostConnections.start();
    this.destroyRef.onDestroy(
      this.watches.onTriggered((event) => (event.areMissed ? this.takeMissed(event) : void this.take(event))),
    );
    this.started.set(true);
  }

  /** Marks the workflows that have a stored watch as watching, and removes watches that lead nowhere. */
  private reconcile(): void {
    // Workflows and watches that couldn't be read would look like deleted ones.
    if (this.reconciled || !this.settings.settingsLoaded() || !this.workflows.isIndexLoaded()) return;
    this.reconciled = true;
    const known = new Set(this.workflows.savedWorkflows().map(({ id }) => id));
    const watching = new Set<string>();
    for (const watch of this.settings.settings().watchFolders) {
      if (known.has(watch.workflowId) && watch.enabled && !isEndless(watch)) {
        watching.add(watch.workflowId);
        void this.stopIfEndless(watch);
      } else {
        this.retire(watch.id);
      }
    }
    this.workflows.savedWorkflows.update((entries) =>
      entries.map((entry) => {
        const watchEnabled = watching.has(entry.id);
        const mode = watchEnabled ? 'auto' : workflowModeOf(entry);
        return entry.watchEnabled === watchEnabled && entry.mode === mode ? entry : { ...entry, watchEnabled, mode };
      }),
    );
  }

  /** Earlier versions let workflows feed each other, and somebody may have linked their folders since. */
  private async stopIfEndless(watch: WatchFolderConfig): Promise<void> {
    const reason = endlessWatchReason(await this.watches.wayBack(watch));
    if (reason) await this.stopWatching({ configId: watch.id, workflowId: watch.workflowId }, reason);
  }

  private async take(event: WatchTriggeredEvent): Promise<void> {
    const workflow = this.findWorkflow(event.workflowId);
    if (!workflow) {
      this.takeForMissing(event);
      return;
    }
    const arrived = { ...arrivedFiles(event), workflowName: workflow.name };
    const result = await this.attempts.take(arrived);
    const stop = !result.started && result.reason && STOPS[result.reason];
    // When the person has picked other folders meanwhile, their watch has the same id and has to stay.
    if (stop && hasSameFolders(workflow, this.findWorkflow(workflow.id))) await this.stopWatching(event, stop);
  }

  private takeForMissing(event: WatchTriggeredEvent): void {
    if (!this.workflows.isIndexLoaded()) {
      this.attempts.record({ ...arrivedFiles(event), reason: 'run-in-progress' });
      return;
    }
    this.retire(event.configId);
    this.notifications.notify(
      'warning',
      `Stopped watching a folder because its workflow "${event.workflowName}" no longer exists.`,
    );
  }

  private async stopWatching(
    { configId, workflowId }: Pick<WatchTriggeredEvent, 'configId' | 'workflowId'>,
    reason: WatchStopReason,
  ): Promise<void> {
    await this.watches.remove(configId);
    // What the person wants stays: the workflow reads "stopped", not "manual".
    this.workflows.changeEntry(workflowId, { watchEnabled: false });
    this.workflows.setWatchStopped(workflowId, reason);
  }

  private async catchUp(): Promise<void> {
    if (this.catchupAsked || !this.auth.isSignedIn()) return;
    this.catchupAsked = true;
    let items: WatchCatchupItem[];
    try {
      items = await this.watches.catchup();
    } catch {
      this.catchupAsked = false;
      const retry = setTimeout(() => void this.catchUp(), CATCHUP_RETRY_MS);
      this.destroyRef.onDestroy(() => clearTimeout(retry));
      return;
    }
    // All at once: each is safe in the history right away, and none waits for the folders of another.
    for (const item of items) this.takeMissed(item);
  }

  private takeMissed(item: WatchCatchupItem): void {
    const files = item.files.filter((file) => !this.attempts.isFromBefore(item.workflowId, file));
    if (files.length === 0) return;
    const reason = item.mayHaveRun ? 'may-have-run' : files.length > CATCHUP_AUTO_RUN_LIMIT ? 'not-now' : undefined;
    if (reason) this.attempts.record({ ...arrivedFiles(item), files, reason });
    else void this.take({ ...item, files });
  }

  /** A watch that can't be removed is found again at the next start. */
  private retire(id: string): void {
    this.watches.remove(id).catch(() => undefined);
  }

  private findWorkflow(id: string): SavedWorkflowEntry | undefined {
    return this.workflows.savedWorkflows().find((entry) => entry.id === id);
  }
}

const arrivedFiles = (event: WatchTriggeredEvent): ArrivedFiles => ({
  workflowId: event.workflowId,
  workflowName: event.workflowName,
  files: event.files,
  sourceFolder: event.watchPath,
  destFolder: event.destPath,
  configId: event.configId,
});

const hasSameFolders = (workflow: SavedWorkflowEntry, now: SavedWorkflowEntry | undefined): boolean =>
  workflow.sourceFolder === now?.sourceFolder && workflow.destFolder === now?.destFolder;

/** Every result would start the next run. */
const isEndless = ({ watchPath, destPath }: WatchFolderConfig): boolean =>
  destPath !== '' && destPath.toLowerCase() === watchPath.toLowerCase();
