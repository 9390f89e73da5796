import type { ApiCallResponse } from '@orvend/bridge-contract';
import { logger } from '../tools/logger';
import { redact } from '../secrets/redact';
import { REDIRECT_STATUSES, ownAnswer, refusal } from './api-call';

const MAX_REDIRECTS = 3;

export interface RedirectRoad {
  /** Fails for an address that requests of this kind may not be sent to. */
  check(url: URL): void | Promise<void>;
  send(url: URL): Promise<ApiCallResponse>;
}

/** Sends to `start`, which must have been checked, and follows the redirects that `road` allows. */
export async function followRedirects(
  start: URL,
  road: RedirectRoad,
  name: 'authenticated' | 'unauthenticated',
): Promise<ApiCallResponse> {
  let url = start;
  for (let hop = 0; ; hop++) {
    const answer = await road.send(url);
    const location = answer.headers['location'];
    if (!REDIRECT_STATUSES.has(answer.status) || location === undefined) return answer;
    let next: URL;
    try {
      next = new URL(location, url);
      await road.check(next);
    } catch (error) {
      // No lost connection: over https, only the service itself can lead there.
      const answer = refusal(error);
      // The address of a download can itself be a secret, so it isn't logged.
      const entry = name === 'authenticated' ? { url: redact(url.href), error: answer.body } : { error: answer.body };
      logger.error(`Redirect target of an ${name} call rejected`, entry);
      return answer;
    }
    if (hop === MAX_REDIRECTS) {
      logger.error(`Redirect limit of an ${name} call exceeded`, { url: redact(url.href) });
      return ownAnswer(0, `Too many redirects (max ${MAX_REDIRECTS})`);
    }
    url = next;
  }
}
