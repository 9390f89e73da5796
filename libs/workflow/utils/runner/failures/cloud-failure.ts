import type { ApiCallResponse } from '@orvend/bridge-contract';
import { reasonForFailure, StepFailureKind } from '@orvend/core-utils';
import { readProblem } from './problem-body';
import { StepFailureError } from './step-failure';

export const RATE_LIMIT_MESSAGE = "You've reached the Ostrel usage limit. Try again later.";
export const RATE_LIMIT_ERROR_TYPE = 'RateLimitExceeded';

/** As much of a failed cloud answer as tells what went wrong; status 0 means that there was no answer. */
export type FailedAnswer = Pick<ApiCallResponse, 'status' | 'body' | 'failure'>;

export const isSuccessStatus = (status: number): boolean => status >= 200 && status < 300;

/** A success status belongs to a job that failed: fetching its result worked. */
export function cloudFailureKind(status: number): StepFailureKind {
  return isSuccessStatus(status) ? StepFailureKind.CLOUD_RESPONSE : StepFailureKind.CLOUD_API;
}

/** Jobs meet the limit while they run, so a throttled one can arrive with any status. */
export function isRateLimited({ status, body }: FailedAnswer): boolean {
  return status === 429 || readProblem(body)?.type === RATE_LIMIT_ERROR_TYPE;
}

/** A job that failed has a success status, since fetching its result worked; its own one stands in the result. */
export function statusOf({ status, body }: FailedAnswer): number {
  const { top, error } = (isSuccessStatus(status) && readProblem(body)) || {};
  const told = top?.['status'] ?? error?.['status'];
  return typeof told === 'number' ? told : status;
}

/** What to raise for a failed answer; `sentence` gives way to a plainer one when the service is throttling. */
export function cloudFailure(answer: FailedAnswer, sentence: string): StepFailureError {
  if (isRateLimited(answer)) return new StepFailureError(StepFailureKind.CLOUD_RATE_LIMITED, RATE_LIMIT_MESSAGE);
  const kind = cloudFailureKind(answer.status);
  const signals = {
    failureKind: kind,
    ...(answer.failure ? { errnoCode: answer.failure } : { httpStatus: statusOf(answer) }),
  };
  return new StepFailureError(kind, sentence, reasonForFailure(signals));
}
