import type { ApiCallResponse, RequestFailureCode } from '@orvend/bridge-contract';
import { RequestError, errorMessage } from '../tools/error-message';

/** An answer that the application gives itself. Without a `failure`, the service is to blame for it. */
export const ownAnswer = (status: number, body: string, failure?: RequestFailureCode): ApiCallResponse => ({
  status,
  headers: {},
  body,
  ok: false,
  ...(failure && { failure }),
});

export const refusal = (error: unknown): ApiCallResponse =>
  ownAnswer(0, errorMessage(error), error instanceof RequestError ? error.code : undefined);

export const REDIRECT_STATUSES: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
