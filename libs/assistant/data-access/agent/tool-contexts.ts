/*
 * Builds the set of callbacks through which an asynchronous tool reaches the folders, runs,
 * settings and questions of one workflow. Starting a run passes several checks against the turn
 * and the current workflow before the run service is called, and its outcome is counted when the
 * run ends. The turn's hasRun set links runs and questions: work that has saved documents is
 * entered there and refused a second time until the person answers a question. Refused starts are
 * thrown, while folder and log failures come back as values.
 */
import { Injectable, inject } from '@angular/core';
import type {
  AssistantQuestion,
  AssistantQuestionAnswer,
  AssistantToolContext,
  RunCompletionResult,
  RunSnapshot,
} from '@orvend/assistant-utils';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import type { WorkflowStep } from '@orvend/core-utils';
import { AnalyticsEventName, listFileResults } from '@orvend/core-utils';
import { AuthStore, SettingsStore, readableError } from '@orvend/settings-data-access';
import { WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import { countDocuments, isKnownStep } from '@orvend/workflow-utils';
import { AssistantQuestions } from './assistant-questions';
import { AssistantWorkflows } from './assistant-workflows';
import type { Turn } from './turn';

export const STOPPED = 'The user has stopped the assistant. Do not go on until they ask for something.';
const HAS_RUN =
  'This workflow has just run as it is. Another run makes, and charges, every result again: ask the user first.';

const HAS_CHANGED =
  'The user has changed this workflow meanwhile. Look at it again, and ask them whether it should run.';

const FOLDER_NOT_CREATED = 'The folder could not be created.';

/** Gives the tools access to folders, runs and settings of the workflow that the chat is about. */
@Injectable({ providedIn: 'root' })
export class ToolContexts {
  private readonly workflows = inject(AssistantWorkflows);
  private readonly questions = inject(AssistantQuestions);
  private readonly builder = inject(WorkflowStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly settings = inject(SettingsStore);
  private readonly auth = inject(AuthStore);
  private readonly bridge = inject(BridgeService);
  private readonly analytics = inject(AnalyticsService);

  /** The id is "" when the conversation has no workflow yet. */
  buildToolContext(turn: Turn, id: string): AssistantToolContext {
    const { workflows } = this;
    const runOf = (workflowId: string) => this.builder.runs().get(workflowId);
    // Turn and id are fixed here, but folders, name and sign-in state are read at each call, so a
    // tool that has waited sees their current values.
    return {
      listSourceFiles: () => this.bridge.invoke('folder:list-supported', workflows.foldersOf(id).sourceFolder),
      sourceFolder: () => workflows.foldersOf(id).sourceFolder,
      destFolder: () => workflows.foldersOf(id).destFolder,
      workflowId: () => id,
      workflowName: () => workflows.nameOf(id),
      baseUrl: () => this.settings.apiBaseUrl(),
      isSignedIn: () => this.auth.isSignedIn(),
      saveWorkflow: (steps, name, description) => workflows.save(id, steps, name, description),
      startRun: (snapshot) => this.startRun(turn, snapshot),
      waitForRunCompletion: (workflowId) => this.waitForRunCompletion(workflowId),
      // A new array, so the tool can't change the run's own list; empty if the workflow has no
      // run.
      getRunEvents: (workflowId) => [...(runOf(workflowId)?.events ?? [])],
      getRunStatus: (workflowId) => runOf(workflowId)?.status,
      ensureSidebarEntry: (stepCount) => workflows.ensureListed(id, stepCount),
      askQuestion: (question) => this.ask(turn, question),
      createResultsFolder: (name) => this.createResultsFolder(id, name),
      // The turn may have begun another workflow since it was asked about the run.
      runContext: () => (turn.runContext?.workflowId === id ? turn.runContext : null),
      readRunLog: (path) => this.readRunLog(path),
    };
  }

  private startRun(turn: Turn, snapshot: RunSnapshot): boolean {
    // The person may have done something while the documents folder was listed.
    if (turn.isStopped()) throw new Error(STOPPED);
    if (this.hasChanged(snapshot)) throw new Error(HAS_CHANGED);
    const { workflowId, steps, sourceFolder, destFolder } = snapshot;
    // Identifies a run by its workflow, both folders and its steps. A changed parameter or another
    // results folder gives a new key and may run at once; a new name alone doesn't.
    const work = [workflowId, sourceFolder, destFolder, workOf(steps)].join('\n');
    if (turn.hasRun.has(work)) throw new Error(HAS_RUN);
    // Unlike the refusals above, a failed reservation doesn't throw: it is tracked as a blocked
    // double start and the caller gets false.
    if (!this.runs.reserveStart(workflowId)) {
      this.analytics.track(AnalyticsEventName.RunBlocked, {
        workflow_id: workflowId,
        trigger: 'assistant',
        reason: 'double_start',
        step_count: steps.length,
      });
      return false;
    }
    // The wait below has to come after the start. For a workflow that isn't live it resolves at
    // once, with the counts of whatever run is stored.
    this.runs.start({ ...snapshot, creditsEstimate: 0, trigger: 'assistant' });
    // A run that saved nothing may be tried again.
    void this.waitForRunCompletion(workflowId).then(({ succeeded }) => {
      if (succeeded > 0) turn.hasRun.add(work);
    });
    return true;
  }

  /**
   * Compares the snapshot with the workflow as it is now. Steps are equal if they have the same
   * blocks and values in the same order, even if the step objects are new.
   */
  private hasChanged({ workflowId, steps, sourceFolder, destFolder }: RunSnapshot): boolean {
    const now = this.workflows.foldersOf(workflowId);
    const stepsNow = this.workflows.copyOf(workflowId).builder.steps().filter(isKnownStep);
    return now.sourceFolder !== sourceFolder || now.destFolder !== destFolder || workOf(stepsNow) !== workOf(steps);
  }

  private async ask(turn: Turn, question: AssistantQuestion): Promise<AssistantQuestionAnswer> {
    const answer = await this.questions.ask(question);
    // What was asked or chosen isn't looked at: an answered question clears the work of the whole
    // turn, an unanswered one leaves it.
    if (answer.answered) turn.hasRun.clear();
    return answer;
  }

  /** Counted when the run ends: a moment later the workflow may run again, or its run be dismissed. */
  private waitForRunCompletion(workflowId: string): Promise<RunCompletionResult> {
    return new Promise((resolve) => {
      if (!this.runs.isLive(workflowId)) {
        resolve(this.completionOf(workflowId));
        return;
      }
      // The listener hears of runs of other workflows too, so it waits for the matching id and
      // then removes itself.
      const unsubscribe = this.runs.onRunFinished((finishedId) => {
        if (finishedId !== workflowId) return;
        unsubscribe();
        resolve(this.completionOf(workflowId));
      });
    });
  }

  /**
   * Without a run or a summary all counts are 0, and a missing run counts as cancelled. Unchanged
   * documents are added to the skipped ones: 2 skipped and 3 unchanged give 5.
   */
  private completionOf(workflowId: string): RunCompletionResult {
    const run = this.builder.runs().get(workflowId);
    const counts = run?.summary && countDocuments({ summary: run.summary, fileResults: listFileResults(run.events) });
    return {
      succeeded: counts?.saved ?? 0,
      failed: counts?.failed ?? 0,
      skipped: counts ? counts.skipped + counts.unchanged : 0,
      excluded: run?.summary?.excludedFiles ?? 0,
      cancelled: !run || run.status === 'cancelled',
      outputFolder: run?.summary?.outputFolder ?? '',
    };
  }

  private async createResultsFolder(id: string, name: string): Promise<{ path: string } | { error: string }> {
    try {
      const parent = this.workflows.foldersOf(id).sourceFolder;
      const created = await this.bridge.invoke('folder:create-results', { parent, name });
      // An empty error text is replaced too, so the caller gets words to show.
      if (!('path' in created)) return { error: created.error || FOLDER_NOT_CREATED };
      // Set only after the folder has been created, so a failure leaves the workflow's old results
      // folder in place.
      this.workflows.setDestFolder(id, created.path);
      return created;
    } catch (error) {
      return { error: readableError(error) };
    }
  }

  /**
   * A log that can't be read gives the same empty text as one for which the bridge returns
   * nothing; the caller can't tell them apart.
   */
  private async readRunLog(path: string): Promise<string> {
    try {
      return (await this.bridge.invoke('file:read-text', path)) ?? '';
    } catch {
      return '';
    }
  }
}

/**
 * Turns steps into comparable text, such as [["ocr-pdf",{}]] for a single step without values. The
 * order of steps counts, and so does the order of the keys within the parameter values.
 */
const workOf = (steps: readonly WorkflowStep[]) =>
  JSON.stringify(steps.map(({ block, parameterValues }) => [block.id, parameterValues]));
