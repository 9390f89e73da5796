import type { ApiCallRequest, ApiCallResponse, RequestFailureCode } from '@orvend/bridge-contract';
import type { TokenProvider } from '../auth';
import { writeFailure } from '../files/file-failures';
import { logger } from '../tools/logger';
import { redact, redactedMessage } from '../secrets/redact';
import { ownAnswer } from './api-call';
import { execute } from './exchange';
import type { Reach } from './exchange';
import { followRedirects } from './redirects';

/** When a fresh token was refused too, further refreshes would not help, so none is tried for this long. */
const AUTH_FAILURE_COOLDOWN_MS = 30_000;

/** Fails for an address that can't be parsed or isn't https. */
export function assertHttps(address: string | URL): URL {
  const url = typeof address === 'string' && !URL.canParse(address) ? null : new URL(address);
  if (!url) throw new Error('Invalid request URL');
  if (url.protocol !== 'https:') throw new Error('Only https requests are permitted');
  return url;
}

/** Sends all requests that carry the person's token, and only to the configured API host. */
export class AuthenticatedCalls {
  /** By `performance.now`, since the clock may be set back meanwhile; 0 when there is no cooldown. */
  #authFailureUntil = 0;

  constructor(
    private readonly tokens: TokenProvider,
    private readonly reach: Reach,
  ) {}

  readonly assertUrlAllowed = (address: string | URL): URL => {
    const url = assertHttps(address);
    const base = this.tokens.apiBaseUrl();
    if (!URL.canParse(base) || new URL(base).host !== url.host) throw new Error(`Host not allowed: ${url.host}`);
    return url;
  };

  /** `url` must have passed `assertUrlAllowed`. When the token is refused, the call is repeated once with a new one. */
  async executeWithAuthRetry(request: ApiCallRequest, url: URL, cancel?: AbortSignal): Promise<ApiCallResponse> {
    const token = await this.tokens.getAccessToken();
    if (token === null) return this.#notSignedIn('not-sent');
    const answer = await this.#executeAuthenticated(request, url, token, cancel);
    if (answer.ok) this.#authFailureUntil = 0;
    if (answer.status !== 401 || cancel?.aborted || performance.now() < this.#authFailureUntil) return answer;

    logger.warn('API call returned 401; refreshing the access token and retrying once', { url: redact(url.href) });
    const renewed = await this.#renewToken(token, 'Token refresh after 401 failed');
    if (renewed === null) return this.#notSignedIn('not-sent', answer);
    if (renewed === token) return answer;
    const second = await this.#executeAuthenticated(request, url, renewed, cancel);
    if (second.ok) this.#authFailureUntil = 0;
    else if (second.status === 401) this.#authFailureUntil = performance.now() + AUTH_FAILURE_COOLDOWN_MS;
    return second;
  }

  /** Sends a job's polls and fetches its result: network failures are answers, and the cooldown doesn't count. */
  async pollFetch(
    request: ApiCallRequest,
    url: URL,
    { followsRedirects, cancel }: { followsRedirects: boolean; cancel: AbortSignal },
  ): Promise<ApiCallResponse> {
    const attempt = async (token: string): Promise<ApiCallResponse> => {
      try {
        return followsRedirects
          ? await this.#executeAuthenticated(request, url, token, cancel)
          : await this.#executeOnce(request, url, token, cancel);
      } catch (error) {
        const message = redactedMessage(error) || 'network error';
        logger.warn('Async job poll fetch threw; treating as transient', { error: message });
        return ownAnswer(0, `Job status request failed: ${message}`, writeFailure(error));
      }
    };

    // The token is asked for at each poll, since a job can take longer than a token is valid.
    const token = await this.tokens.getAccessToken();
    if (token === null) return this.#notSignedIn('no-answer-in-time');
    const answer = await attempt(token);
    if (answer.status !== 401 || cancel.aborted) return answer;
    const renewed = await this.#renewToken(token, 'Token refresh after 401 (async job) failed');
    if (renewed === null) return this.#notSignedIn('no-answer-in-time', answer);
    return renewed === token ? answer : await attempt(renewed);
  }

  invalidateToken(): void {
    this.#authFailureUntil = 0;
    this.tokens.invalidateAccessToken();
  }

  #executeAuthenticated(
    request: ApiCallRequest,
    start: URL,
    token: string,
    cancel?: AbortSignal,
  ): Promise<ApiCallResponse> {
    const road = {
      check: (url: URL) => void this.assertUrlAllowed(url),
      send: (url: URL) => this.#executeOnce(request, url, token, cancel),
    };
    return followRedirects(start, road, 'authenticated');
  }

  #executeOnce(request: ApiCallRequest, url: URL, token: string, cancel?: AbortSignal): Promise<ApiCallResponse> {
    return execute(request, { url, token, cancel }, this.reach);
  }

  /** A session that couldn't be renewed for now is still good: then the person has nothing to do with it. */
  #notSignedIn(unrenewed: RequestFailureCode, answer = ownAnswer(401, 'Not signed in')): ApiCallResponse {
    return { ...answer, failure: this.tokens.isSignedOut() ? 'signed-out' : unrenewed };
  }

  /** Answers null when there is none, and the refused one if the service holds on to it. */
  async #renewToken(refused: string, failureText: string): Promise<string | null> {
    try {
      // A call that was refused at the same time may have renewed it already.
      const current = await this.tokens.getAccessToken();
      return current === refused ? await this.tokens.getAccessToken(true) : current;
    } catch (error) {
      logger.error(failureText, { error: redactedMessage(error) });
      return null;
    }
  }
}
