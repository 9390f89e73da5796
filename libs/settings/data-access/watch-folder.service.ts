import { Injectable, inject } from '@angular/core';
import type {
  FoldersOfWatch,
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';

/** Controls the watching of folders in the main process. The listeners decide what happens with new files. */
@Injectable({ providedIn: 'root' })
export class WatchFolderService {
  private readonly bridge = inject(BridgeService);

  /** Stores the watch and starts or stops watching to match. */
  save(config: WatchFolderConfig): Promise<WatchSaveOutcome> {
    return this.bridge.invoke('watch:save', config).then((outcome?: WatchSaveOutcome) => outcome ?? 'not-requested');
  }

  /** The workflows through which results would come back to the watched folder; null when they wouldn't, or can't tell. */
  async wayBack(folders: FoldersOfWatch): Promise<readonly string[] | null> {
    const names = await this.bridge.invoke('watch:way-back', folders).catch(() => null);
    return names ?? null;
  }

  remove(id: string): Promise<void> {
    return this.bridge.invoke('watch:remove', id);
  }

  setEnabled(id: string, enabled: boolean): Promise<void> {
    return this.bridge.invoke('watch:set-enabled', { id, enabled });
  }

  /** Calls the listener with the state of all watches, now and when a folder vanishes or comes back. */
  followStatuses(listener: (statuses: readonly WatchFolderStatus[]) => void): () => void {
    void this.bridge.invoke('watch:statuses').then(
      (statuses?: WatchFolderStatus[]) => listener(statuses ?? []),
      () => undefined,
    );
    return this.bridge.on('watch:statuses-changed', listener);
  }

  /** New files since the last launch. Each file is reported only once, so the caller has to handle all of them. */
  catchup(): Promise<WatchCatchupItem[]> {
    return this.bridge.invoke('watch:catch-up').then((items: WatchCatchupItem[] | null) => items ?? []);
  }

  /**
   * Calls the listener when new files arrive; returns a function that removes it. Without a listener, the main process
   * keeps new files and reports them later, so the page must not listen before it can handle them.
   */
  onTriggered(listener: (event: WatchTriggeredEvent) => void): () => void {
    return this.bridge.on('watch:triggered', listener);
  }
}
