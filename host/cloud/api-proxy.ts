import type { ApiCallRequest, ApiCallResponse, RequestFailureCode, VerifyResult } from '@orvend/bridge-contract';
import { HEALTH_CHECK_PATH } from '../auth';
import type { TokenProvider } from '../auth';
import { LOCAL_SERVICES } from '../tools/deployment';
import type { LocalServices } from '../tools/deployment';
import type { Paths } from '../files/held-files';
import { logger } from '../tools/logger';
import { redact } from '../secrets/redact';
import { refusal } from './api-call';
import { AsyncJobs } from './async-jobs';
import { AuthenticatedCalls, assertHttps } from './authenticated-calls';
import { Connections } from './connections';
import { execute } from './exchange';
import type { Reach } from './exchange';
import { apiOperationOf, reportFailure } from './failure-report';
import { lookupEveryAddress } from './public-host';
import type { HostLookup } from './public-host';
import { followRedirects } from './redirects';
import { Stoppable } from './stoppable';

const HEALTH_CHECK_TIMEOUT_MS = 30_000;

export interface ApiProxyOptions {
  lookup?: HostLookup;
  localServices?: LocalServices | null;
}

/**
 * Sends all of the page's requests to the maker's cloud. The page builds the requests; this process adds tokens and
 * files, and decides which hosts may be reached. An answer with status 0 means that there was no HTTP answer.
 */
export class ApiProxy {
  readonly #reach: Reach;
  readonly #calls: AuthenticatedCalls;
  readonly #jobs: AsyncJobs;
  readonly #requests = new Stoppable();

  constructor(
    private readonly tokens: TokenProvider,
    paths: Paths,
    { lookup = lookupEveryAddress, localServices = LOCAL_SERVICES }: ApiProxyOptions = {},
  ) {
    this.#reach = { paths, connections: new Connections(lookup, localServices) };
    this.#calls = new AuthenticatedCalls(tokens, this.#reach);
    this.#jobs = new AsyncJobs(this.#calls);
  }

  /** Fails for unusable local files and for a broken connection; everything else is an answer. */
  call(request: ApiCallRequest): Promise<ApiCallResponse> {
    const send = async (cancel: AbortSignal): Promise<ApiCallResponse> => {
      let url: URL;
      try {
        if (request.skipAuth) assertDownload(request);
        url = request.skipAuth ? await this.#publicUrl(request.url) : this.#calls.assertUrlAllowed(request.url);
      } catch (error) {
        const answer = refusal(error);
        // The address of a download can itself be a secret, so it isn't logged.
        const entry = request.skipAuth ? { error: answer.body } : { url: redact(request.url), error: answer.body };
        logger.error('API call URL rejected', entry);
        return answer;
      }
      return request.skipAuth
        ? await this.#executePublicDownload(request, url, cancel)
        : await this.#calls.executeWithAuthRetry(request, url, cancel);
    };
    return reportFailure(apiOperationOf(request, 'call'), () => this.#requests.run(request.requestId, send));
  }

  /** Runs a request as a job, always with the person's token, and answers with the job's result. */
  callAsync(
    request: ApiCallRequest,
    onProgress: (progress: number) => void = () => undefined,
    onLost: (failure: RequestFailureCode) => void = () => undefined,
  ): Promise<ApiCallResponse> {
    const follow = (cancel: AbortSignal): Promise<ApiCallResponse> =>
      this.#jobs.run(request, cancel, { onProgress, onLost });
    return reportFailure(apiOperationOf(request, 'call_async'), () => this.#requests.run(request.requestId, follow));
  }

  /** Ends a call or a job; what wasn't sent yet never is. */
  cancelAsync(requestId: string): void {
    this.#requests.stop(requestId);
  }

  async verifyConnection(): Promise<VerifyResult> {
    const failure = (error: string, answered = false): VerifyResult => ({ success: false, answered, error });
    const withoutToken = (): VerifyResult =>
      failure(this.tokens.isSignedOut() ? 'Not signed in.' : 'Connection check failed.');
    if ((await this.tokens.getAccessToken()) === null) return withoutToken();
    const base = this.tokens.apiBaseUrl();
    if (base === '') return failure('No API URL is configured.');
    let url: URL;
    try {
      url = this.#calls.assertUrlAllowed(new URL(HEALTH_CHECK_PATH, base));
    } catch {
      return failure('API URL is not valid.');
    }
    const headers = { Accept: 'application/json' };
    const request = { url: url.href, method: 'GET', headers, timeoutMs: HEALTH_CHECK_TIMEOUT_MS };
    const { ok, status, body, headers: received, failure: code } = await this.#calls.executeWithAuthRetry(request, url);
    if (ok) return { success: true, answered: true, error: null };
    if (status === 0) return failure(body);
    // The token was refused, and there is no other.
    if (code) return withoutToken();
    return failure(
      status === 401 || status === 403
        ? 'Signed in, but this account is not authorized for the Ostrel API.'
        : `Connection check failed (HTTP ${status})`,
      // An answer that this process made up has a status too, but no headers.
      Object.keys(received).length > 0,
    );
  }

  /** Called when the API address has changed: the next call gets a fresh token. */
  invalidateToken(): void {
    this.#calls.invalidateToken();
  }

  async #publicUrl(address: string): Promise<URL> {
    const url = assertHttps(address);
    await this.#reach.connections.assertPublic(url);
    return url;
  }

  #executePublicDownload(request: ApiCallRequest, start: URL, cancel: AbortSignal): Promise<ApiCallResponse> {
    const download = { ...request, headers: {} };
    const road = {
      check: async (url: URL) => this.#reach.connections.assertPublic(assertHttps(url), true),
      send: (url: URL) => execute(download, { url, cancel }, this.#reach),
    };
    return followRedirects(start, road, 'unauthenticated');
  }
}

/** Without the person's token, any public host may be asked, so nothing may be sent there. */
function assertDownload({ method, body, isFormData, formDataEntries }: ApiCallRequest): void {
  if (method === 'GET' && !body && !isFormData && !formDataEntries) return;
  throw new Error('Only downloads are possible without a sign-in');
}
