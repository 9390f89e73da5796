import type { ApiCallRequest, ApiCallResponse, RequestFailureCode } from '@orvend/bridge-contract';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { readJson } from '../tools/read-json';
import { redact, redactedMessage } from '../secrets/redact';
import { REDIRECT_STATUSES, ownAnswer } from './api-call';
import type { AuthenticatedCalls } from './authenticated-calls';

const JOB_WAIT_TIMEOUT_MS = 600_000;
const POLL_TIMEOUT_MS = 30_000;
const RESULT_TIMEOUT_MS = 120_000;
/** A failing or overloaded service isn't asked as often as a young job's is. */
const FAILURE_GAP_MS = 2_000;
/** After sleep or in another network, it may take a person some minutes to get back online; a service restarts in one. */
const PATIENCE_MS = { network: 300_000, service: 60_000 };

export const JOB_CANCELLED = ownAnswer(0, 'Async job cancelled');

export interface SubmittedJob {
  request: ApiCallRequest;
  /** Must have passed `assertUrlAllowed`. */
  statusUrl: URL;
  cancel: AbortSignal;
  onProgress: (progress: number) => void;
  /** Called each time that the job can't be asked for. */
  onLost: (failure: RequestFailureCode) => void;
}

type JobCalls = Pick<AuthenticatedCalls, 'assertUrlAllowed' | 'pollFetch'>;

/** Polls young jobs often, so that short ones end without delay, and long ones rarely, to spare the service. */
export function jobPollIntervalMs(elapsedMs: number): number {
  if (elapsedMs < 2_500) return 250;
  if (elapsedMs < 5_000) return 500;
  if (elapsedMs < 10_000) return 1_000;
  return elapsedMs < 20_000 ? 2_000 : 2_500;
}

/** Follows a job to its end and answers its result. */
export async function pollJobStatus(job: SubmittedJob, calls: JobCalls): Promise<ApiCallResponse> {
  const { statusUrl, cancel, onProgress } = job;
  const start = performance.now();
  const elapsed = (): number => performance.now() - start;
  const poll = { ...get(statusUrl), timeoutMs: POLL_TIMEOUT_MS };

  for (;;) {
    const answer = await untilAnswered(job, () =>
      calls.pollFetch(poll, statusUrl, { followsRedirects: false, cancel }),
    );
    if (isCancelled(cancel)) return JOB_CANCELLED;

    const snapshot = readSnapshot(answer.body);
    if (REDIRECT_STATUSES.has(answer.status) || (snapshot && isTerminal(snapshot))) {
      return await endJob(job, calls, answer, snapshot);
    }
    if (!answer.ok) return answer;
    if (!snapshot) {
      logger.error('Async job status returned a non-JSON body', { statusUrl: redact(statusUrl.href) });
      return ownAnswer(0, 'Job status returned a non-JSON response');
    }
    if (snapshot.progress !== undefined) onProgress(snapshot.progress);
    // Judged by an answer alone: a job may have ended while the network was away.
    if (elapsed() >= JOB_WAIT_TIMEOUT_MS) {
      logger.error('Async job timed out', { statusUrl: redact(statusUrl.href) });
      const end = ownAnswer(0, `Job timed out after ${JOB_WAIT_TIMEOUT_MS}ms`, 'no-answer-in-time');
      // The service has answered all along, so no outage is to blame, after which the same work would be sent again.
      return { ...end, headers: answer.headers };
    }
    if (await abortableDelay(jobPollIntervalMs(elapsed()), cancel)) return JOB_CANCELLED;
  }
}

/** The job is paid for, so whatever asks for it outlasts a failing network or service; in the end, its failure stands. */
async function untilAnswered(
  { cancel, onLost }: SubmittedJob,
  ask: () => Promise<ApiCallResponse>,
  isFile = false,
): Promise<ApiCallResponse> {
  let failingSince: number | undefined;
  for (;;) {
    const answer = await ask();
    // A gateway may answer with nothing, or with half of what the service has said.
    const isReadable = isFile || !answer.ok || readJson(answer.body, z.unknown()) !== undefined;
    const patience = isReadable ? patienceFor(answer) : PATIENCE_MS.service;
    if (patience > 0 && answer.failure) onLost(answer.failure);
    failingSince ??= performance.now();
    const gap = Math.max(FAILURE_GAP_MS, retryAfterMs(answer));
    if (performance.now() - failingSince < patience && !(await abortableDelay(gap, cancel))) continue;
    // It says when to ask for the job again; the page would take it for a refusal of the work, and send that twice.
    const headers = Object.entries(answer.headers).filter(([name]) => name !== 'retry-after');
    return { ...answer, headers: Object.fromEntries(headers) };
  }
}

