import { Injectable, inject } from '@angular/core';
import { NotificationStore } from '@orvend/core-data-access';
import type { WatchFolderConfig, WatchStopReason } from '@orvend/core-utils';
import { WatchFolderService } from '@orvend/settings-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';

/** How long a watched folder has to be quiet before a run, so that a large copy becomes one run. */
export const WATCH_DEBOUNCE_MS = 3000;

const WATCH_FAILED = "Couldn't update folder watching. Try again.";
const MODE_FAILED = "Couldn't change how this workflow runs. Try again.";

/**
 * Switches the watching of listed workflows on and off, and says so. A slow drive can hold an answer up: one that was
 * overtaken by the next request about the same workflow changes nothing any more.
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

  /** What the person wants stays: the workflow is paused, not manual. */
  async switchOff({ id, name }: SavedWorkflowEntry): Promise<void> {
    await this.orTell(WATCH_FAILED, async () => {
      if (!(await this.remove(id))) return;
      this.workflows.changeEntry(id, { watchEnabled: false });
      this.notifications.notify('info', `Stopped watching the source folder for "${name}".`);
    });
  }

  async makeManual({ id, watchEnabled }: SavedWorkflowEntry): Promise<void> {
    await this.orTell(MODE_FAILED, async () => {
      const isWatched = watchEnabled === true || this.asked.has(id);
      if (isWatched && !(await this.remove(id))) return;
      this.workflows.changeEntry(id, { mode: 'manual', watchEnabled: false });
    });
  }

  /** After a change of its folders. Answers whether the workflow is watching with them. */
  async follow(workflowId: string): Promise<boolean> {
    return this.orTell(WATCH_FAILED, async () => {
      const entry = this.find(workflowId);
      return entry?.watchEnabled === true && this.watch(entry);
    });
  }

  /** For a workflow that is being deleted. A watch that stays is found at the next start. */
  end(workflowId: string): void {
    this.remove(workflowId).catch(() => undefined);
  }

  /** Begins anew with the workflow's folders. False when it isn't watching with them, which its row then explains. */
  private async watch(entry: SavedWorkflowEntry): Promise<boolean> {
    if (hasOneFolder(entry)) {
      await this.stopByItself(entry.id, 'results-in-watched-folder');
      return false;
    }
    const outcome = await this.ask(entry.id, this.watches.save(watchOf(entry)));
    if (outcome === 'failed') await this.stopByItself(entry.id, 'watch-failed');
    if (outcome === undefined || outcome === 'failed') return false;
    const now = this.find(entry.id) ?? entry;
    // Another folder may have been picked before this one was watched.
    const isSame = now.sourceFolder === entry.sourceFolder && now.destFolder === entry.destFolder;
    return isSame || this.watch(now);
  }

  /** The reason waits for the person, who may be elsewhere. */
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

  /** Nothing when the answer was overtaken; a failure that was is nobody's concern either. */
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
