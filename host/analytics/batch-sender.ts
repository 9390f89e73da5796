import { Agent, request } from 'undici';
import { LOCAL_SERVICES } from '../tools/deployment';
import type { AnalyticsBatch } from './wire-format';

/** Sends a batch and answers the HTTP status; fails when there was no answer. */
export type BatchSender = (batch: AnalyticsBatch) => Promise<number>;

const ANALYTICS_TIMEOUT_MS = 10_000;
const MAX_REDIRECTS = 5;

/** No token goes along: events are sent before anyone has signed in, too. */
export function batchSender(url: string, localServices = LOCAL_SERVICES): BatchSender {
  const local = localServices && {
    host: localServices.host,
    agent: new Agent({ connect: { ca: localServices.certificateAuthority } }),
  };

  const post = async (address: URL, body: string, signal: AbortSignal) => {
    const answer = await request(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body,
      signal,
      ...(address.host === local?.host && { dispatcher: local.agent }),
    });
    // Only the status counts. Reading the body to its end frees the connection for the next batch.
    answer.body.dump().catch(() => undefined);
    const { location } = answer.headers;
    const redirected = answer.statusCode >= 300 && answer.statusCode < 400 && typeof location === 'string';
    return { status: answer.statusCode, next: redirected ? new URL(location, address) : null };
  };

  return async (batch) => {
    const body = JSON.stringify(batch);
    const signal = AbortSignal.timeout(ANALYTICS_TIMEOUT_MS);
    let { status, next } = await post(new URL(url), body, signal);
    // Each redirect gets the batch again: a 200 from an address that never got the batch would count as delivered.
    for (let hops = 0; next && hops < MAX_REDIRECTS; hops++) {
      ({ status, next } = await post(next, body, signal));
    }
    return status;
  };
}
