/*
 * Keeps the latest 500 requests in memory, oldest first, and lists them by exchange or all
 * together. An entry is listed from the moment it is added, with status null until its response
 * has finished.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Exchange, LoggedRequest } from './cloud-control';

const KEPT = 500;

/** Holds requests as they came, tokens included, which is why it lives in memory only. */
export class RequestLog {
  #entries: LoggedRequest[] = [];

  add(exchange: Exchange, request: IncomingMessage, response: ServerResponse): LoggedRequest {
    const headers = Object.entries(request.headers).map(([name, value]) => [name, String(value)] as const);
    const entry: LoggedRequest = {
      exchange,
      method: request.method ?? '',
      url: request.url ?? '',
      headers: Object.fromEntries(headers),
      status: null,
      receivedAt: Date.now(),
    };
    // Changes the stored entry itself, so whoever holds it sees the status too.
    response.on('finish', () => {
      entry.status = response.statusCode;
    });
    this.#entries.push(entry);
    // One goes for each that comes: the 501st pushes out the first.
    if (this.#entries.length > KEPT) this.#entries.shift();
    return entry;
  }

  list(exchange?: Exchange): LoggedRequest[] {
    return this.#entries.filter((entry) => exchange === undefined || entry.exchange === exchange);
  }

  clear(): void {
    this.#entries = [];
  }
}
