export { base64ToBytes } from './run/base64';
export type { WorkflowRunSnapshot } from './run/live-run';
export { LiveRunNotice } from './run/live-run-notice';
export { RUNNER_FACTORY, WorkflowRunService } from './run/workflow-run.service';
export type { RunnerFactory } from './run/workflow-run.service';
export { StepUndoService } from './step-undo.service';
export type { StepUndoEntry, StepUndoResult } from './step-undo.service';
export type { StepsOrigin } from './with-workflow-builder';
export { WorkflowStore } from './workflow-store';
