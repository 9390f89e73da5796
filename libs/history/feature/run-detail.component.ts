/*
 * Shows the run whose id is in the address, and sends the person back to the list if the loaded
 * history has no such run. The id leads to the entry, and the entry to its saved workflow and to a
 * view with everything worked out for the template. Retries and most fixes pass through
 * `openBuilder`, which loads the workflow and leaves the fix there before navigating. Questions to
 * the assistant open its panel beside this page, and what it was told is withdrawn when the run
 * changes or the page closes.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { AssistantHandOffService, AssistantStore } from '@orvend/assistant-data-access';
import { ShellService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunFailureGroup, RunFixAction, RunHistoryEntry } from '@orvend/core-utils';
import {
  FOLDER_NOT_FOUND,
  countRunDocuments,
  currentBlockName,
  groupRunFailures,
  quotedWords,
  runBelongsToWorkflow,
  runDetailOf,
  runProblemHeading,
  stepGoneMessage,
} from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { IconComponent, PageComponent, PageHeaderComponent, SectionComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  WorkflowManagerService,
  faCircleInfoOutline,
  faFolder,
  faPlay,
  ClockService,
  formatRunDate,
} from '@orvend/shared-utils';
import { cutOffViewOf } from './cut-off-view';
import { failedRunQuestion, fixOfferFor, runContextOf } from './failed-run-question';
import { FailureGroupComponent } from './failure-group.component';
import { FileListComponent } from './file-list.component';
import { fixForSteps, openActionOf, retryActionOf } from './run-actions';
import { attemptViewOf, unlistedNote } from './run-attempt-view';
import { kpisOf, stepRowOf } from './run-figures';
import { needsAttention, newerRunNote, runStatusView, triggerLabel } from './run-status';

/**
 * Used both in the page and as a notification, so the two can't drift apart.
 */
const WORKFLOW_GONE_MESSAGE = 'This workflow no longer exists.';

