export type { AppNotifier, NotificationKind, NotifyOptions } from '@orvend/core-utils';
export { ClockService } from './clock.service';
export { formatDuration, formatFileSize, formatRelativeTime, formatRunDate } from './formats';
export {
  OSTREL_ASSISTANT_ICON,
  PAPER_PLANE_TOP_ICON,
  PREVIOUS_CHATS_ICON,
  smartDocumentAssistantIcon,
} from './icons/assistant-icons';
export { FaToSvgIconPipe } from './icons/fa-to-svg-icon.pipe';
export * from './icons/outline-icons';
export * from './icons/solid-icons';
export { getBlockIcon, getCategoryIcon, getStepIcon, getStepIconByName } from './icons/step-icons';
export { faToSvgIcon } from './icons/svg-icon';
export type { IconDefinition, SvgIcon } from './icons/svg-icon';
export { getTemplateIcon } from './icons/template-icons';
export { KeyboardShortcutsService } from './keyboard-shortcuts.service';
export type { ShortcutAction } from './keyboard-shortcuts.service';
export { APP_NOTIFIER } from './notifier';
export { SidePanelModeService } from './side-panel-mode.service';
export type { SidePanelMode } from './side-panel-mode.service';
export { editedNow, normalizeSavedWorkflowEntry, workflowModeOf } from './workflow-manager/saved-workflow';
export type { SavedWorkflowChanges, SavedWorkflowEntry, WorkflowMode } from './workflow-manager/saved-workflow';
export { WorkflowManagerService } from './workflow-manager/workflow-manager.service';
export type { NewWorkflowResult } from './workflow-manager/workflow-manager.service';
export { deriveWorkflowStatus, isWorkflowRunnable } from './workflow-manager/workflow-status';
export type {
  WorkflowStatus,
  WorkflowStatusInput,
  WorkflowStatusKind,
  WorkflowStatusTone,
} from './workflow-manager/workflow-status';
export { WORKFLOW_EXPORT_HANDLER, WORKFLOW_IMPORT_HANDLER, WORKFLOW_STORAGE } from './workflow-manager/workflow-tokens';
export type { WorkflowStorage } from './workflow-manager/workflow-tokens';
export { WorkflowRunStatusService, isTerminalPhase } from './workflow-run-status.service';
export type { RunBadge, RunBadgePhase } from './workflow-run-status.service';
