/** The run in History that the assistant is asked about. */
export interface AssistantRunContext {
  readonly runId: string;
  /** "" if the run's workflow isn't listed any more. */
  readonly workflowId: string;
  readonly workflowName: string;
  /** "" if the run's log file no longer exists. */
  readonly logPath: string;
}

/** The one step that would mend a failed run, offered on a card. */
export interface AssistantFixOffer {
  readonly id: string;
  readonly heading: string;
  readonly title: string;
  readonly detail?: string;
  /** The step's name in the library. */
  readonly blockName: string;
  /** The place for the step, counted from 1; without it the step is added at the end. */
  readonly beforeStepNumber?: number;
  readonly workflowId: string;
}