/** What became of one run, or why it never started. Whatever runs or changes its workflow is left to the builder. */
@Component({
  selector: 'orvend-run-detail',
  templateUrl: './run-detail.component.html',
  styleUrl: './run-detail.component.scss',
  imports: [
    FaToSvgIconPipe,
    FailureGroupComponent,
    FileListComponent,
    IconComponent,
    PageComponent,
    PageHeaderComponent,
    SectionComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RunDetailComponent {
  private readonly history = inject(HistoryStore);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly assistant = inject(AssistantStore);
  private readonly handOffs = inject(AssistantHandOffService);
  private readonly shell = inject(ShellService);
  private readonly notifications = inject(NotificationStore);
  private readonly router = inject(Router);
  private readonly clock = inject(ClockService);
  private readonly route = inject(ActivatedRoute);

  /**
   * Kept as a signal because the router reuses this component when only the run id changes.
   */
  private readonly params = toSignal(this.route.paramMap, { initialValue: this.route.snapshot.paramMap });
  /** A run that isn't there may still be on its way from the disk. */
  private readonly historyReady = signal(false);

  /**
   * Undefined both while the history loads and when the run doesn't exist; `historyReady` tells
   * the two apart.
   */
  private readonly entry = computed(() => {
    const runId = this.params().get('runId') ?? '';
    return this.history.entries().find(({ id }) => id === runId);
  });
  /**
   * Undefined when the workflow was deleted, but also until the saved workflows are loaded.
   */
  protected readonly workflow = computed(() => {
    const entry = this.entry();
    return entry && this.workflows.savedWorkflows().find((workflow) => runBelongsToWorkflow(entry, workflow));
  });
  protected readonly view = computed(() => {
    const entry = this.entry();
    return entry && viewOf(entry, this.clock.now());
  });
  /**
   * Running files again needs the workflow, so without one nothing is offered even if unfinished
   * files were recorded.
   */
  protected readonly retryAction = computed(() => {
    const entry = this.entry();
    return entry && this.workflow() ? retryActionOf(entry) : undefined;
  });
  /**
   * Waits for the index, or each workflow would be reported as gone while it loads.
   */
  protected readonly isWorkflowGone = computed(() => this.workflows.isIndexLoaded() && !this.workflow());

  protected readonly icons = { folder: faFolder, info: faCircleInfoOutline, run: faPlay };
  protected readonly workflowGone = WORKFLOW_GONE_MESSAGE;

  constructor() {
    void this.history.loadHistory().then(() => this.historyReady.set(true));
    effect(() => {
      // `untracked` keeps signals read during the navigation from becoming dependencies of this
      // effect.
      if (this.historyReady() && !this.entry()) untracked(() => this.onMissing());
    });
    // The builder, where the person may go next, offers to run its failed documents again.
    effect(() => this.history.markOpened(this.params().get('runId') ?? ''));
    // What the assistant was told about this run means nothing beside another page.
    effect((onCleanup) => {
      // Read only to be tracked: a new run id runs the cleanup, which otherwise would wait until
      // the component is destroyed.
      this.params();
      onCleanup(() => {
        this.assistant.setRunContext(null);
        this.assistant.offerFix(null);
      });
    });
  }

  /**
   * Only a plain retry is disabled. Other fixes stay clickable, and `openBuilder` says why they
   * can't go on.
   */
  protected retryUnavailable({ fix }: RunFailureGroup): boolean {
    return fix?.kind === 'run-the-rest' && !this.workflow();
  }

  protected onBack(): void {
    void this.router.navigate(['/history']);
  }

  protected onOpenResults(path: string): void {
    this.shell.openInOstrelPdf(path);
  }

  protected onOpenWorkflow(): void {
    this.openBuilder();
  }

  protected onRetryRun(): void {
    const retry = this.retryAction();
    if (retry) this.openBuilder({ kind: 'run-the-rest', ...retry });
  }

  protected async onGroupAction({ fix, files }: RunFailureGroup): Promise<void> {
    if (!fix) return;
    // Handled before the workflow is looked at, since a folder can be shown without one.
    if (fix.kind === 'show-in-folder') {
      await this.showInFolder(files.map(({ fileName }) => fileName));
      return;
    }
    // The first file stands for the group when the step is looked up.
    const [file] = files;
    const steps = this.workflow()?.document?.steps;
    // Without steps to compare with, the fix goes on unchanged. If the workflow is gone,
    // `openBuilder` then reports that.
    const current = file && steps ? fixForSteps(fix, file, steps) : fix;
    if (current) {
      this.openBuilder(current);
    } else {
      // Reached when the failed step is no longer in the workflow. Its name is given as it is
      // called now, not as it was recorded.
      this.notifications.notify('warning', stepGoneMessage(currentBlockName(file?.stepName ?? '')));
    }
  }

  /** The panel opens beside the failures that are asked about. */
  protected onAskAssistant(): void {
    const run = this.entry();
    const workflow = this.workflow();
    const groups = this.view()?.groups ?? [];
    // Groups come with the most files first, so the offered fix mends as many as one fix can.
    const [largest] = groups;
    if (!run || !workflow || !largest) return;
    const { id, document } = workflow;
    this.assistant.setRunContext(runContextOf(run, id));
    this.assistant.open();
    this.assistant.setActiveWorkflow(id);
    this.assistant.offerFix(fixOfferFor(largest, id, document?.steps ?? []));
    // Not awaited: the question is still sent if the page is left before the chats have been read.
    void this.handOffs.say(id, failedRunQuestion(run, groups));
  }

  private async showInFolder(fileNames: readonly string[]): Promise<void> {
    const folder = this.entry()?.sourceFolder;
    // A name is passed for exactly one file; with several, just the folder is opened.
    const [only] = fileNames.length === 1 ? fileNames : [];
    // A run without a recorded source folder gets the same message as a folder that wasn't found.
    const isShown = folder ? await this.shell.showInFolder(folder, only) : false;
    if (!isShown) this.notifications.notify('warning', FOLDER_NOT_FOUND);
  }

  private openBuilder(fix?: RunFixAction): void {
    const workflow = this.workflow();
    if (!workflow) {
      this.notifications.notify('warning', WORKFLOW_GONE_MESSAGE);
      return;
    }
    this.workflows.loadFromIndex(workflow);
    // Set after the workflow is loaded, which drops the fix for the workflow before.
    if (fix) this.workflows.pendingFixAction.set(fix);
    void this.router.navigate(['/build']);
  }

  /** Back must not lead here again. */
  private onMissing(): void {
    // Replaces the address of the missing run in the browser history. Otherwise Back would return
    // to it and be sent away again.
    void this.router.navigate(['/history'], { replaceUrl: true });
  }
}

/**
 * Gathers all that the template needs in one pass, so the figures, the heading and the notes come
 * from the same entry.
 */
function viewOf(entry: RunHistoryEntry, now: Date) {
  const { attempt, failed, skipped = 0 } = entry;
  const detail = runDetailOf(entry);
  const groups = groupRunFailures(entry.fileResults, entry);
  const unlisted = unlistedProblems(entry, groups);
  const status = runStatusView(entry);
  // A run that never started is named by its status, such as "Waiting"; one that ran is named by
  // its trigger, such as "Automatic run".
  const kind = attempt ? status.label : `${triggerLabel(entry)} run`;
  return {
    name: entry.workflowName,
    subtitle: `${formatRunDate(entry.startedAt, now)} · ${kind}`,
    status,
    attempt: attempt && attemptViewOf(attempt),
    cutOff: cutOffViewOf(entry),
    newerRunNote: newerRunNote(entry),
    needsAttention: needsAttention(entry),
    openAction: openActionOf(entry),
    kpis: kpisOf(entry),
    steps: detail.stepResults.map(stepRowOf),
    groups,
    problemHeading: runProblemHeading(groups, unlisted),
    unlistedNote: unlistedNote(unlisted),
    isListCut: unlisted > 0,
    missingWords: (entry.missingWords ?? []).map(({ fileName, words }) => ({
      name: fileName,
      note: quotedWords(words),
    })),
    // The list was never recorded, or has been dropped since.
    isDetailMissing: !detail.hasDetail || (failed + skipped > 0 && groups.length === 0),
  };
}

/** How many of the documents that a row has no room for belong to the groups. */
function unlistedProblems(entry: RunHistoryEntry, groups: readonly RunFailureGroup[]): number {
  // Unchanged documents count too, because the groups can hold them beside failed and skipped
  // ones.
  const { failed, skipped, unchanged } = countRunDocuments(entry);
  const listed = groups.reduce((sum, { files }) => sum + files.length, 0);
  // Omitted results may include documents that went through, so the problems without a row set the
  // limit. With 10 omitted, 7 failed and 3 listed, the result is min(10, 7 - 3) = 4. It is 0 when
  // nothing was omitted, and never negative.
  return Math.max(0, Math.min(entry.fileResultsOmitted ?? 0, failed + skipped + unchanged - listed));
}
