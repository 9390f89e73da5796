import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import tls from 'node:tls';
import { generate } from 'selfsigned';
import { vi } from 'vitest';
import type { TokenProvider } from '../../auth';
import type { LocalServices } from '../../deployment';

/** Stands at public addresses as well, see `publish`. */
export const PUBLIC_NAMES = ['files.example', 'cdn.example'];

export interface Received {
  method: string;
  url: string;
  headers: Record<string, string>;
  body: string;
}

type Answer = (response: ServerResponse, received: Received) => unknown;

/** A service over https on this machine that answers whatever a test wants. */
export class Service {
  readonly received: Received[] = [];
  /** Used in turn; the last one stays. */
  answers: Answer[] = [];
  /** Called when the head of a request is there. */
  onArrival: () => void = () => undefined;

  private constructor(
    private readonly server: Server,
    readonly authority: string,
    readonly host: string,
  ) {}

  static async start(): Promise<Service> {
    const { cert, private: key } = await generate([{ name: 'commonName', value: 'Test service' }], {
      keyType: 'ec',
      extensions: [
        {
          name: 'subjectAltName',
          altNames: [{ type: 7, ip: '127.0.0.1' }, ...PUBLIC_NAMES.map((value) => ({ type: 2 as const, value }))],
        },
      ],
    });
    const server = createServer({ cert, key });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const service = new Service(server, cert, `127.0.0.1:${(server.address() as AddressInfo).port}`);
    server.on('request', (request: IncomingMessage, response) => void service.#handle(request, response));
    return service;
  }

  get url(): string {
    return `https://${this.host}`;
  }

  /** As a local build knows it. */
  get localServices(): LocalServices {
    return { host: this.host, identityOrigin: '', certificateAuthority: this.authority };
  }

  /**
   * Puts the service where public addresses lead, until mocks are restored. Answers the addresses that connections were
   * made to, by host name.
   */
  publish(): Record<string, string[]> {
    const reached: Record<string, string[]> = {};
    const connect = tls.connect.bind(tls) as (options: tls.ConnectionOptions) => tls.TLSSocket;
    const spy = vi.spyOn(tls, 'connect') as unknown as { mockImplementation(run: typeof connect): void };
    spy.mockImplementation((options) => {
      const { host = '', lookup } = options;
      if (host !== '127.0.0.1') {
        lookup?.(host, { all: true }, (_, addresses) => {
          reached[host] = [addresses].flat().map((each) => (typeof each === 'string' ? each : each.address));
        });
      }
      const [address = '', port] = this.host.split(':');
      return connect({ ...options, host: address, port: Number(port), ca: this.authority });
    });
    return reached;
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    this.onArrival();
    const { method = '', url = '' } = request;
    const headers = Object.fromEntries(Object.entries(request.headers).map(([name, value]) => [name, String(value)]));
    const body = await text(request).catch(() => '(cut off)');
    const received = { method, url, headers, body };
    this.received.push(received);
    const answer = this.answers.length > 1 ? this.answers.shift() : this.answers[0];
    await answer?.(response, received);
  }
}

/** What most tests answer: a status, a body (JSON unless it is a text) and headers. */
export const answer =
  (status: number, body: string | object = '', headers: Record<string, string> = {}): Answer =>
  (response) => {
    const type = typeof body === 'string' ? 'text/plain' : 'application/json';
    response.writeHead(status, { 'content-type': type, ...headers });
    response.end(typeof body === 'string' ? body : JSON.stringify(body));
  };

/** Takes the request and says nothing. */
export const silence: Answer = () => undefined;

/** Somebody who is signed in. */
export class Session implements TokenProvider {
  token: string | null = 'token-1';
  /** What a forced refresh gives. */
  renewed: string | null = 'token-2';
  refreshes = 0;
  invalidated = 0;

  constructor(public base: string) {}

  getAccessToken(forceRefresh = false): Promise<string | null> {
    if (forceRefresh) {
      this.refreshes += 1;
      this.token = this.renewed;
    }
    return Promise.resolve(this.token);
  }

  apiBaseUrl(): string {
    return this.base;
  }

  invalidateAccessToken(): void {
    this.invalidated += 1;
  }
}
