/*
 * Looks up the last run of a workflow in an index built from the history, which is rebuilt only
 * after the history has changed.
 */
import { Injectable, computed, inject } from '@angular/core';
import { HistoryStore } from '@orvend/history-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import type { LastRun } from './workflow-rows';
import { indexLastRuns, lastRunOf } from './workflow-rows';

/** When each workflow ran last, and whether that run failed. */
@Injectable({ providedIn: 'root' })
export class LastRunsService {
  private readonly history = inject(HistoryStore);

  /**
   * Entries with an `attempt` are left out, because files that wait are not a run; attempts under
   * way come from `runningAttempts` instead.
   */
  private readonly index = computed(() =>
    indexLastRuns([...this.history.runningAttempts(), ...this.history.entries().filter(({ attempt }) => !attempt)]),
  );

  of(entry: Pick<SavedWorkflowEntry, 'id' | 'name'>): LastRun | undefined {
    return lastRunOf(entry, this.index());
  }
}
