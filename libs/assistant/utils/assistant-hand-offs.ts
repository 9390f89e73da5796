/** A run in History that the person asks the assistant about. */
export interface AssistantRunContext {
  readonly runId: string;
  /** "" if the run's workflow isn't listed any more. */
  readonly workflowId: string;
  readonly workflowName: string;
  /** "" if the run's log file no longer exists. */
  readonly logPath: string;
  /** Documents that ran again later, although the log may say that they failed. */
  readonly rerunFiles?: readonly string[];
}

/** A step that would fix a failed run, and that a card offers to add. */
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
