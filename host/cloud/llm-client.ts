import type {
  LlmConnectionResult,
  LlmError,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
} from '@orvend/bridge-contract';
import { AnalyticsEventName, analytics } from '../analytics';
import { logger } from '../tools/logger';
import type { LlmProvider } from './llm-records';
import { Stoppable } from './stoppable';

/** Ends of a request that are no faults: the person stopped it, or the service stopped answering. */
const UNCOUNTED_ERRORS: readonly string[] = ['cancelled', 'timeout'];

/** Keeps the assistant's requests cancellable while they run. */
export class LlmClient {
  readonly #requests = new Stoppable();

  constructor(private readonly provider: LlmProvider) {}

  async stream(request: LlmStreamRequest, emit: (event: LlmStreamEventPayload) => void): Promise<LlmStreamResult> {
    const send = (stop: AbortSignal): Promise<LlmStreamResult> => this.provider.streamMessage(request, emit, stop);
    const result = await this.#requests.run(request.requestId, send);
    if (!result.ok && result.error) trackFailure(result.error);
    return result;
  }

  cancel(requestId: string): void {
    if (this.#requests.stop(requestId)) logger.info('LLM request cancelled', { requestId });
  }

  testConnection(): Promise<LlmConnectionResult> {
    return this.provider.testConnection();
  }
}

/** Leaves out the error's message, which can hold parts of the conversation. */
function trackFailure({ type, status }: LlmError): void {
  if (UNCOUNTED_ERRORS.includes(type)) return;
  // The service names the type, and could quote there as well.
  const name = /^[A-Za-z_]{1,40}$/.test(type) ? type : 'Other';
  const properties = { error_type: name, ...(status !== undefined && { http_status: status }) };
  void analytics().track(AnalyticsEventName.AssistantErrored, properties);
}
