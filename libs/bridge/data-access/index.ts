export { AnalyticsService } from './analytics.service';
export type { AnalyticsProperties } from './analytics.service';
export { BridgeService } from './bridge.service';
export type { ApiCallRequest, ApiCallResponse, ApiJobProgress, FormDataEntry } from './cloud-records';
export { DOCUMENTS_FOLDER_DIALOG, DialogService, RESULTS_FOLDER_DIALOG } from './dialog.service';
export type { FolderDialogOptions } from './dialog.service';
export { LlmBridgeService } from './llm-bridge.service';
export type {
  LlmConnectionResult,
  LlmContentBlock,
  LlmMessage,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
  LlmTextBlock,
  LlmToolDefinition,
  LlmToolResultBlock,
  LlmToolUseBlock,
} from './llm-records';
export { ShellService } from './shell.service';
