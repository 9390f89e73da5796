import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { createConnection } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { JobBehaviour, LoggedRequest } from './control/cloud-control';
import { hasCode } from './system-error';

export const LOOPBACK = '127.0.0.1';

/** Somewhat longer than the system keeps the port of a connection that has ended. */
const PORT_PATIENCE_MS = 70_000;

/** A request with its answer, as it is passed through a service. */
export interface Visit {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  log: LoggedRequest;
  /** How the job that this request starts shall behave, if a test has ordered that. */
  job: JobBehaviour;
}

export type Handler = (visit: Visit) => Promise<void>;

/** Thrown by a service to give an error answer. */
export class Problem extends Error {
  constructor(
    readonly status: number,
    readonly body: { type: string; title: string; status?: number; detail?: string },
  ) {
    super(body.detail ?? body.title);
  }
}

/**
 * Answers the port. The system may have lent the wanted one to somebody's connection: then nobody listens there, and it
 * is free again soon.
 */
export async function listen(server: Server, port: number): Promise<number> {
  const end = Date.now() + PORT_PATIENCE_MS;
  while (!server.listening) {
    try {
      await attempt(server, port);
    } catch (error) {
      if (!hasCode(error, 'EADDRINUSE') || Date.now() > end || (await isAnswered(port))) throw error;
      await wait(100);
    }
  }
  const address = server.address();
  if (address === null || typeof address === 'string') throw new Error('The server has no port.');
  return address.port;
}

function attempt(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, LOOPBACK, () => {
      server.off('error', reject);
      resolve();
    });
  });
}

function isAnswered(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const connection = createConnection(port, LOOPBACK, () => resolve(true));
    connection.on('connect', () => connection.destroy()).on('error', () => resolve(false));
  });
}

export async function close(server: Server): Promise<void> {
  const closed = new Promise((resolve) => server.close(resolve));
  server.closeAllConnections();
  // One that was just being made counts only a moment later, and would keep the server open for ever.
  const others = setInterval(() => server.closeAllConnections(), 100);
  await closed;
  clearInterval(others);
}

export function sendJson(response: ServerResponse, status: number, body: unknown, headers = {}): void {
  const text = JSON.stringify(body);
  response.writeHead(status, {
    'content-type': 'application/json',
    'content-length': Buffer.byteLength(text),
    'cache-control': 'no-store',
    ...headers,
  });
  response.end(text);
}

export function bearerToken(request: IncomingMessage): string | undefined {
  return /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1];
}

export async function readJson(request: IncomingMessage, maxBytes: number): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size <= maxBytes) chunks.push(chunk);
  }
  if (size > maxBytes) {
    throw new Problem(413, {
      status: 413,
      type: 'RequestTooLarge',
      title: `A request holds at most ${maxBytes} bytes.`,
    });
  }
  try {
    return JSON.parse(Buffer.concat(chunks).toString('utf8')) as unknown;
  } catch {
    throw new Problem(400, { status: 400, type: 'InvalidRequest', title: 'The request body is no valid JSON.' });
  }
}
