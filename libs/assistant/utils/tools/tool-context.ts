import type { RunEvent, WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep, RunStatus } from '@orvend/workflow-utils';
import type { AssistantRunContext } from '../assistant-hand-offs';
import type { AssistantQuestion, AssistantQuestionAnswer } from '../assistant-question';

/** The run that the assistant asks for. */
export interface RunSnapshot {
  readonly workflowId: string;
  readonly workflowName: string;
  readonly steps: readonly WorkflowStep[];
  /** Full paths, in the order in which the files are processed. */
  readonly sourceFiles: readonly string[];
  readonly sourceFolder: string;
  /** The folder for the results. */
  readonly destFolder: string;
  readonly baseUrl: string;
  /** ISO 8601, UTC. */
  readonly startedAt: string;
  readonly namingTemplate?: string | undefined;
  /** The maximum number of files that are processed at the same time. */
  readonly concurrency: number;
}

/** The result of a finished run. */
export interface RunCompletionResult {
  readonly succeeded: number;
  readonly failed: number;
  /** Files that no step could process. */
  readonly skipped: number;
  /** Files that the person has removed during a review. */
  readonly excluded: number;
  readonly cancelled: boolean;
  readonly outputFolder: string;
}

/**
 * Everything beyond the steps that tools can use. "The workflow" is always that of the turn, even if another one is
 * open in the builder. A method that isn't possible, for example after Stop, throws an error whose message is told to
 * the service.
 */
export interface AssistantToolContext {
  /** Full paths of the supported files in the documents folder; empty if it can't be read. */
  listSourceFiles(): Promise<readonly string[]>;
  /** The documents folder; "" if none is chosen, like `destFolder`. */
  sourceFolder(): string;
  /** The results folder. */
  destFolder(): string;
  workflowId(): string;
  workflowName(): string;
  /** The address of the cloud service; "" if none is set. */
  baseUrl(): string;
  isSignedIn(): boolean;
  /** Saves the workflow like an explicit save by the person. */
  saveWorkflow(steps: readonly OpenedStep[], name: string, description: string): void;
  /** Returns false and starts nothing if the workflow is already running. */
  startRun(snapshot: RunSnapshot): boolean;
  /** Resolves when the run ends. Has to be called right after `startRun`. */
  waitForRunCompletion(workflowId: string): Promise<RunCompletionResult>;
  /** The events of the workflow's current or last run, oldest first. */
  getRunEvents(workflowId: string): readonly RunEvent[];
  getRunStatus(workflowId: string): RunStatus | undefined;
  /** Adds the workflow to the list, unless it is there already. */
  ensureSidebarEntry(stepCount: number): void;
  /** Resolves with the person's answer, or with `answered: false` when the turn ends. */
  askQuestion(question: AssistantQuestion): Promise<AssistantQuestionAnswer>;
  /** Creates a folder inside the documents folder, and makes it the workflow's results folder. */
  createResultsFolder(name: string): Promise<{ readonly path: string } | { readonly error: string }>;
  /** The run in History that the person is asking about. */
  runContext(): AssistantRunContext | null;
  /** The text of a run's log file; "" if it can't be read. */
  readRunLog(path: string): Promise<string>;
}
