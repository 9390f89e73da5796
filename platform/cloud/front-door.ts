import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { drain, misbehave } from './control/faults';
import type { Faults } from './control/faults';
import type { Exchange } from './control/cloud-control';
import type { RequestLog } from './control/request-log';
import { LOOPBACK, Problem, sendJson } from './http';
import type { Handler } from './http';

/** Receives all requests: logs them, carries out the faults that tests have ordered, and calls the service. */
export class FrontDoor {
  constructor(
    private readonly log: RequestLog,
    private readonly faults: Faults,
  ) {}

  listener(exchangeOf: (path: string) => Exchange, handler: Handler): RequestListener {
    return (request, response) => {
      this.#receive(request, response, exchangeOf, handler).catch((error: unknown) =>
        answerFailure(error, request, response),
      );
    };
  }

  async #receive(
    request: IncomingMessage,
    response: ServerResponse,
    exchangeOf: (path: string) => Exchange,
    handler: Handler,
  ): Promise<void> {
    const url = new URL(request.url ?? '/', `http://${LOOPBACK}`);
    const exchange = exchangeOf(url.pathname);
    const log = this.log.add(exchange, request, response);
    const fault = this.faults.next(exchange);
    if (fault && (await misbehave(fault, request, response, log)) === 'answered') return;
    const job = typeof fault === 'object' && fault.kind === 'job' ? fault : {};
    await handler({ request, response, url, log, job });
  }
}

async function answerFailure(error: unknown, request: IncomingMessage, response: ServerResponse): Promise<void> {
  // When the client has closed the connection, the service isn't at fault and nobody needs an answer.
  if (response.destroyed || (request.destroyed && !request.complete)) return;
  if (!(error instanceof Problem)) console.error('cloud:', error);
  if (response.headersSent) {
    response.destroy();
    return;
  }
  await drain(request);
  if (error instanceof Problem) sendJson(response, error.status, error.body);
  else sendJson(response, 500, { status: 500, type: 'InternalError', title: 'The service failed on this request.' });
}
