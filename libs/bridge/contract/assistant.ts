import type { ExecutionMode } from './settings';

export interface LlmStreamRequest {
  /** Unique for every request. Events and `llm:cancel` refer to it. */
  readonly requestId: string;
  /** Ignored, since the service sets its own limits. */
  readonly maxTokens?: number;
  readonly tools?: readonly LlmToolDefinition[];
  /** The steps of the catalogue, as they are described to the service. */
  readonly blocks?: readonly object[];
  /** The workflow that the chat is about; an empty one if there is none, but never missing. */
  readonly currentWorkflow: object;
  readonly executionMode: ExecutionMode;
  /** Oldest first. */
  readonly messages: readonly LlmMessage[];
}

export interface LlmToolDefinition {
  readonly name: string;
  readonly description: string;
  /** JSON Schema of the tool's input. */
  readonly input_schema: Readonly<Record<string, unknown>>;
}

export interface LlmMessage {
  readonly role: 'user' | 'assistant';
  readonly content: string | readonly LlmContentBlock[];
}

export type LlmContentBlock = LlmTextBlock | LlmToolUseBlock | LlmToolResultBlock | LlmOtherBlock;

export interface LlmTextBlock {
  readonly type: 'text';
  readonly text: string;
}

export interface LlmToolUseBlock {
  readonly type: 'tool_use';
  readonly id: string;
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export interface LlmToolResultBlock {
  readonly type: 'tool_result';
  readonly tool_use_id: string;
  /** The tool's result as JSON text. */
  readonly content: string;
  readonly is_error?: boolean;
}

/** Any other block that the service sends. It is kept in the history, but left out of the next request. */
export interface LlmOtherBlock {
  readonly type: string;
  readonly [field: string]: unknown;
}

export type LlmStreamEventPayload =
  | { readonly requestId: string; readonly type: 'block_start'; readonly blockType: string; readonly toolName?: string }
  | { readonly requestId: string; readonly type: 'text_delta'; readonly text: string };

export interface LlmError {
  /** Identifies the error; the page chooses the error card by it. */
  readonly type: string;
  /** The HTTP status, if there was an HTTP answer. */
  readonly status?: number;
  /** Can be shown to the person. */
  readonly message: string;
}

export interface LlmStreamResult {
  readonly ok: boolean;
  /** On success the complete message, as the service sends it at the end of the stream. */
  readonly content?: readonly LlmContentBlock[];
  readonly stopReason?: string | null;
  readonly error?: LlmError;
}

export interface LlmConnectionResult {
  readonly ok: boolean;
  readonly error?: string;
}
