import { computed, inject } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunHistoryEntry } from '@orvend/core-utils';

interface HistoryState {
  /** Newest first. */
  readonly entries: readonly RunHistoryEntry[];
  readonly isLoading: boolean;
}

const INITIAL_STATE: HistoryState = { entries: [], isLoading: false };

/** Every run that finished or never started. */
export const HistoryStore = signalStore(
  { providedIn: 'root' },
  withState(INITIAL_STATE),
  withComputed(({ entries }) => ({
    waitingAttempts: computed(() => entries().filter(({ attempt }) => attempt?.status === 'waiting')),
  })),
  withMethods((store, bridge = inject(BridgeService)) => ({
    async loadHistory(): Promise<void> {
      patchState(store, { isLoading: true });
      try {
        const stored = await bridge.invoke<RunHistoryEntry[] | null>('settings:get', 'runHistory');
        if (Array.isArray(stored)) {
          patchState(store, { entries: stored });
        }
      } catch {
        // History shows no runs then; the next one is recorded all the same.
      } finally {
        patchState(store, { isLoading: false });
      }
    },
  })),
);

export type HistoryStore = InstanceType<typeof HistoryStore>;
