import type { IncomingMessage, ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import type { Exchange, LoggedRequest, Misbehaviour, OwnAnswer, Strikes } from './cloud-control';

interface Rule {
  exchange: Exchange | 'all';
  how: Misbehaviour | OwnAnswer;
  passes: number;
  strikes: number;
}

export class Faults {
  #rules: Rule[] = [];

  add(exchange: Exchange | 'all', how: Misbehaviour | OwnAnswer, strikes: Strikes = {}): void {
    this.#rules.push({ exchange, how, passes: strikes.after ?? 0, strikes: strikes.times ?? Infinity });
  }

  clear(): void {
    this.#rules = [];
  }

  /** The fault that applies to the next request of this kind, which then counts as used. */
  next(exchange: Exchange): Misbehaviour | OwnAnswer | undefined {
    for (const rule of this.#rules) {
      if (rule.exchange !== exchange && rule.exchange !== 'all') continue;
      if (rule.strikes <= 0) continue;
      if (rule.passes > 0) {
        rule.passes -= 1;
        continue;
      }
      rule.strikes -= 1;
      return rule.how;
    }
    return undefined;
  }
}

/** Carries out a fault; "go on" means that the service has to answer the request. */
export async function misbehave(
  how: Misbehaviour | OwnAnswer,
  request: IncomingMessage,
  response: ServerResponse,
  log: LoggedRequest,
): Promise<'answered' | 'go on'> {
  if (typeof how === 'function') {
    await how(response, request);
    return 'answered';
  }
  switch (how.kind) {
    case 'answer': {
      log.body = await text(request);
      const isText = typeof how.body === 'string' || how.body === undefined;
      const type = isText ? 'text/plain; charset=utf-8' : 'application/json';
      // The connection closes, so that a client doesn't wait for more when the ordered `content-length` is too large.
      response.writeHead(how.status, { 'content-type': type, connection: 'close', ...how.headers });
      response.end(isText ? how.body : JSON.stringify(how.body));
      return 'answered';
    }
    case 'silence':
      request.resume();
      return 'answered';
    case 'hang-up':
      request.socket.destroy();
      return 'answered';
    case 'delay':
      await wait(how.ms);
      return 'go on';
    case 'cut':
      cutBody(response, how.afterBytes);
      return 'go on';
    case 'job':
      return 'go on';
  }
}

/** Reads what is left of a request, since many clients look at an answer only after they sent everything. */
export async function drain(request: IncomingMessage): Promise<void> {
  if (request.readableEnded || request.destroyed) return;
  request.resume();
  // A client who goes away meanwhile needs no answer.
  await finished(request).catch(() => undefined);
}

/** Ends the connection after this many bytes of the body, whoever writes it. */
function cutBody(response: ServerResponse, afterBytes: number): void {
  let left = afterBytes;
  const write = response.write.bind(response);
  const cut = (chunk: unknown): boolean => {
    const bytes = chunk instanceof Uint8Array ? chunk : Buffer.from(typeof chunk === 'string' ? chunk : '');
    if (left > 0) write(bytes.subarray(0, left));
    left -= bytes.length;
    if (left <= 0) setImmediate(() => response.socket?.destroy());
    return true;
  };
  response.write = cut;
  response.end = (chunk?: unknown) => {
    cut(chunk);
    setImmediate(() => response.socket?.destroy());
    return response;
  };
}
