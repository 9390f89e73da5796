import type { ExecutionMode, WorkflowDocument } from '@orvend/core-utils';
import { getCloudOnlyReasonForMethod } from './local-capability';
import type { RoutedStep } from './step-method';
import { methodOf } from './step-method';

/** Where a step is meant to run; undefined for no badge. */
export type StepExecutionBadge = 'local' | 'cloud' | undefined;

export const LOCAL_MODE_CLOUD_STEP_ERROR = "This step requires the Ostrel cloud and can't run in Local only mode.";

/** The run reads the data file itself: neither engine nor cloud has a part in it. */
const isDataStep = (method: string) => method === 'import-data';

/** Whether a step of this method blocks a run that may not use the cloud. */
export function isCloudOnlyForRun(method?: string | null): boolean {
  return !isDataStep(method?.toLowerCase() ?? '') && getCloudOnlyReasonForMethod(method) !== undefined;
}

export function workflowHasCloudOnlySteps(methods: readonly (string | null | undefined)[]): boolean {
  return methods.some(isCloudOnlyForRun);
}

interface WatchingWorkflow {
  readonly watchEnabled?: boolean;
  readonly document?: WorkflowDocument;
}

/** Whether watching is on, but a step needs the cloud, which the execution mode doesn't allow. */
export function isHeldBack({ watchEnabled, document }: WatchingWorkflow, executionMode: ExecutionMode): boolean {
  return (
    executionMode === 'local' &&
    watchEnabled === true &&
    workflowHasCloudOnlySteps(document?.steps.map(({ blockMethod }) => blockMethod) ?? [])
  );
}

/** The intent only: a file's size or a step's values can still send a "local" step to the cloud. */
export function getStepExecutionBadge(step: RoutedStep, executionMode: ExecutionMode): StepExecutionBadge {
  const method = methodOf(step);
  if (executionMode === 'cloud' || isDataStep(method)) return undefined;
  if (!isCloudOnlyForRun(method)) return 'local';
  return executionMode === 'hybrid' ? 'cloud' : undefined;
}
