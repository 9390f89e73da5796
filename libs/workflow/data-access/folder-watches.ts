import { Injectable, inject } from '@angular/core';
import { NotificationStore } from '@orvend/core-data-access';
import type { WatchFolderConfig, WatchStopReason } from '@orvend/core-utils';
import { endlessWatchReason } from '@orvend/core-utils';
import { WatchFolderService } from '@orvend/settings-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';

/** How long a watched folder has to be quiet before a run, so that a large copy becomes one run. */
export const WATCH_DEBOUNCE_MS = 3000;

const WATCH_FAILED = "Couldn't update folder watching. Try again.";
const MODE_FAILED = "Couldn't change how this workflow runs. Try again.";

/**
 * Switches the watching of saved workflows on and off, and tells the person. A slow drive can delay an answer: it is
 * ignored if the same workflow was switched again in the meantime.
 */
@Injectable({ providedIn: 'root' })
export class FolderWatches {
  private readonly watches = inject(WatchFolderService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly notifications = inject(NotificationStore);

  /** The last request about each workflow that waits for its answer. */
  private readonly asked = new Map<string, symbol>();

  isOn(workflowId: string): boolean {
    return this.find(workflowId)?.watchEnabled === true;
  }

  async switchOn(entry: SavedWorkflowEntry): Promise<void> {
    const { id, name } = entry;
    this.workflows.setWatchStopped(id, null);
    await this.orTell(WATCH_FAILED, async () => {
      if (!(await this.watch(entry))) return;
      this.workflows.changeEntry(id, { mode: 'auto', watchEnabled: true });
      this.notifications.notify(
        'success',
        `Watching the source folder — "${name}" runs automatically when new files land while the app is open.`,
      );
    });
  }

  /** The workflow stays automatic, and therefore shows as paused. */
  async switchOff({ id, name }: SavedWorkflowEntry): Promise<void> {
    await this.orTell(WATCH_FAILED, async () => {
      if (!(await this.remove(id))) return;
      this.workflows.changeEntry(id, { watchEnabled: false });
      this.notifications.notify('info', `Stopped watching the source folder for "${name}".`);
    });
  }

  async makeManual({ id, watchEnabled }: SavedWorkflowEntry): Promise<void> {
    // Without waiting for the answer, so that the person can change their mind, or the folder.
    this.workflows.changeEntry(id, { mode: 'manual', watchEnabled: false });
    if (!watchEnabled && !this.asked.has(id)) return;
    await this.orTell(MODE_FAILED, async () => {
      try {
        await this.remove(id);
      } catch (error) {
        // The folder is still being watched.
        this.workflows.changeEntry(id, { mode: 'auto', watchEnabled: true });
        throw error;
      }
    });
  }

  /** Called after the workflow's folders have changed. Returns whether the new folder is watched. */
  async follow(workflowId: string): Promise<boolean> {
    return this.orTell(WATCH_FAILED, async () => {
      const entry = this.find(workflowId);
      return entry?.watchEnabled === true && this.watch(entry);
    });
  }

  /** Called when a workflow is deleted. If this fails, the next start removes the watch. */
  end(workflowId: string): void {
    this.remove(workflowId).catch(() => undefined);
  }

  /** Watches the workflow's documents folder. Returns false if that fails, and the workflow's row then says why. */
  private async watch(entry: SavedWorkflowEntry): Promise<boolean> {
    const watch = watchOf(entry);
    const wayBack = hasOneFolder(entry) ? [] : await this.ask(entry.id, this.watches.wayBack(watch));
    if (wayBack === undefined) return false;
    const endless = endlessWatchReason(wayBack);
    if (endless) {
      await this.stopByItself(entry.id, endless);
      return false;
    }
    const outcome = await this.ask(entry.id, this.watches.save(watch));
    if (outcome === 'failed') await this.stopByItself(entry.id, 'watch-failed');
    if (outcome === undefined || outcome === 'failed') return false;
    const now = this.find(entry.id) ?? entry;
    // Another folder may have been picked before this one was watched.
    const isSame = now.sourceFolder === entry.sourceFolder && now.destFolder === entry.destFolder;
    return isSame || this.watch(now);
  }

  /** Stores the reason with the workflow, since the person may be on another page. */
  private async stopByItself(workflowId: string, reason: WatchStopReason): Promise<void> {
    if (!(await this.remove(workflowId))) return;
    this.workflows.changeEntry(workflowId, { watchEnabled: false });
    this.workflows.setWatchStopped(workflowId, reason);
  }

  private async remove(workflowId: string): Promise<boolean> {
    return (
      (await this.ask(
        workflowId,
        this.watches.remove(workflowId).then(() => true),
      )) ?? false
    );
  }

  /** Returns undefined if a newer request for the same workflow has replaced this one, even if this one failed. */
  private async ask<T>(workflowId: string, answer: Promise<T>): Promise<T | undefined> {
    const request = Symbol();
    this.asked.set(workflowId, request);
    const isLast = () => this.asked.get(workflowId) === request;
    try {
      const answered = await answer;
      return isLast() ? answered : undefined;
    } catch (error) {
      if (isLast()) throw error;
      return undefined;
    } finally {
      if (isLast()) this.asked.delete(workflowId);
    }
  }

  private async orTell<T>(failure: string, step: () => Promise<T>): Promise<T | false> {
    try {
      return await step();
    } catch {
      this.notifications.notify('error', failure);
      return false;
    }
  }

  private find(workflowId: string): SavedWorkflowEntry | undefined {
    return this.workflows.savedWorkflows().find(({ id }) => id === workflowId);
  }
}

/** Results would land among the documents that are watched, and start the next run. */
export function hasOneFolder({ sourceFolder = '', destFolder = '' }: Partial<SavedWorkflowEntry>): boolean {
  return sourceFolder !== '' && sourceFolder.toLowerCase() === destFolder.toLowerCase();
}

const watchOf = ({ id, name, sourceFolder = '', destFolder = '' }: SavedWorkflowEntry): WatchFolderConfig => ({
  id,
  watchPath: sourceFolder,
  workflowId: id,
  workflowName: name,
  destPath: destFolder,
  enabled: true,
  debounceMs: WATCH_DEBOUNCE_MS,
  createdAt: new Date().toISOString(),
});
