import { DestroyRef, Injectable, inject } from '@angular/core';
import type {
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';

type TriggerListener = (event: WatchTriggeredEvent) => void;

/** The page's road to the folder watcher. What happens with new files is decided by the listeners. */
@Injectable({ providedIn: 'root' })
export class WatchFolderService {
  private readonly bridge = inject(BridgeService);
  private listeners: readonly TriggerListener[] = [];
  /** Taken from the watcher, which won't offer them again, before anybody listened. */
  private kept: WatchTriggeredEvent[] = [];

  constructor() {
    const unsubscribe = this.bridge.on('watch:triggered', (event) => {
      if (this.listeners.length === 0) {
        this.kept.push(event);
      }
      this.listeners.forEach((listener) => listener(event));
    });
    inject(DestroyRef).onDestroy(unsubscribe);
  }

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

  /** Returns the function that removes the listener. */
  onTriggered(listener: TriggerListener): () => void {
    this.listeners = [...this.listeners, listener];
    this.kept.splice(0).forEach((event) => listener(event));
    return () => {
      this.listeners = this.listeners.filter((other) => other !== listener);
    };
  }
}
