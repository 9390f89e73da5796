import { Injectable, inject } from '@angular/core';
import type {
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';

/** The page's road to the folder watcher. What happens with new files is decided by the listeners. */
@Injectable({ providedIn: 'root' })
export class WatchFolderService {
  private readonly bridge = inject(BridgeService);

  /** Stores the watch and starts or stops watching to match. */
  save(config: WatchFolderConfig): Promise<WatchSaveOutcome> {
    return this.bridge.invoke('watch:save', config).then((outcome?: WatchSaveOutcome) => outcome ?? 'not-requested');
  }

  remove(id: string): Promise<void> {
    return this.bridge.invoke('watch:remove', id);
  }

  setEnabled(id: string, enabled: boolean): Promise<void> {
    return this.bridge.invoke('watch:set-enabled', { id, enabled });
  }

  list(): Promise<WatchFolderStatus[]> {
    return this.bridge.invoke('watch:statuses');
  }

  /** Each file is reported once: the caller must act on what it gets. */
  catchup(): Promise<WatchCatchupItem[]> {
    return this.bridge.invoke('watch:catch-up').then((items: WatchCatchupItem[] | null) => items ?? []);
  }

  /**
   * Returns the function that removes the listener. While there is none, the watcher keeps what it finds and offers it
   * again; a page that took it for later could end before that.
   */
  onTriggered(listener: (event: WatchTriggeredEvent) => void): () => void {
    return this.bridge.on('watch:triggered', listener);
  }
}
