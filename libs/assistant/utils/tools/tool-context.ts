import type { RunEvent, WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep, RunStatus } from '@orvend/workflow-utils';
import type { AssistantRunContext } from '../assistant-hand-offs';
import type { AssistantQuestion, AssistantQuestionAnswer } from '../assistant-question';

/** A run as the assistant asks for it. */
export interface RunSnapshot {
  readonly workflowId: string;
  readonly workflowName: string;
  readonly steps: readonly WorkflowStep[];
  /** Full paths, in the order in which they run. */
  readonly sourceFiles: readonly string[];
  readonly sourceFolder: string;
  /** The results folder. */
  readonly destFolder: string;
  readonly baseUrl: string;
  /** ISO 8601 UTC. */
  readonly startedAt: string;
  readonly namingTemplate?: string | undefined;
  /** The most files at the same time. */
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
 * Everything that tools reach beyond the steps. "The workflow" is always that of the turn, whatever is open in the
 * builder. A member that can't serve it, or no longer after a Stop, throws an error whose message is the sentence for the
 * service.
 */
export interface AssistantToolContext {
  /** Full paths of the supported documents in the documents folder; none when it can't be listed. */
  listSourceFiles(): Promise<readonly string[]>;
  /** The documents folder; "" when none is chosen, like `destFolder`. */
  sourceFolder(): string;
  /** The results folder. */
  destFolder(): string;
  workflowId(): string;
  workflowName(): string;
  /** The address of the cloud service; "" if none is set. */
  baseUrl(): string;
  isSignedIn(): boolean;
  /** Stores the workflow as if the person had saved it. */
  saveWorkflow(steps: readonly OpenedStep[], name: string, description: string): void;
  /** False when the workflow has a run already: nothing was started then. */
  startRun(snapshot: RunSnapshot): boolean;
  /** Called right after the start. Takes as long as the run does. */
  waitForRunCompletion(workflowId: string): Promise<RunCompletionResult>;
  /** The events of the workflow's current or last run, oldest first. */
  getRunEvents(workflowId: string): readonly RunEvent[];
  getRunStatus(workflowId: string): RunStatus | undefined;
  /** Adds the workflow to the list, unless it is there already. */
  ensureSidebarEntry(stepCount: number): void;
  /** Ends with the person's answer, or unanswered with the turn. */
  askQuestion(question: AssistantQuestion): Promise<AssistantQuestionAnswer>;
  /** Makes the folder inside the documents folder, and results go there from now on. */
  createResultsFolder(name: string): Promise<{ readonly path: string } | { readonly error: string }>;
  /** The run in History that the person asks about. */
  runContext(): AssistantRunContext | null;
  /** The text of a finished run's log; "" when it can't be read. */
  readRunLog(path: string): Promise<string>;
}
