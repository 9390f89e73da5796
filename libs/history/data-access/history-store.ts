import { computed, inject } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';
import { BridgeService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { HISTORY_SAVE_FAILED, newestFirst, withinHistoryLimit } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { withDocumentsDone } from './documents-done';
import type { AttemptOutcome, HistoryChange } from './history-changes';
import {
  addAttempt,
  addRun,
  beginRun,
  changeRun,
  findWaiting,
  followFolder,
  removeRun,
  settle,
  takeUnfinished,
  updateRunning,
} from './history-changes';
import { readStoredRuns } from './stored-runs';

interface HistoryState {
  /** All that is stored, the newest addition first. */
  readonly rows: readonly RunHistoryEntry[];
  readonly isLoading: boolean;
  /** The run whose details were shown last; "" for none. */
  readonly openedRunId: string;
}

const INITIAL_STATE: HistoryState = { rows: [], isLoading: false, openedRunId: '' };

const isRunning = ({ attempt }: RunHistoryEntry) => attempt?.status === 'running';

/** Holds every run that finished or never started. Nothing else stores them. */
export const HistoryStore = signalStore(
  { providedIn: 'root' },
  withState(INITIAL_STATE),
  withComputed(({ rows }, { names } = inject(WorkflowManagerService)) => {
    /** A row keeps the name that its workflow had; people know the workflow by the one that it has now. */
    const named = computed(() =>
      rows().map((run) => {
        const workflowName = names().get(run.workflowId ?? '') ?? run.workflowName;
        return workflowName === run.workflowName ? run : { ...run, workflowName };
      }),
    );
    return {
      entries: computed(() => named().filter((run) => !isRunning(run))),
      /** The hidden rows of runs that are at work, or were when the application ended. */
      runningAttempts: computed(() => named().filter(isRunning)),
    };
  }),
  withComputed(({ entries }) => ({
    recentRuns: computed(() => newestFirst(entries())),
    failedRuns: computed(() => entries().filter(({ failed }) => failed > 0)),
    totalRuns: computed(() => entries().length),
    waitingAttempts: computed(() => entries().filter(({ attempt }) => attempt?.status === 'waiting')),
  })),
  withMethods((store, bridge = inject(BridgeService), notifications = inject(NotificationStore)) => {
    /** Changes from before the stored runs were read, to be applied to those as well; undefined afterwards. */
    let changesBeforeRead: HistoryChange[] | undefined = [];

    const succeeds = (work: Promise<unknown>): Promise<boolean> =>
      work.then(
        () => true,
        () => {
          notifications.notify('error', HISTORY_SAVE_FAILED);
          return false;
        },
      );

    /** Runs whose end isn't stored yet: until then the main process keeps its notes of what they saved. */
    const ended = new Set<string>();

    /** Whether the last change has been stored. */
    let isStored = Promise.resolve(true);

    /** After a failure, the next change sends the whole list again. */
    const write = () => {
      const stored = [...ended];
      const forget = () => {
        for (const id of stored) {
          if (ended.delete(id)) bridge.invoke('run:forget', id).catch(() => undefined);
        }
      };
      isStored = succeeds(bridge.invoke('settings:set', { runHistory: withinHistoryLimit(store.rows()) }).then(forget));
    };

    /** Adds what runs that were cut off had saved since their rows were written last. */
    const addDocumentsDone = async (runs: readonly RunHistoryEntry[]): Promise<readonly RunHistoryEntry[]> => {
      const ids = runs.filter(isRunning).map(({ id }) => id);
      try {
        const done = new Map(Object.entries(await bridge.invoke('run:documents-done', ids)));
        return runs.map((run) => (isRunning(run) ? withDocumentsDone(run, done.get(run.id) ?? []) : run));
      } catch {
        return runs;
      }
    };

    /** Rows that were read as those of runs at work: whatever ran then has ended with its page. */
    const cutOff = new Set<string>();

    const read = async (): Promise<void> => {
      const runs = readStoredRuns(await bridge.invoke('settings:get', 'runHistory'));
      const stored = runs.some(isRunning) ? await addDocumentsDone(runs) : runs;
      // Another call may have been faster.
      if (!changesBeforeRead) return;
      const changes = changesBeforeRead;
      changesBeforeRead = undefined;
      for (const run of stored) if (isRunning(run)) cutOff.add(run.id);
      const rows = changes.reduce<readonly RunHistoryEntry[]>((runs, change) => change(runs), stored);
      patchState(store, { rows });
      if (changes.length > 0) write();
    };

    const apply = (change: HistoryChange): void => {
      const before = store.rows();
      const rows = change(before);
      patchState(store, { rows });
      if (changesBeforeRead) {
        // A list that was never read would replace the stored runs with the few in memory.
        changesBeforeRead.push(change);
        // Reading ends with a write, which replaces `isStored`.
        const isRead = succeeds(read());
        isStored = isRead.then((hasRead) => hasRead && isStored);
      } else if (rows !== before) {
        const atWork = new Set(rows.filter(isRunning).map(({ id }) => id));
        for (const run of before) if (isRunning(run) && !atWork.has(run.id)) ended.add(run.id);
        // A run that was refused may begin under the same id a moment later.
        for (const id of atWork) ended.delete(id);
        write();
      }
    };

    return {
      /** Never fails: without an answer, History shows what happened since the start. */
      async loadHistory(): Promise<void> {
        if (!changesBeforeRead) return;
        patchState(store, { isLoading: true });
        try {
          await read();
        } catch {
          // The next change reads again before it stores anything.
        } finally {
          patchState(store, { isLoading: false });
        }
      },

      /** Answers once all changes so far are in the settings file, or couldn't be written. */
      isStored: () => isStored,

      /** The hidden rows of runs that were cut off, until something is made of them. */
      cutOffRuns: () => store.runningAttempts().filter(({ id }) => cutOff.has(id)),

      markOpened: (openedRunId: string) => patchState(store, { openedRunId }),

      recordRun: (run: RunHistoryEntry) => apply(addRun(run)),

      beginRun: (...run: Parameters<typeof beginRun>) => apply(beginRun(...run)),

      /** For runs that are at work. One write for all of them. */
      updateRunning: (rows: readonly RunHistoryEntry[]) =>
        apply((runs) => rows.reduce((updated, row) => updateRunning(row)(updated), runs)),

      /** For a run that never started. Answers the row that holds its files now, which may have waited before. */
      upsertAttempt(run: RunHistoryEntry): string {
        const { id } = findWaiting(store.entries(), run) ?? run;
        apply(addAttempt(run));
        return id;
      },

      /** What a row has left: somebody may run its files by hand while their own run is being started. */
      filesLeftIn: (id: string): readonly string[] =>
        store.rows().find((run) => run.id === id)?.attempt?.waitingFiles ?? [],

      /** Without an outcome the row goes: the run that it waited for has a row of its own. */
      settleAttempt: (id: string, outcome?: AttemptOutcome) => apply(outcome ? settle(id, outcome) : removeRun(id)),

      /** Outcomes by row id, in one write: each write is one of the whole history. */
      settleAttempts: (outcomes: ReadonlyMap<string, AttemptOutcome>) =>
        apply((runs) => [...outcomes].reduce((settled, [id, outcome]) => settle(id, outcome)(settled), runs)),

      takeUnfinished: (...documents: Parameters<typeof takeUnfinished>) => apply(takeUnfinished(...documents)),

      followFolder: (...move: Parameters<typeof followFolder>) => apply(followFolder(...move)),

      replaceEntry: (run: RunHistoryEntry) => apply(changeRun(run.id, () => run)),
      /** In one write: the application may end again between two. */
      replaceBy: (id: string, rows: readonly RunHistoryEntry[]) =>
        apply((runs) => runs.flatMap((run) => (run.id === id ? rows : run))),
      closeBanner: (id: string) => apply(changeRun(id, (run) => ({ ...run, bannerClosed: true }))),
      setLogPath: (id: string, logPath: string) => apply(changeRun(id, (run) => ({ ...run, logPath }))),
      deleteRun: (id: string) => apply(removeRun(id)),
      clearHistory: () => apply((runs) => runs.filter(isRunning)),
    };
  }),
);

export type HistoryStore = InstanceType<typeof HistoryStore>;
