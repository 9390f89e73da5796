export * from './analytics/builder-events';
export * from './analytics/structure-snapshot';
export * from './documents/migrate-step';
export { deserializeWorkflow } from './documents/read-workflow-file';
export * from './documents/workflow-document';
export {
  importRenameNotice,
  NOT_A_WORKFLOW_MESSAGE,
  passwordStepNames,
  previewWorkflowFile,
  stepNeedsPassword,
} from './documents/workflow-file-preview';
export type {
  WorkflowFilePreview,
  WorkflowFileResult,
  WorkflowImportError,
  WorkflowImportProblem,
  WorkflowPreviewStep,
} from './documents/workflow-file-preview';
export { serializeWorkflow } from './documents/write-workflow-file';
export * from './local-engine/execution-mode-view';
export * from './local-engine/local-capability';
export * from './local-engine/local-failure';
export { buildLocalOpRequest } from './local-engine/local-request';
export { LOCAL_OP_NAMES } from './local-engine/operation-params';
export * from './local-engine/protocol';
export * from './run-state';
export * from './runner/data-source';
export * from './runner/result-names';
export * from './runner/pages/page-numbers';
export * from './runner/pages/watermark-placement';
export * from './runner/workflow-runner.service';
export * from './validation/checklist/checks';
export type * from './validation/checklist/run-checks';
export * from './validation/checklist/step-problems';
export * from './validation/credit-estimate';
export * from './validation/data-columns';
export * from './validation/file-size-preflight';
export * from './validation/format-compatibility';
export * from './validation/merge-limit';
export * from './validation/opened-step';
export { isRedactLostWithout } from './validation/redact-source';
export { firstBlockerLine, RUN_BLOCKER_MESSAGES, stepBlockers, validateForRun } from './validation/step-blockers';
export * from './validation/step-field-errors';
export { moveForFix, movedSteps } from './validation/step-moves';
export { stepFilesOf } from './validation/step-files';
export { validateWorkflow } from './validation/workflow-validator';
export type { ValidationContext } from './validation/workflow-validator';
export { countDocuments } from './wording/document-counts';
export * from './wording/folder-cards';
export * from './wording/run-banner';
export * from './wording/run-banner-input';
export * from './wording/step-pairs';
export { stepSummary } from './wording/step-summary';
