import { computed } from '@angular/core';
import { patchState, signalStoreFeature, withComputed, withMethods, withState } from '@ngrx/signals';
import type { DataRowsLeft, RunEvent } from '@orvend/core-utils';
import { RunEventType } from '@orvend/core-utils';
import type { RunnerState, StartRunInit } from '@orvend/workflow-utils';
import {
  INITIAL_RUN_STATE,
  isLiveStatus,
  reduceRunEvent,
  startedRunState,
  withRestingCards,
} from '@orvend/workflow-utils';

interface WorkflowRuns {
  /** By workflow id; a workflow without an entry has no run. */
  readonly runs: ReadonlyMap<string, RunnerState>;
}

const NO_RUNS: WorkflowRuns = { runs: new Map() };

/** What every workflow's current or last run looks like. All but `resetRun` is for the run service. */
export function withWorkflowRuns() {
  return signalStoreFeature(
    withState(NO_RUNS),
    withComputed(({ runs }) => ({
      /** The ids of workflows at work. Another set only when one begins or ends, however much happens in between. */
      liveWorkflows: computed(
        () => new Set([...runs()].filter(([, { status }]) => isLiveStatus(status)).map(([id]) => id)),
        { equal: (before, now) => before.size === now.size && [...before].every((id) => now.has(id)) },
      ),
    })),
    withMethods((store) => {
      const set = (workflowId: string, run: RunnerState) =>
        patchState(store, ({ runs }) => ({ runs: new Map(runs).set(workflowId, run) }));

      const change = (workflowId: string, changes: Partial<RunnerState>) => {
        const run = store.runs().get(workflowId);
        if (run) set(workflowId, { ...run, ...changes });
      };

      const withLogLine = (run: RunnerState, message: string) =>
        reduceRunEvent(run, { type: RunEventType.RUN_LOG, timestampUtc: new Date().toISOString(), message });

      const remove = (workflowId: string) => {
        if (!store.runs().has(workflowId)) return;
        patchState(store, ({ runs }) => ({ runs: new Map([...runs].filter(([id]) => id !== workflowId)) }));
      };

      const isLive = (workflowId: string) => isLiveStatus((store.runs().get(workflowId) ?? INITIAL_RUN_STATE).status);

      return {
        reserveStart: (workflowId: string) => set(workflowId, { ...INITIAL_RUN_STATE, status: 'starting' }),

        /** Ends the reservation of a run that never began, and shows the run before it again, if there is one. */
        releaseReservation(workflowId: string, before?: RunnerState): void {
          if (!isLive(workflowId)) return;
          if (before) set(workflowId, before);
          else remove(workflowId);
        },

        /** Like `releaseReservation`, with a message as the last line of the log. */
        failReservation: (workflowId: string, message: string, before = INITIAL_RUN_STATE) =>
          set(workflowId, { ...withLogLine(before, message), status: 'failed' }),

        startRun: (workflowId: string, init: StartRunInit) => set(workflowId, startedRunState(init)),

        addEvent(workflowId: string, event: RunEvent): void {
          set(workflowId, reduceRunEvent(store.runs().get(workflowId) ?? INITIAL_RUN_STATE, event));
        },

        markCancelling(workflowId: string): void {
          if (isLive(workflowId)) change(workflowId, { status: 'cancelling' });
        },

        /** Ends a run that can't end by itself; the message becomes the last line of its log. */
        failRun(workflowId: string, message: string): void {
          const run = store.runs().get(workflowId) ?? INITIAL_RUN_STATE;
          set(workflowId, {
            ...withLogLine(withRestingCards(run), message),
            status: 'failed',
            review: undefined,
            summary: run.summary && { ...run.summary, phase: 'failed' },
          });
        },

        setUnfinishedFiles: (workflowId: string, names: readonly string[], unfinishedDataRows?: DataRowsLeft) =>
          change(workflowId, { unfinishedFiles: [...names], unfinishedDataRows }),

        /** The documents folder has another name now, and all that the run has left lies there. */
        followFolder(workflowId: string, from: string, to: string, names: ReadonlySet<string>): void {
          const { sourceFolder, unfinishedFiles } = store.runs().get(workflowId) ?? INITIAL_RUN_STATE;
          const hasMoved = sourceFolder === from && unfinishedFiles.every((name) => names.has(name));
          if (hasMoved) change(workflowId, { sourceFolder: to });
        },

        /** Only for a run that has ended. */
        resetRun: remove,
      };
    }),
  );
}
