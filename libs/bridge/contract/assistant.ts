import type { ExecutionMode } from './settings';

export interface LlmStreamRequest {
  /** Fresh for every request; events and a cancel refer to it. */
  readonly requestId: string;
  /** Accepted and never sent on: the service owns its limits. */
  readonly maxTokens?: number;
  readonly tools?: readonly LlmToolDefinition[];
  /** The step catalogue as the assistant declares it to the service. */
  readonly blocks?: readonly object[];
  /** An empty snapshot when no workflow is on screen, never missing. */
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
  /** The page chooses what it shows by this text. */
  readonly type: string;
  /** The HTTP status, where the failure had one. */
  readonly status?: number;
  /** Fit to show to a person. */
  readonly message: string;
}

export interface LlmStreamResult {
  readonly ok: boolean;
  /** On success the complete message as the service sent it at the end, never put together from the events. */
  readonly content?: readonly LlmContentBlock[];
  readonly stopReason?: string | null;
  readonly error?: LlmError;
}

export interface LlmConnectionResult {
  readonly ok: boolean;
  readonly error?: string;
}
