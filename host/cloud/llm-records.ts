/** The conversation between the assistant in the page and a model backend. */
export interface LlmStreamRequest {
  requestId: string;
  /** Accepted and never sent: the service owns its limits. */
  maxTokens?: number;
  tools?: LlmToolDefinition[];
  /** The step catalogue that the assistant declares. */
  blocks?: Record<string, unknown>[];
  /** Empty when there is none on screen, never missing. */
  currentWorkflow: Record<string, unknown>;
  executionMode: 'cloud' | 'local' | 'hybrid';
  /** Oldest first. */
  messages: LlmMessage[];
}

export interface LlmToolDefinition {
  name: string;
  description: string;
  input_schema: Record<string, unknown>;
}

/** Content is a text or a list of blocks; only the provider looks inside. */
export interface LlmMessage {
  role: 'user' | 'assistant';
  content: unknown;
}

export type LlmStreamEventPayload =
  | { requestId: string; type: 'block_start'; blockType: string; toolName?: string }
  | { requestId: string; type: 'text_delta'; text: string };

export interface LlmError {
  /** The page chooses what it shows by this text. */
  type: string;
  /** The HTTP status, where the failure had one. */
  status?: number;
  /** Fit to show to a person. */
  message: string;
}

export interface LlmStreamResult {
  ok: boolean;
  /** The complete message as the service sent it at the end. */
  content?: unknown[];
  stopReason?: string | null;
  error?: LlmError;
}

export interface LlmConnectionResult {
  ok: boolean;
  error?: string;
}

/** A model backend. Neither operation ever fails: failures and cancels are results. */
export interface LlmProvider {
  streamMessage(
    request: LlmStreamRequest,
    emit: (event: LlmStreamEventPayload) => void,
    signal: AbortSignal,
  ): Promise<LlmStreamResult>;
  testConnection(): Promise<LlmConnectionResult>;
}

/** How long a provider waits for the next piece of an answer. */
export const LLM_STREAM_IDLE_TIMEOUT_MS = 90_000;
