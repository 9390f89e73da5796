import { Injectable, computed, inject } from '@angular/core';
import type { RunHistoryEntry } from '@orvend/core-utils';
import {
  countRunDocuments,
  extensionOf,
  folderName,
  newestFirst,
  retryLabel,
  runBelongsToWorkflow,
} from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { RunBannerView } from '@orvend/workflow-utils';
import { describeRunBanner, formatRejection, isKnownStep, recordedRun } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

/** The workflow's runs as History remembers them. */
@Injectable()
export class RecordedRuns {
  private readonly workflow = inject(OpenWorkflow);
  private readonly history = inject(HistoryStore);

  private readonly runs = computed(() => {
    const workflow = { id: this.workflow.id(), name: this.workflow.name() };
    return newestFirst(this.history.entries()).filter((run) => !run.attempt && runBelongsToWorkflow(run, workflow));
  });
  readonly last = computed(() => this.runs().at(0));

  /**
   * A run whose documents may come through now, since something was changed, wherever that was, or since the application
   * only ended before them: the run that the person comes from in History, or the last one.
   */
  readonly mended = computed(() => {
    const opened = this.runs().find(({ id }) => id === this.history.openedRunId());
    return [opened, this.last()].find(
      (run) =>
        run &&
        !run.bannerClosed &&
        (run.unfinishedFiles?.fileNames.length || this.takenNow(run).length) &&
        (run.unfinishedFiles?.cutOffBy || this.changeSince(run)),
    );
  });

  /** Offers the documents that may come through now, and no others. */
  describe(run: RunHistoryEntry): RunBannerView | undefined {
    const view = describeRunBanner({ ...recordedRun(run), changedSince: this.changeSince(run) });
    const taken = this.takenNow(run);
    const { fileNames: unfinished = [], dataRows } = run.unfinishedFiles ?? {};
    const fileNames = [...unfinished, ...taken];
    const fix = taken.length > 0 ? ({ kind: 'run-the-rest', label: retryLabel(fileNames.length) } as const) : view?.fix;
    if (!view || fix?.kind !== 'run-the-rest') return view;
    // The view counts those as well that a newer run has.
    const label = run.takenUp ? retryLabel(fileNames.length) : fix.label;
    return {
      ...view,
      fix: { ...fix, label, fileNames, sourceFolder: run.sourceFolder, ...(dataRows && { dataRows }) },
    };
  }

  /** What was merged without these documents, and has to be merged again with them. */
  mergedWithout(fileNames: readonly string[], folder: string): readonly string[] {
    if (!this.workflow.steps().some(({ block }) => block?.method === 'merge')) return [];
    const run = this.runs().find(
      ({ sourceFolder, unfinishedFiles }) =>
        sourceFolder === folder && fileNames.some((name) => unfinishedFiles?.fileNames.includes(name)),
    );
    return run?.unfinishedFiles?.merged ?? [];
  }

  /** Documents whose format no step took in that run, and one would take now. */
  private takenNow({ fileResults = [] }: RunHistoryEntry): readonly string[] {
    const steps = this.workflow.steps().filter(isKnownStep);
    const isTaken = (fileName: string) =>
      steps.some(({ block, parameterValues }) => !formatRejection(block, parameterValues, extensionOf(fileName)));
    return fileResults.flatMap(({ fileName, outcome, skip }) =>
      outcome === 'skipped' && skip?.kind && isTaken(fileName) ? fileName : [],
    );
  }

  private changeSince(run: RunHistoryEntry): string | undefined {
    const { destFolder, completedAt } = run;
    const folder = this.workflow.destFolder();
    if (folder && folder !== destFolder) return `Results now go to ${folderName(folder)}.`;
    // Whoever has stopped a run to change its workflow needs all documents again.
    const isMended =
      (countRunDocuments(run).failed > 0 || this.takenNow(run).length > 0) &&
      (this.workflow.entry()?.lastSavedAt ?? '') >= completedAt;
    return isMended ? 'The workflow has changed since then.' : undefined;
  }
}
