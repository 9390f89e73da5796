import type { IssueLevel, ParameterValues } from '@orvend/core-utils';
import { isPasswordName, ParameterType, pausesForReview, reviewsMergeOrder } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { isKnownStep, stepName, validateWorkflow } from '@orvend/workflow-utils';
import type { AssistantToolResult } from './tool-result';
import { succeeded } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

/** A workflow as the service is told about it. The service refuses members and levels that it doesn't know. */
export interface WorkflowSnapshot {
  readonly name: string;
  readonly description: string;
  readonly steps: readonly WorkflowSnapshotStep[];
  readonly validationIssues: readonly WorkflowSnapshotIssue[];
}

export interface WorkflowSnapshotStep {
  /** Counted from 0. */
  readonly index: number;
  /** "unknown" for a step of a later version. */
  readonly blockId: string;
  readonly blockName: string;
  /** Without passwords. */
  readonly parameters: ParameterValues;
  readonly pauseForReview: boolean;
  readonly reviewMergeOrder: boolean;
}

export interface WorkflowSnapshotIssue {
  readonly level: 'error' | 'warning';
  /** -1 for the workflow as a whole. */
  readonly stepIndex: number;
  readonly message: string;
}

/** Issues of the level "info" aren't sent: the service doesn't know that level, and any other would exaggerate them. */
const WIRE_ISSUE_LEVEL: Readonly<Record<IssueLevel, WorkflowSnapshotIssue['level'] | undefined>> = {
  error: 'error',
  warning: 'warning',
  info: undefined,
};

export function workflowSnapshot({ builder }: WorkflowStoreApi): WorkflowSnapshot {
  const steps = builder.steps();
  return {
    name: builder.name(),
    description: builder.description(),
    steps: steps.map(snapshotStep),
    validationIssues: validateWorkflow(steps).flatMap(({ level, stepIndex, message }) => {
      const wireLevel = WIRE_ISSUE_LEVEL[level];
      return wireLevel ? { level: wireLevel, stepIndex, message } : [];
    }),
  };
}

/** Sent when the chat has no workflow. */
export function emptyWorkflowSnapshot(): WorkflowSnapshot {
  return { name: '', description: '', steps: [], validationIssues: [] };
}

/** A successful result that contains the current workflow. */
export function answerWithWorkflow(label: string, workflow: WorkflowStoreApi): AssistantToolResult {
  return succeeded(label, workflowSnapshot(workflow));
}

/** The settings that may be sent to the service. None for an unknown step, since any of them could be a password. */
export function valuesWithoutPasswords(step: OpenedStep): [name: string, value: string][] {
  if (!isKnownStep(step)) return [];
  const declared = step.block.parameters.filter(({ type }) => type === ParameterType.PASSWORD).map(({ name }) => name);
  // A stored step can have settings that its block no longer declares, so their names are checked as well.
  return Object.entries(step.parameterValues).filter(([name]) => !declared.includes(name) && !isPasswordName(name));
}

function snapshotStep(step: OpenedStep, index: number): WorkflowSnapshotStep {
  return {
    index,
    blockId: step.block?.id ?? 'unknown',
    blockName: stepName(step),
    parameters: Object.fromEntries(valuesWithoutPasswords(step)),
    pauseForReview: pausesForReview(step),
    reviewMergeOrder: reviewsMergeOrder(step),
  };
}
