import type {
  LlmConnectionResult,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
} from '@orvend/bridge-contract';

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
