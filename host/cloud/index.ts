export type { ApiCallRequest, ApiCallResponse, FormDataEntry, VerifyResult } from './api-call';
export { ApiProxy } from './api-proxy';
export type { ApiProxyOptions } from './api-proxy';
export { LlmClient } from './llm-client';
export type {
  LlmConnectionResult,
  LlmMessage,
  LlmProvider,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
  LlmToolDefinition,
} from './llm-records';
export { OstrelProvider } from './ostrel-provider';
