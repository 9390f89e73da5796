import { ReadableError } from '../tools/error-message';
import type { DeepLinkRouter } from './deep-link-router';
import { deepLinkRouter } from './deep-link-router';
import { CALLBACK_PATH, REDIRECT_URI } from './sign-in-config';

type CallbackResult = { kind: 'callback'; url: string } | { kind: 'aborted'; message: string };

/** Waits for the browser's answer to one sign-in; the first fitting link ends the wait. */
export class DeepLinkCallbackReceiver {
  #unregister: (() => void) | null = null;
  #settleWait: ((result: CallbackResult) => void) | null = null;
  #state: string | undefined;
  #timeout: NodeJS.Timeout | null = null;

  constructor(private readonly router: DeepLinkRouter = deepLinkRouter) {}

  start(): Promise<{ redirectUri: string }> {
    if (this.#unregister) return Promise.reject(new Error('Login is already in progress'));
    this.#unregister = this.router.register((url) => this.#handleUrl(url));
    return Promise.resolve({ redirectUri: REDIRECT_URI });
  }

  /**
   * Arm this before the browser opens: a link that nobody waits for is dropped. So is one without the sign-in's own
   * `state`, which any program or web page can open.
   */
  waitForCallback(timeoutMs: number, state?: string): Promise<string> {
    if (!this.#unregister) return Promise.reject(new Error('Callback receiver is not running'));
    if (this.#settleWait) return Promise.reject(new Error('Already waiting for a callback'));
    this.#state = state;
    return new Promise((resolve, reject) => {
      this.#settleWait = (result) => {
        this.#settleWait = null;
        if (result.kind === 'callback') resolve(result.url);
        else reject(new ReadableError(result.message));
      };
      this.#timeout = setTimeout(() => {
        this.#settle({ kind: 'aborted', message: 'Sign-in timed out. Please try again.' });
        this.stop();
      }, timeoutMs).unref();
    });
  }

  stop(): void {
    this.#settle({ kind: 'aborted', message: 'Sign-in was cancelled.' });
    this.#unregister?.();
    this.#unregister = null;
  }

  /** Whether the code in it is genuine is for the exchange to find out. */
  #handleUrl(url: URL): boolean {
    if (!this.#settleWait || url.pathname !== CALLBACK_PATH) return false;
    const has = (name: string): boolean => Boolean(url.searchParams.get(name)?.trim());
    if (!has('code') && !has('error')) return false;
    if (this.#state !== undefined && url.searchParams.get('state') !== this.#state) return false;
    // The exchange takes the redirect address from this URL, without the query.
    this.#settle({ kind: 'callback', url: REDIRECT_URI + url.search });
    this.stop();
    return true;
  }

  #settle(result: CallbackResult): void {
    if (this.#timeout) clearTimeout(this.#timeout);
    this.#timeout = null;
    this.#settleWait?.(result);
  }
}
