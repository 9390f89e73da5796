import type { LookupFunction } from 'node:net';
import type { Readable } from 'node:stream';
import { Agent, buildConnector, request as send } from 'undici';
import type { Dispatcher } from 'undici';
import type { LocalServices } from '../deployment';
import { errorCode } from '../error-message';
import { assertPublicHost } from './public-host';
import type { HostAddress, HostLookup } from './public-host';

/** Some firewalls refuse requests that don't say who is asking; and nearly every document is packed by itself. */
const COMMON_HEADERS = { 'user-agent': 'OstrelOrvend', 'accept-encoding': 'identity' };

/** Every exchange has its own time limit, which covers connecting and reading as well. */
function agentOf(options: buildConnector.BuildOptions): Agent {
  const open = buildConnector({ ...options, timeout: 0 });
  const connect: buildConnector.connector = (target, answer) =>
    open(target, (...result) => {
      result[1]?.on('error', (error) => {
        // Under this code the client takes a reset for the end of an answer that didn't say how long it is.
        if (errorCode(error) === 'ECONNRESET') Object.assign(error, { code: 'ERR_STREAM_PREMATURE_CLOSE' });
      });
      answer(...result);
    });
  return new Agent({ headersTimeout: 0, bodyTimeout: 0, connect });
}

interface SentRequest {
  method: string;
  headers: Record<string, string>;
  body: string | Readable | null;
  signal: AbortSignal;
}

/** Keeps connections for reuse, and decides which of them may carry a request. */
export class Connections {
  readonly #configured = agentOf({});
  readonly #publicHosts = agentOf({
    lookup: (hostName, options, answer) => this.#lookupAccepted(hostName, options, answer),
  });
  readonly #local: { host: string; agent: Agent } | null;
  /** The addresses that each name had when it was last found public. */
  readonly #accepted = new Map<string, HostAddress[]>();

  constructor(
    private readonly lookup: HostLookup,
    localServices: LocalServices | null,
  ) {
    this.#local = localServices && {
      host: localServices.host,
      agent: agentOf({ ca: localServices.certificateAuthority }),
    };
  }

  /** `isPublic` is for hosts that an answer names, after `assertPublic`; all others come from the settings. */
  async send(url: URL, isPublic: boolean, request: SentRequest): Promise<Dispatcher.ResponseData> {
    const agent = isPublic ? this.#publicHosts : this.#configured;
    const dispatcher = url.host === this.#local?.host ? this.#local.agent : agent;
    try {
      return await send(url, { dispatcher, ...request, headers: { ...COMMON_HEADERS, ...request.headers } });
    } catch (error) {
      // Where every address of a name has failed, each says why; their bundle says nothing.
      throw error instanceof AggregateError ? error.errors[0] : error;
    }
  }

  async assertPublic(url: URL): Promise<void> {
    if (url.host === this.#local?.host) return;
    this.#accepted.set(url.hostname, await assertPublicHost(url, this.lookup));
  }

  /** Asked only when a connection is made: what the name stands for by now is not looked at. */
  readonly #lookupAccepted: LookupFunction = (hostName, options, answer) => {
    const addresses = this.#accepted.get(hostName) ?? [];
    const [first] = addresses;
    if (!first) answer(new Error(`Could not resolve host: ${hostName}`), []);
    else if (options.all) answer(null, addresses);
    else answer(null, first.address, first.family);
  };
}
