import { computed } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';

/** One request may fail for reasons of its own; two in a row say that the service can't be reached. */
export const OFFLINE_STRIKES = 2;

/** Whether the cloud can be reached, judged by what real requests did, never by the system's network report. */
export const ConnectivityStore = signalStore(
  { providedIn: 'root' },
  withState({ strikes: 0, silences: 0, offline: false, probing: false }),
  withComputed(({ offline }) => ({
    isOffline: computed(() => offline()),
    isOnline: computed(() => !offline()),
  })),
  withMethods((store) => ({
    /** A request came back with an HTTP status, whichever. */
    reportReachable(): void {
      patchState(store, { strikes: 0, offline: false });
    },

    /** A request got no answer in time. The service may only be slow, so somebody has to ask it. */
    reportSilence(): void {
      patchState(store, ({ silences }) => ({ silences: silences + 1 }));
    },

    /** The network has failed a request; never for an HTTP error. */
    reportUnreachable(): void {
      patchState(store, ({ strikes }) => ({ strikes: strikes + 1, offline: strikes + 1 >= OFFLINE_STRIKES }));
    },

    /** Claims the one probe slot; who gets false must not probe. */
    beginProbe(): boolean {
      if (store.probing()) return false;
      patchState(store, { probing: true });
      return true;
    },

    endProbe(): void {
      patchState(store, { probing: false });
    },
  })),
);

export type ConnectivityStore = InstanceType<typeof ConnectivityStore>;