/** The access token may have expired, and the network be too weak to renew it. */
function patienceFor(answer: ApiCallResponse): number {
  const { status, failure, body } = answer;
  if (failure === 'no-connection' || failure === 'no-answer-in-time') return PATIENCE_MS.network;
  // A job may say with any status that it has ended.
  if ((status !== 429 && status < 500) || isTerminal(readSnapshot(body) ?? {})) return 0;
  return retryAfterMs(answer) > 0 ? PATIENCE_MS.network : PATIENCE_MS.service;
}

/** When a busy service wants to be asked again, but no longer than it takes to restart; 0 if it doesn't say so. */
const retryAfterMs = ({ headers }: ApiCallResponse): number =>
  Math.min(Number(headers['retry-after']) * 1_000 || 0, PATIENCE_MS.service);

/** The state of a job, as the service reports it. A member of the wrong type counts as missing. */
const Snapshot = z.object({
  status: z.string().optional().catch(undefined),
  progress: z.number().optional().catch(undefined),
  location: z.string().optional().catch(undefined),
});
type Snapshot = z.infer<typeof Snapshot>;

async function endJob(
  job: SubmittedJob,
  calls: JobCalls,
  answer: ApiCallResponse,
  snapshot: Snapshot | null,
): Promise<ApiCallResponse> {
  const { request, statusUrl, cancel, onProgress } = job;
  // A redirect may come without a snapshot or with a stale one; then only the result tells how the job went.
  const isKnown = snapshot !== null && isTerminal(snapshot);
  const hasFailed = isKnown && snapshot.status !== 'completed';
  const location = answer.headers['location'] || snapshot?.location;
  if (!location) {
    const entry = { statusUrl: redact(statusUrl.href), status: answer.status };
    logger.error('Async job completion carried no result location', entry);
    return ownAnswer(0, hasFailed ? 'Job failed.' : 'Job completed but returned no result location.');
  }

  let resultUrl: URL;
  try {
    resultUrl = calls.assertUrlAllowed(new URL(location, statusUrl));
  } catch (error) {
    logger.error('Async job result URL rejected', { error: redactedMessage(error) });
    return ownAnswer(0, 'Invalid job result URL');
  }

  // The body of a failed job is an error message, which must not be saved as the requested file.
  const form = isKnown && !hasFailed ? resultForm(request) : {};
  const fetch = { ...get(resultUrl), ...form, timeoutMs: RESULT_TIMEOUT_MS };
  const ask = (): Promise<ApiCallResponse> => calls.pollFetch(fetch, resultUrl, { followsRedirects: true, cancel });
  const result = await untilAnswered(job, ask, Object.keys(form).length > 0);
  if (isCancelled(cancel)) return JOB_CANCELLED;
  if (hasFailed || (!isKnown && looksLikeErrorDocument(result.body))) return { ...result, ok: false };
  onProgress(1);
  return result;
}

const get = (url: URL): ApiCallRequest => ({ url: url.href, method: 'GET', headers: { Accept: 'application/json' } });

const resultForm = ({ expectBinary, downloadToFilePath }: ApiCallRequest): Partial<ApiCallRequest> => ({
  ...(expectBinary !== undefined && { expectBinary }),
  ...(downloadToFilePath !== undefined && { downloadToFilePath }),
});

/** Null for a body that is no JSON, and for null, false, 0 and "". */
function readSnapshot(body: string): Snapshot | null {
  const value = readJson(body, z.unknown());
  return value ? (Snapshot.safeParse(value).data ?? {}) : null;
}

const isTerminal = ({ status }: Snapshot): boolean =>
  status === 'completed' || status === 'failed' || status === 'canceled';

function looksLikeErrorDocument(body: string): boolean {
  const value = readJson(body, z.record(z.string(), z.unknown())) ?? {};
  return 'error' in value && !('result' in value);
}

/** A function, since the compiler doesn't expect `aborted` to change during an `await`. */
const isCancelled = (cancel: AbortSignal): boolean => cancel.aborted;

/** True when the wait was cut short, or never began, because of a cancel. */
function abortableDelay(ms: number, cancel: AbortSignal): Promise<boolean> {
  if (cancel.aborted) return Promise.resolve(true);
  return new Promise((resolve) => {
    const end = (): void => {
      clearTimeout(timer);
      cancel.removeEventListener('abort', end);
      resolve(cancel.aborted);
    };
    const timer = setTimeout(end, ms).unref();
    cancel.addEventListener('abort', end);
  });
}
