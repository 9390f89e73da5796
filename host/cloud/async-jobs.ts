import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { logger } from '../logger';
import { redact, redactedMessage } from '../redact';
import { ownAnswer, refusal } from './api-call';
import type { AuthenticatedCalls } from './authenticated-calls';
import { withHeader } from './exchange';
import { JOB_CANCELLED, pollJobStatus } from './job-polling';

/** Requests that the cloud answers at once and works on afterwards. */
export class AsyncJobs {
  readonly #running = new Map<string, AbortController>();

  constructor(private readonly calls: AuthenticatedCalls) {}

  async run(request: ApiCallRequest, onProgress: (progress: number) => void): Promise<ApiCallResponse> {
    let url: URL;
    try {
      url = this.calls.assertUrlAllowed(request.url);
    } catch (error) {
      const answer = refusal(error);
      logger.error('Async job URL rejected', { url: redact(request.url), error: answer.body });
      return answer;
    }

    const job = new AbortController();
    const { requestId } = request;
    if (requestId) this.#running.set(requestId, job);
    try {
      return await this.#submitAndFollow(request, url, job.signal, onProgress);
    } finally {
      // A later job may have taken the id over.
      if (requestId && this.#running.get(requestId) === job) this.#running.delete(requestId);
    }
  }

  cancel(requestId: string): void {
    this.#running.get(requestId)?.abort();
  }

  async #submitAndFollow(
    request: ApiCallRequest,
    url: URL,
    cancel: AbortSignal,
    onProgress: (progress: number) => void,
  ): Promise<ApiCallResponse> {
    const submit = { ...request, headers: withHeader(request.headers ?? {}, 'Prefer', 'respond-async') };
    const answer = await this.calls.executeWithAuthRetry(submit, url, cancel);
    if (cancel.aborted) return JOB_CANCELLED;
    if (answer.status !== 202) return answer;
    const location = answer.headers['location'];
    if (!location) {
      logger.error('Async submit returned no Location header', { url: redact(url.href), status: answer.status });
      return answer;
    }

    let statusUrl: URL;
    try {
      statusUrl = this.calls.assertUrlAllowed(new URL(location, url));
    } catch (error) {
      logger.error('Async job status URL rejected', { error: redactedMessage(error) });
      return ownAnswer(0, 'Invalid job status URL');
    }
    return await pollJobStatus({ request, statusUrl, cancel, onProgress }, this.calls);
  }
}
