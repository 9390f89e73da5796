import { DestroyRef, Injectable, inject } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunTrigger } from '@orvend/core-utils';
import { AnalyticsEventName, ApiFamily, IssueLevel, UNTITLED_WORKFLOW, getFileName } from '@orvend/core-utils';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import type { WorkflowRunSnapshot } from '@orvend/workflow-data-access';
import { readDataFile, WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import {
  checks,
  findOversizedFiles,
  firstBlockerLine,
  hasRunBlockers,
  isKnownStep,
  resolveOutputBaseName,
  stepFilesOf,
  validateForRun,
} from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { RunAnswers } from './run-answers';
import type { AskedRun } from './run-attempt';
import { RunAttempt, limitedTo } from './run-attempt';
import { RunReadiness } from './run-readiness';
import type { RefusalCounts } from './run-refusal';
import { RUN_REFUSALS, RunRefusal } from './run-refusal';
import type { FolderRole } from './workflow-folders';
import { WorkflowFolders } from './workflow-folders';
import type { RunFacts } from './workflow-facts';
import { NOT_LOOKED, WorkflowFacts } from './workflow-facts';

const FILES_AT_ONCE = 3;
const NONE: ReadonlySet<string> = new Set();

/**
 * Checks all that a run by hand needs, and asks for what is missing. Each attempt ends in exactly one started run or
 * one `RunBlocked`, whatever the person, the disk or the main process does meanwhile.
 */
@Injectable()
export class RunPreflight {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly readiness = inject(RunReadiness);
  private readonly folders = inject(WorkflowFolders);
  private readonly store = inject(WorkflowStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly auth = inject(AuthStore);
  private readonly settings = inject(SettingsStore);
  private readonly bridge = inject(BridgeService);
  private readonly notifications = inject(NotificationStore);
  private readonly analytics = inject(AnalyticsService);

  private isPageOpen = true;

  constructor() {
    inject(DestroyRef).onDestroy(() => (this.isPageOpen = false));
  }

  async start(trigger: RunTrigger): Promise<void> {
    this.facts.runStop.set(undefined);
    const attempt = new RunAttempt(this.readAsked(trigger));
    if (!this.runs.reserveStart(attempt.asked.workflowId, () => attempt.stop())) {
      this.report(attempt.asked, new RunRefusal('double_start'));
      return;
    }
    try {
      const snapshot = await this.prepare(attempt);
      this.runs.start(snapshot);
      if (this.isShown(attempt)) this.answers.clear();
    } catch (error) {
      const refusal =
        error instanceof RunRefusal ? error : new RunRefusal(attempt.stage, { toast: RUN_REFUSALS.failed });
      this.refuse(attempt, refusal);
      // The folders' cards then say whether a drive doesn't answer.
      if (refusal !== error) void this.folders.look();
    }
  }

  private readAsked(trigger: RunTrigger): AskedRun {
    const workflow = this.readiness.checked();
    const onlyFiles = this.answers.onlyFiles();
    return {
      trigger,
      workflowId: this.workflow.id(),
      workflowName: this.workflow.name(),
      isAutomatic: this.workflow.isAutomatic(),
      workflow: limitedTo(onlyFiles, workflow),
      validation: this.readiness.validationContext(),
      creditsEstimate: this.readiness.creditsEstimate(),
      accepted: this.answers.accepted(),
      skippedFiles: this.answers.skippedFiles(),
      onlyFiles,
    };
  }

  /** The order matters: each question is asked only when everything before it is settled. */
  private async prepare(attempt: RunAttempt): Promise<WorkflowRunSnapshot> {
    await this.needFolder(attempt, 'documents');
    await this.needFolder(attempt, 'results');
    this.needSession(attempt);
    const baseUrl = this.needApiUrl(attempt);
    const files = await this.findDocuments(attempt);
    this.validate(attempt, files);
    const found = await this.lookAtFiles(attempt, files);
    this.needAnswers(attempt, found);
    const sourceFiles = this.withoutSkipped(attempt, files, found);

    const { trigger, workflowId, workflowName, workflow, creditsEstimate } = attempt.asked;
    if (this.isShown(attempt)) {
      this.workflow.ensureListed();
      this.offerAutomation(attempt.asked);
    }
    const steps = workflow.steps.filter(isKnownStep);
    return {
      workflowId,
      workflowName: workflowName || UNTITLED_WORKFLOW,
      steps,
      sourceFiles,
      sourceFolder: workflow.sourceFolder,
      destFolder: workflow.destFolder,
      baseUrl,
      creditsEstimate,
      startedAt: new Date().toISOString(),
      namingTemplate: steps.find(({ block }) => block.family === ApiFamily.DATA)?.parameterValues['namingTemplate'],
      concurrency: FILES_AT_ONCE,
      dataRows: attempt.asked.onlyFiles?.dataRows,
      trigger,
    };
  }

  /** Lets the person choose a folder if none is chosen or the chosen one is gone. */
  private async needFolder(attempt: RunAttempt, role: FolderRole): Promise<void> {
    attempt.stage = role === 'documents' ? 'source_missing' : 'dest_missing';
    const place = role === 'documents' ? 'sourceFolder' : 'destFolder';
    const { asked } = attempt;
    const chosen = asked.workflow[place];
    if (chosen && (await attempt.waitFor(this.bridge.invoke('folder:exists', chosen)))) return;
    if (role === 'documents' && asked.onlyFiles) this.endWithout(attempt);
    this.needPage(attempt);
    const folder = await attempt.waitFor(this.folders.pick(role));
    if (folder === null) throw new RunRefusal(attempt.stage);
    const workflow = { ...asked.workflow, ...NOT_LOOKED, [place]: folder };
    attempt.asked = { ...asked, workflow, accepted: NONE, skippedFiles: NONE };
  }

  private needSession(attempt: RunAttempt): void {
    attempt.stage = 'not_signed_in';
    if (this.auth.isSignedIn()) return;
    this.needPage(attempt);
    this.facts.runStop.set('signed-out');
    this.answers.waitsForSignIn.set(attempt.asked.trigger);
    throw new RunRefusal(attempt.stage, { sentence: RUN_REFUSALS.signedOut });
  }

  private needApiUrl(attempt: RunAttempt): string {
    attempt.stage = 'no_api_url';
    return this.settings.apiBaseUrl() || end(attempt, RUN_REFUSALS.noApiUrl);
  }

  /** Lists the documents to run. If the run is limited to some files and they are gone, it doesn't run the others. */
  private async findDocuments(attempt: RunAttempt): Promise<readonly string[]> {
    attempt.stage = 'no_supported_files';
    const { workflow, onlyFiles } = attempt.asked;
    const files = await attempt.waitFor(this.bridge.invoke('folder:list-supported', workflow.sourceFolder));
    const wanted = onlyFiles ? files.filter((file) => onlyFiles.names.has(getFileName(file))) : files;
    if (wanted.length > 0) return wanted;
    // The folder's card then says whether they are gone, or the folder is closed.
    void this.folders.look();
    return onlyFiles ? this.endWithout(attempt) : end(attempt, RUN_REFUSALS.noFiles);
  }

  /** Ends an attempt whose files no longer exist. */
  private endWithout(attempt: RunAttempt): never {
    if (this.isShown(attempt)) this.answers.clear();
    return end(attempt, RUN_REFUSALS.filesGone);
  }

  private validate(attempt: RunAttempt, files: readonly string[]): void {
    attempt.stage = 'validation_failed';
    const { workflow, validation, isAutomatic } = attempt.asked;
    const context = { ...validation, sourceFileNames: files.map(getFileName) };
    const issues = validateForRun(workflow.steps, context, isAutomatic);
    const errors = issues.filter(({ level }) => level === IssueLevel.ERROR);
    const [first] = errors;
    if (!first) return;
    // Messages are never reported: they can name a file or a column.
    const counts = { error_count: errors.length, first_error_step_index: first.stepIndex };
    const isListed = this.isShown(attempt) && hasRunBlockers(this.readiness.nextRunChecks());
    if (this.isShown(attempt)) this.store.setValidationResults(issues);
    if (isListed) this.answers.holdsRun.set(true);
    const toast = isListed ? undefined : firstBlockerLine(workflow.steps, issues);
    throw new RunRefusal(attempt.stage, { sentence: first.message, toast, counts });
  }

  /** Checks that are made only when a run starts, since they read the size of every file. */
  private async lookAtFiles(attempt: RunAttempt, files: readonly string[]): Promise<RunFacts> {
    const { workflowId, workflow } = attempt.asked;
    const names = files.map(getFileName);
    const sizes = await attempt.waitFor(
      this.bridge.invoke('folder:file-sizes', { folder: workflow.sourceFolder, names }),
    );
    const measured = names.map((name, index) => ({ name, sizeBytes: sizes[index] ?? 0 }));
    const found = {
      oversized: findOversizedFiles(measured, workflow.steps, this.readiness.executionMode()),
      sourceFileCount: files.length,
      destInUseBy: this.runs.destFolderInUseBy(workflow.destFolder, workflowId),
      changedRows: await this.findChangedRows(attempt),
    };
    // A step's own file may be gone since the page looked.
    if (stepFilesOf(workflow.steps).length > 0) await attempt.waitFor(this.folders.look());
    if (this.isShown(attempt)) this.facts.run.set(found);
    return found;
  }

  /** Rows are found by their places, where others may stand since somebody has changed the data file. */
  private async findChangedRows(attempt: RunAttempt): Promise<readonly string[] | undefined> {
    const { workflow, onlyFiles } = attempt.asked;
    const step = workflow.steps.find(({ block }) => block?.method === 'import-data');
    const { dataSourcePath, namingTemplate } = step?.parameterValues ?? {};
    const left = onlyFiles?.dataRows;
    if (!left || !dataSourcePath) return undefined;
    const data = await attempt.waitFor(readDataFile(this.bridge, dataSourcePath));
    if (!data || data.checksum === left.file) return undefined;
    const rows = left.rows.flatMap((row) => data.rows[row] ?? []);
    if (rows.length === 0) end(attempt, RUN_REFUSALS.rowsGone);
    return rows.map(({ variables }) => resolveOutputBaseName(namingTemplate, variables, ''));
  }

  private needAnswers(attempt: RunAttempt, found: RunFacts): void {
    const { workflow, isAutomatic, accepted, onlyFiles } = attempt.asked;
    // If the page shows this workflow, its checklist decides, so that the person sees the same questions.
    const isOnPage = this.isShown(attempt) && onlyFiles === this.answers.onlyFiles();
    const { blockers, choices } = isOnPage
      ? this.readiness.nextRunChecks()
      : checks(limitedTo(onlyFiles, { ...workflow, ...found }), isAutomatic);
    if (blockers.length > 0) this.hold(attempt, { error_count: blockers.length });
    attempt.stage = 'choices_pending';
    const open = choices.filter(({ id }) => !accepted.has(id));
    if (open.length > 0) this.hold(attempt, { choice_count: open.length });
  }

  /** Since somebody chose to skip a file, it may have been made smaller, or the step removed that it was too large for. */
  private withoutSkipped(attempt: RunAttempt, files: readonly string[], found: RunFacts): readonly string[] {
    attempt.stage = 'no_supported_files';
    const tooLarge = (found.oversized ?? []).map(({ name }) => name);
    const skipped = new Set(tooLarge.filter((name) => attempt.asked.skippedFiles.has(name)));
    const left = files.filter((file) => !skipped.has(getFileName(file)));
    return left.length > 0 ? left : end(attempt, RUN_REFUSALS.noFiles);
  }

  /** The offer to run automatically is made once for each documents folder; a retry may run in an earlier one. */
  private offerAutomation({ isAutomatic, workflow: { sourceFolder } }: AskedRun): void {
    const { manualRunFolders = [] } = this.workflow.entry() ?? {};
    const isNew = !manualRunFolders.includes(sourceFolder.toLowerCase());
    this.facts.offersAutomation.set(!isAutomatic && isNew && sourceFolder === this.workflow.sourceFolder());
  }

  /** Ends the attempt and keeps the checklist open; the last answer there starts the run. */
  private hold(attempt: RunAttempt, counts: RefusalCounts): never {
    this.needPage(attempt, counts);
    this.answers.holdsRun.set(true);
    throw new RunRefusal(attempt.stage, { counts });
  }

  /** Nothing can be asked about a workflow that the person has left. */
  private needPage(attempt: RunAttempt, counts: RefusalCounts = {}): void {
    if (!this.isShown(attempt)) throw new RunRefusal(attempt.stage, { toast: RUN_REFUSALS.needsAnswer, counts });
  }

  private isShown({ asked }: RunAttempt): boolean {
    return this.isPageOpen && this.workflow.id() === asked.workflowId && this.workflow.isLoaded();
  }

  private refuse(attempt: RunAttempt, refusal: RunRefusal): void {
    const { workflowId, workflowName } = attempt.asked;
    const { sentence, toast } = refusal.details;
    if (sentence) this.runs.failReservation(workflowId, sentence);
    else this.runs.releaseReservation(workflowId);
    this.report(attempt.asked, refusal);
    if (!toast) return;
    this.notifications.notify('warning', this.isShown(attempt) ? toast : `"${workflowName}" didn't start. ${toast}`);
  }

  private report({ workflowId, trigger, workflow }: AskedRun, { reason, details }: RunRefusal): void {
    this.analytics.track(AnalyticsEventName.RunBlocked, {
      workflow_id: workflowId,
      trigger,
      reason,
      step_count: workflow.steps.length,
      ...details.counts,
    });
  }
}

/** Ends an attempt and shows the reason both with the workflow and as a toast, which the person sees at once. */
function end({ stage }: RunAttempt, sentence: string): never {
  throw new RunRefusal(stage, { sentence, toast: sentence });
}
