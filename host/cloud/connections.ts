import type { LookupFunction } from 'node:net';
import type { Readable } from 'node:stream';
import { Agent, buildConnector, request as send } from 'undici';
import type { Dispatcher } from 'undici';
import type { LocalServices } from '../tools/deployment';
import { RequestError, errorCode, errorMessage } from '../tools/error-message';
import { assertPublicHost } from './public-host';
import type { HostAddress, HostLookup } from './public-host';

/** Some firewalls refuse requests without a user agent. "identity": compressing documents again gains nothing. */
const COMMON_HEADERS = { 'user-agent': 'OstrelOrvend', 'accept-encoding': 'identity' };

/** Without time limits of its own, since every exchange has one that covers connecting and reading as well. */
function agentOf(options: buildConnector.BuildOptions): Agent {
  const open = buildConnector({ ...options, timeout: 0 });
  const connect: buildConnector.connector = (target, answer) =>
    open(target, (...result) => {
      result[1]?.on('error', (error) => {
        // The client takes ECONNRESET for the regular end of an answer that has no length.
        if (errorCode(error) === 'ECONNRESET') Object.assign(error, { code: 'ERR_STREAM_PREMATURE_CLOSE' });
      });
      answer(...result);
    });
  return new Agent({ headersTimeout: 0, bodyTimeout: 0, connect });
}

/** Leaves the failure of a file that was being sent as it is. */
const connectionLost = (error: unknown): RequestError =>
  error instanceof RequestError ? error : new RequestError('no-connection', errorMessage(error), { cause: error });

/** The body of an answer, whose end before its time says that the connection was lost. */
export async function* received(body: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  try {
    yield* body;
  } catch (error) {
    throw connectionLost(error);
  }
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
  /** The addresses of each host name at the time when all of them were last found public. */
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
      // When all addresses of a host fail, only the single errors have a message.
      throw connectionLost(error instanceof AggregateError ? error.errors[0] : error);
    }
  }

  async assertPublic(url: URL, isRedirect = false): Promise<void> {
    if (url.host === this.#local?.host) return;
    this.#accepted.set(url.hostname, await assertPublicHost(url, this.lookup, isRedirect));
  }

  /** Gives a new connection the addresses that were checked: another lookup could answer a private address. */
  readonly #lookupAccepted: LookupFunction = (hostName, options, answer) => {
    const addresses = this.#accepted.get(hostName) ?? [];
    const [first] = addresses;
    if (!first) answer(new Error(`Could not resolve host: ${hostName}`), []);
    else if (options.all) answer(null, addresses);
    else answer(null, first.address, first.family);
  };
}
