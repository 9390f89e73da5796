/*
 * Derives what can be told about the open workflow's last run once it is no longer running.
 * Everything hangs on the summary, which is undefined during a run, so the results, the merged
 * file and the banner's input empty themselves when the next run starts. The banner's input then
 * combines the run with History, the recorded runs and the connection.
 */
import { Injectable, computed, inject } from '@angular/core';
import { ConnectivityStore } from '@orvend/core-data-access';
import { RunEventType, getFileName, isSingleFileMerge, listFileResults, listMissingWords } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { RunBannerInput } from '@orvend/workflow-utils';
import { isKnownStep } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { RecordedRuns } from './recorded-runs';
import { WorkflowFacts } from './workflow-facts';

/** The last run as the page itself knows it, with all its documents, until the person leaves the workflow. */
@Injectable()
export class FinishedRun {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly history = inject(HistoryStore);
  private readonly recorded = inject(RecordedRuns);

  readonly summary = computed(() => (this.workflow.isRunning() ? undefined : this.workflow.run().summary));
  readonly fileResults = computed(() => (this.summary() ? listFileResults(this.workflow.run().events) : []));
  /**
   * The first output path of a successfully completed file, or an empty string when the steps
   * don't merge into a single file or no such path was reported.
   */
  readonly mergedFile = computed(() => {
    if (!this.summary() || !isSingleFileMerge(this.workflow.steps().filter(isKnownStep))) return '';
    for (const event of this.workflow.run().events) {
      const [path] = event.type === RunEventType.FILE_COMPLETED && event.success ? event.outputPaths : [];
      if (path) return path;
    }
    return '';
  });

  /** The row in History that has files of this run, until they run once more by themselves. */
  private readonly waiting = computed(() => {
    // Empty without a summary, so no row can match while a run is live. Names are compared, not
    // paths, hence the call to getFileName below.
    const left = new Set(this.summary() ? this.workflow.run().unfinishedFiles : []);
    return this.history
      .waitingAttempts()
      .find(
        ({ workflowId, attempt }) =>
          workflowId === this.workflow.id() && attempt?.waitingFiles.some((file) => left.has(getFileName(file))),
      )?.attempt;
  });

  readonly told = computed((): RunBannerInput | undefined => {
    const summary = this.summary();
    if (!summary) return undefined;
    const { events, sourceFolder } = this.workflow.run();
    const waiting = this.waiting();
    const hasCrashed = this.recorded.last()?.unfinishedFiles?.cutOffBy === 'crash';
    const fileResults = this.fileResults();
    // The connection may also be lost long after a run that left documents out for something else.
    const leftOtherwise = fileResults.filter(
      ({ skip, failure }) => skip ?? (failure && failure.reasonId !== 'no-connection'),
    ).length;
    // Of 10 files with 6 succeeded and 1 skipped, 6 + 1 < 10 means that 3 are missing because of
    // the connection. With 4 left out for other reasons, 6 + 4 equals 10 and being offline
    // explains nothing.
    const isCutOff = this.connectivity.isOffline() && summary.succeededFiles + leftOtherwise < summary.totalFiles;
    // The order of the spreads matters: a crash comes after offline and replaces it when both
    // apply.
    return {
      summary,
      sourceFolder,
      singleFile: this.mergedFile() !== '',
      firstManualRun: this.facts.offersAutomation() && !this.workflow.isAutomatic(),
      fileResults,
      missingWords: listMissingWords(events),
      ...(isCutOff && { stop: 'offline' }),
      ...(hasCrashed && { stop: 'crashed' }),
      ...(waiting && { waiting }),
    };
  });
}
