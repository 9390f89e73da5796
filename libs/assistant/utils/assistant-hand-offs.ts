/** The run in History that the assistant is asked about. */
export interface AssistantRunContext {
  readonly runId: string;
  /** "" when no listed workflow is the run's. */
  readonly workflowId: string;
  readonly workflowName: string;
  /** "" when no log file is left. */
  readonly logPath: string;
  /** Documents that the log may call failed, though they ran again later. */
  readonly rerunFiles?: readonly string[];
}

/** The one step that would mend a failed run, offered on a card. */
export interface AssistantFixOffer {
  readonly id: string;
  readonly heading: string;
  readonly title: string;
  readonly detail?: string;
  /** As the step library names it. */
  readonly blockName: string;
  /** Counted from 1; without it the step goes last. */
  readonly beforeStepNumber?: number;
  readonly workflowId: string;
}
