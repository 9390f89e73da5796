export type {
  ApiCallRequest,
  ApiCallResponse,
  FolderDialogOptions,
  FormDataEntry,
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
  RunFinishedNotice,
  RunFolderCheck,
  RunPlaces,
} from '@orvend/bridge-contract';
export { AnalyticsService } from './analytics.service';
export type { AnalyticsProperties } from './analytics.service';
export { BridgeService } from './bridge.service';
export { DOCUMENTS_FOLDER_DIALOG, DialogService, RESULTS_FOLDER_DIALOG } from './dialog.service';
export { LlmBridgeService } from './llm-bridge.service';
export { ShellService } from './shell.service';
