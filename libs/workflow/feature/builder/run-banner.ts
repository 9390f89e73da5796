import { DestroyRef, Injectable, computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { ShellService } from '@orvend/bridge-data-access';
import { ConnectivityStore, NotificationStore } from '@orvend/core-data-access';
import type { RunHistoryEntry, RunSummary } from '@orvend/core-utils';
import {
  FOLDER_NOT_FOUND,
  RunEventType,
  describeRunStop,
  describeWatchStop,
  extensionOf,
  folderName,
  getFileName,
  isSingleFileMerge,
  listFileResults,
  listMissingWords,
  newestFirst,
  retryLabel,
  runBelongsToWorkflow,
} from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { RunBannerInput, RunBannerView } from '@orvend/workflow-utils';
import { describeRunBanner, formatRejection, isKnownStep, recordedRun, savedFilesLabel } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { WorkflowFacts } from './workflow-facts';

const NO_RUN = { openLabel: '', open: 'folder', offerAutomation: false } as const;

/** The banner at the top of the page: why automatic runs stopped, why a run didn't start, or how the last run went. */
@Injectable()
export class RunBanner {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly history = inject(HistoryStore);
  private readonly shell = inject(ShellService);
  private readonly notifications = inject(NotificationStore);
  private readonly router = inject(Router);

  private readonly watchStop = computed(() => {
    const { watchStopped, watchStopClosed, watchEnabled } = this.workflow.entry() ?? {};
    return watchEnabled || watchStopClosed ? undefined : watchStopped;
  });

  private readonly summary = computed(() => this.workflow.run().summary);
  private readonly hasEnded = computed(() => !this.workflow.isRunning() && this.summary() !== undefined);
  private readonly mergedFile = computed(() => {
    if (!this.hasEnded() || !isSingleFileMerge(this.workflow.steps().filter(isKnownStep))) return '';
    for (const event of this.workflow.run().events) {
      const [path] = event.type === RunEventType.FILE_COMPLETED && event.success ? event.outputPaths : [];
      if (path) return path;
    }
    return '';
  });

  private readonly fileResults = computed(() => (this.hasEnded() ? listFileResults(this.workflow.run().events) : []));

  /** The workflow's runs in History, newest first. */
  private readonly recorded = computed(() => {
    const workflow = { id: this.workflow.id(), name: this.workflow.name() };
    return newestFirst(this.history.entries()).filter((run) => !run.attempt && runBelongsToWorkflow(run, workflow));
  });
  /**
   * A run whose documents may come through now, since something was changed, wherever that was, or since the application
   * only ended before them: the run that the person comes from in History, or the last one.
   */
  private readonly mended = computed(() => {
    const runs = this.recorded();
    const opened = runs.find(({ id }) => id === this.history.openedRunId());
    return [opened, runs[0]].find(
      (run) =>
        run &&
        !run.bannerClosed &&
        (run.unfinishedFiles?.fileNames.length || this.takenNow(run).length) &&
        (run.unfinishedFiles?.cutOffBy || this.changeSince(run)),
    );
  });
  /** Whether the page still knows the last run by itself, and nothing has changed since. */
  private readonly showsFinished = computed(() => {
    const mended = this.mended();
    return this.hasEnded() && (!mended || mended !== this.recorded()[0]);
  });

  /** The row in History that has files of the last run, until they run once more by themselves. */
  private readonly waiting = computed(() => {
    const left = new Set(this.hasEnded() ? this.workflow.run().unfinishedFiles : []);
    return this.history
      .waitingAttempts()
      .find(
        ({ workflowId, attempt }) =>
          workflowId === this.workflow.id() && attempt?.waitingFiles.some((file) => left.has(getFileName(file))),
      )?.attempt;
  });

  readonly view = computed(() => this.watchStopView() ?? this.signedOutView() ?? this.runView());
  /** The note on the card of the results folder, which may be another one by now, or be gone. */
  readonly savedNote = computed(() => {
    const isThere =
      this.summary()?.outputFolder === this.workflow.destFolder() && this.facts.folders().destExists !== false;
    return (isThere && savedFilesLabel(this.fileResults())) || '';
  });

  constructor() {
    // Remembers each documents folder after its first successful run, so that automatic runs are offered only once.
    let remembered: RunSummary | undefined;
    effect(() => {
      const summary = this.summary();
      // The same summary shows again after a refused run, and the workflow may have another folder by then.
      if (summary?.phase !== 'completed' || summary === remembered) return;
      remembered = summary;
      untracked(() => this.rememberFolder());
    });
    inject(DestroyRef).onDestroy(() => {
      // A result that is hidden behind the other banner stays, since the person hasn't seen it yet.
      if (!this.watchStopView()) this.forgetRun();
    });
  }

  /** Closes the banner that is shown; the next one may appear in its place. */
  close(): void {
    if (this.watchStopView()) {
      this.workflow.changeEntry({ watchStopClosed: true });
    } else if (this.signedOutView() && this.summary()) {
      this.facts.runStop.set(undefined);
    } else {
      const run = this.shownRun();
      this.forgetRun();
      if (run) this.history.closeBanner(run.id);
    }
  }

  withdrawOffer(): void {
    this.facts.offersAutomation.set(false);
  }

  /** Opens what the run has saved, wherever later runs save theirs. */
  async openResults(): Promise<void> {
    if (this.view()?.open === 'file') {
      this.shell.openInOstrelPdf(this.mergedFile());
      return;
    }
    const folder = this.showsFinished() ? this.summary()?.outputFolder : this.mended()?.destFolder;
    if (folder && !(await this.shell.showInFolder(folder))) this.notifications.notify('warning', FOLDER_NOT_FOUND);
  }

  /** Opens the run in History, or the list of all runs if this one isn't recorded yet. */
  seeDetails(): void {
    const run = this.shownRun();
    void this.router.navigate(run ? ['/history', run.id] : ['/history']);
  }

  private watchStopView(): RunBannerView | undefined {
    const reason = this.watchStop();
    if (!reason) return undefined;
    const watchedFolderName = folderName(this.workflow.sourceFolder());
    return {
      ...NO_RUN,
      tone: 'warning',
      ...describeWatchStop(reason, {
        workflowName: this.workflow.name(),
        watchedFolderName,
        wayBack: this.facts.folders().wayBack,
      }),
    };
  }

  private signedOutView(): RunBannerView | undefined {
    if (this.facts.runStop() !== 'signed-out' || this.workflow.isRunning()) return undefined;
    const { title, explanation, fix } = describeRunStop('signed-out');
    return { ...NO_RUN, tone: 'error', title, body: explanation, ...(fix && { fix }) };
  }

  private shownRun(): RunHistoryEntry | undefined {
    return this.showsFinished() ? this.recorded()[0] : (this.mended() ?? this.recorded()[0]);
  }

  private runView(): RunBannerView | undefined {
    if (this.workflow.isRunning()) return undefined;
    if (this.showsFinished()) {
      const run = this.finishedRun();
      return run && describeRunBanner(run);
    }
    const run = this.mended();
    return run && this.mendedView(run);
  }

  /** Offers the documents that may come through now, and no others. */
  private mendedView(run: RunHistoryEntry): RunBannerView | undefined {
    const view = describeRunBanner({ ...recordedRun(run), changedSince: this.changeSince(run) });
    const taken = this.takenNow(run);
    const { fileNames: unfinished = [], dataRows = [] } = run.unfinishedFiles ?? {};
    const fileNames = [...unfinished, ...taken];
    const fix = taken.length > 0 ? ({ kind: 'run-the-rest', label: retryLabel(fileNames.length) } as const) : view?.fix;
    if (!view || fix?.kind !== 'run-the-rest') return view;
    return { ...view, fix: { ...fix, fileNames, sourceFolder: run.sourceFolder, dataRows } };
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
    const { destFolder, failed, completedAt } = run;
    const folder = this.workflow.destFolder();
    if (folder && folder !== destFolder) return `Results now go to ${folderName(folder)}.`;
    // Whoever has stopped a run to change its workflow needs all documents again.
    const isMended =
      (failed > 0 || this.takenNow(run).length > 0) && (this.workflow.entry()?.lastSavedAt ?? '') >= completedAt;
    return isMended ? 'The workflow has changed since then.' : undefined;
  }

  private finishedRun(): RunBannerInput | undefined {
    const summary = this.summary();
    if (!summary) return undefined;
    const waiting = this.waiting();
    const hasCrashed = this.recorded()[0]?.unfinishedFiles?.cutOffBy === 'crash';
    // The loss of the connection may become known only after the run has ended.
    const isCutOff = this.connectivity.isOffline() && summary.succeededFiles < summary.totalFiles;
    return {
      summary,
      singleFile: this.mergedFile() !== '',
      firstManualRun: this.facts.offersAutomation() && !this.workflow.isAutomatic(),
      fileResults: this.fileResults(),
      missingWords: listMissingWords(this.workflow.run().events),
      sourceFolder: this.workflow.run().sourceFolder,
      ...(isCutOff && { stop: 'offline' }),
      ...(hasCrashed && { stop: 'crashed' }),
      ...(waiting && { waiting }),
    };
  }

  private forgetRun(): void {
    this.facts.runStop.set(undefined);
    this.withdrawOffer();
    this.workflow.forgetFinishedRun();
  }

  private rememberFolder(): void {
    const folder = this.workflow.sourceFolder().toLowerCase();
    const known = this.workflow.entry()?.manualRunFolders ?? [];
    if (!this.facts.offersAutomation() || !folder || known.includes(folder)) return;
    this.workflow.changeEntry({ manualRunFolders: [...known, folder] });
  }
}
