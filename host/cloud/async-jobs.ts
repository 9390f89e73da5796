/*
 * Submits a request that asks the server to work on it afterwards, and hands over to
 * `pollJobStatus` only when the answer is 202 with a Location header. Any other answer goes back
 * to the caller as it came, so a server that finishes at once needs no special case. The caller's
 * address and the server's both pass `assertUrlAllowed` before they are used.
 */
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { logger } from '../tools/logger';
import { redact, redactedMessage } from '../secrets/redact';
import { ownAnswer, refusal } from './api-call';
import type { AuthenticatedCalls } from './authenticated-calls';
import { withHeader } from './exchange';
import { JOB_CANCELLED, pollJobStatus } from './job-polling';
import type { SubmittedJob } from './job-polling';

type JobReports = Pick<SubmittedJob, 'onProgress' | 'onLost'>;

/** Requests that the cloud answers at once and works on afterwards. */
export class AsyncJobs {
  constructor(private readonly calls: AuthenticatedCalls) {}

  async run(request: ApiCallRequest, cancel: AbortSignal, reports: JobReports): Promise<ApiCallResponse> {
    let url: URL;
    try {
      url = this.calls.assertUrlAllowed(request.url);
    } catch (error) {
      const answer = refusal(error);
      logger.error('Async job URL rejected', { url: redact(request.url), error: answer.body });
      return answer;
    }

    const submit = { ...request, headers: withHeader(request.headers ?? {}, 'Prefer', 'respond-async') };
    const answer = await this.calls.executeWithAuthRetry(submit, url, cancel);
    // Comes before the status check, so a 202 that arrives after cancelling starts no polling.
    if (cancel.aborted) return JOB_CANCELLED;
    if (answer.status !== 202) return answer;
    const location = answer.headers['location'];
    if (!location) {
      logger.error('Async submit returned no Location header', { url: redact(url.href), status: answer.status });
      return answer;
    }

    let statusUrl: URL;
    try {
      // A relative Location such as `/jobs/7` keeps the host of the submitted address; an
      // unparsable one or another host throws and ends as an answer.
      statusUrl = this.calls.assertUrlAllowed(new URL(location, url));
    } catch (error) {
      logger.error('Async job status URL rejected', { error: redactedMessage(error) });
      return ownAnswer(0, 'Invalid job status URL');
    }
    return await pollJobStatus({ request, statusUrl, cancel, ...reports }, this.calls);
  }
}
