import { DestroyRef, Injectable, computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { ShellService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunHistoryEntry, RunSummary } from '@orvend/core-utils';
import { FOLDER_NOT_FOUND, describeRunStop, describeWatchStop, folderName } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { RunBannerView } from '@orvend/workflow-utils';
import { describeRunBanner, savedFilesLabel } from '@orvend/workflow-utils';
import { FinishedRun } from './finished-run';
import { OpenWorkflow } from './open-workflow';
import { RecordedRuns } from './recorded-runs';
import { WorkflowFacts } from './workflow-facts';

const NO_RUN = { openLabel: '', open: 'folder', offerAutomation: false } as const;

interface ToldRun {
  readonly view: RunBannerView | undefined;
  readonly resultsFolder: string;
  /** Its row in History, once it has one. */
  readonly row: RunHistoryEntry | undefined;
}

/** The banner at the top of the page: why automatic runs stopped, why a run didn't start, or how the last run went. */
@Injectable()
export class RunBanner {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly finished = inject(FinishedRun);
  private readonly recorded = inject(RecordedRuns);
  private readonly history = inject(HistoryStore);
  private readonly shell = inject(ShellService);
  private readonly notifications = inject(NotificationStore);
  private readonly router = inject(Router);

  private readonly watchStop = computed((): RunBannerView | undefined => {
    const { watchStopped, watchStopClosed, watchEnabled } = this.workflow.entry() ?? {};
    if (!watchStopped || watchEnabled || watchStopClosed) return undefined;
    const workflowName = this.workflow.name();
    const watchedFolderName = folderName(this.workflow.sourceFolder());
    const { wayBack } = this.facts.folders();
    const words = describeWatchStop(watchStopped, { workflowName, watchedFolderName, wayBack });
    return { ...NO_RUN, tone: 'warning', ...words };
  });

  private readonly refusal = computed((): RunBannerView | undefined => {
    if (this.facts.runStop() !== 'signed-out' || this.workflow.isRunning()) return undefined;
    const { title, explanation, fix } = describeRunStop('signed-out');
    return { ...NO_RUN, tone: 'error', title, body: explanation, ...(fix && { fix }) };
  });

  /** The last run as the page knows it, unless a run in History has more to offer by now. */
  private readonly run = computed((): ToldRun | undefined => {
    if (this.workflow.isRunning()) return undefined;
    const finished = this.finished.told();
    const mended = this.recorded.mended();
    const last = this.recorded.last();
    if (finished && (!mended || mended !== last))
      return { view: describeRunBanner(finished), resultsFolder: finished.summary.outputFolder, row: last };
    return mended && { view: this.recorded.describe(mended), resultsFolder: mended.destFolder, row: mended };
  });

  readonly view = computed(() => this.watchStop() ?? this.refusal() ?? this.run()?.view);
  /** The note on the card of the results folder, which may be another one by now, or be gone. */
  readonly savedNote = computed(() => {
    const isThere =
      this.finished.summary()?.outputFolder === this.workflow.destFolder() && this.facts.folders().destExists !== false;
    return (isThere && savedFilesLabel(this.finished.fileResults())) || '';
  });

  constructor() {
    // Remembers each documents folder after its first successful run, so that automatic runs are offered only once.
    let remembered: RunSummary | undefined;
    effect(() => {
      const summary = this.finished.summary();
      // The same summary shows again after a refused run, and the workflow may have another folder by then.
      if (summary?.phase !== 'completed' || summary === remembered) return;
      remembered = summary;
      untracked(() => this.rememberFolder());
    });
    inject(DestroyRef).onDestroy(() => {
      // A result that is hidden behind the other banner stays, since the person hasn't seen it yet.
      if (!this.watchStop()) this.forgetRun();
    });
  }

  /** Closes the banner that is shown; the next one may appear in its place. */
  close(): void {
    if (this.watchStop()) {
      this.workflow.changeEntry({ watchStopClosed: true });
    } else if (this.refusal()) {
      this.facts.runStop.set(undefined);
    } else {
      const row = this.run()?.row;
      this.forgetRun();
      if (row) this.history.closeBanner(row.id);
    }
  }

  withdrawOffer(): void {
    this.facts.offersAutomation.set(false);
  }

  /** Opens what the run has saved, wherever later runs save theirs. */
  async openResults(): Promise<void> {
    if (this.view()?.open === 'file') {
      this.shell.openInOstrelPdf(this.finished.mergedFile());
      return;
    }
    const folder = this.run()?.resultsFolder;
    if (folder && !(await this.shell.showInFolder(folder))) this.notifications.notify('warning', FOLDER_NOT_FOUND);
  }

  /** Opens the run in History, or the list of all runs if this one isn't recorded yet. */
  seeDetails(): void {
    const row = this.run()?.row;
    void this.router.navigate(row ? ['/history', row.id] : ['/history']);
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
