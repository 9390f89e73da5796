import type { ApiCallResponse } from '@orvend/bridge-contract';

/** An answer that the application gives itself, in place of a service. */
export const ownAnswer = (status: number, body: string): ApiCallResponse => ({ status, headers: {}, body, ok: false });

export const REDIRECT_STATUSES: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
