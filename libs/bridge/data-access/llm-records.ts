/** One request of the assistant; the main process holds a copy of these records. */
export interface LlmStreamRequest {
  /** Fresh for every request; events and a cancel refer to it. */
  requestId: string;
  /** Accepted and never sent on: the service owns its limits. */
  maxTokens?: number;
  tools?: LlmToolDefinition[];
  /** The step catalogue as the assistant declares it to the service. */
  blocks?: object[];
  /** An empty snapshot when no workflow is on screen. */
  currentWorkflow: object;
  executionMode: 'cloud' | 'local' | 'hybrid';
  /** Oldest first. */
  messages: LlmMessage[];
}

export interface LlmToolDefinition {
  name: string;
  description: string;
  /** JSON Schema of the tool's input. */
  input_schema: Record<string, unknown>;
}

export interface LlmMessage {
  role: 'user' | 'assistant';
  content: string | LlmContentBlock[];
}

/** The service may send blocks of other types as well: carry them along, they are left out on the next request. */
export type LlmContentBlock = LlmTextBlock | LlmToolUseBlock | LlmToolResultBlock;

export interface LlmTextBlock {
  type: 'text';
  text: string;
}

export interface LlmToolUseBlock {
  type: 'tool_use';
  id: string;
  name: string;
  input: Record<string, unknown>;
}

export interface LlmToolResultBlock {
  type: 'tool_result';
  tool_use_id: string;
  /** The tool's result as JSON text. */
  content: string;
  is_error?: boolean;
}

export type LlmStreamEventPayload =
  | { requestId: string; type: 'block_start'; blockType: string; toolName?: string }
  | { requestId: string; type: 'text_delta'; text: string };

export interface LlmStreamResult {
  ok: boolean;
  /** On success the final blocks, never put together from the events. */
  content?: LlmContentBlock[];
  stopReason?: string | null;
  error?: { type: string; status?: number; message: string };
}

export interface LlmConnectionResult {
  ok: boolean;
  error?: string;
}
