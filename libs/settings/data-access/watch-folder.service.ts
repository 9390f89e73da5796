import { DestroyRef, Injectable, inject } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import type { WatchFolderConfig } from '@orvend/core-utils';

export interface WatchFolderStatus {
  readonly id: string;
  /** A watcher is running for it. */
  readonly active: boolean;
}

/** New files in a watched folder. */
export interface WatchTriggeredEvent {
  readonly configId: string;
  readonly watchPath: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly destPath: string;
  /** Full paths. */
  readonly files: readonly string[];
}

/** Files that arrived while the application was closed. */
export type WatchCatchupItem = WatchTriggeredEvent;

/** "paused": it waits, because all watching is paused from the tray. Only "failed" is a problem. */
export type WatchSaveOutcome = 'started' | 'paused' | 'failed' | 'not-requested';

type TriggerListener = (event: WatchTriggeredEvent) => void;

/** The page's road to the folder watcher. What happens with new files is decided by the listeners. */
@Injectable({ providedIn: 'root' })
export class WatchFolderService {
  private readonly bridge = inject(BridgeService);
  private listeners: readonly TriggerListener[] = [];
  /** Taken from the watcher, which won't offer them again, before anybody listened. */
  private kept: WatchTriggeredEvent[] = [];

  constructor() {
    const unsubscribe = this.bridge.on<WatchTriggeredEvent>('watch:triggered', (event) => {
      if (this.listeners.length === 0) {
        this.kept.push(event);
      }
      this.listeners.forEach((listener) => listener(event));
    });
    inject(DestroyRef).onDestroy(unsubscribe);
  }

  /** Stores the watch and starts or stops watching to match. */
  async save(config: WatchFolderConfig): Promise<WatchSaveOutcome> {
    return (await this.bridge.invoke<WatchSaveOutcome | undefined>('watch:save', config)) ?? 'not-requested';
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
  async catchup(): Promise<WatchCatchupItem[]> {
    return (await this.bridge.invoke<WatchCatchupItem[] | null>('watch:catch-up')) ?? [];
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
