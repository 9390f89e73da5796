import type { ApiCallResponse } from '@orvend/bridge-contract';
import { failureCodeOf } from '@orvend/core-utils';
import { isSuccessStatus } from './failures/cloud-failure';
import type { StopSignal } from './stop-signal';

/** Most failures last a moment; each request of a longer outage is reported as a usage event. */
const PAUSE_MS = { first: 1_000, longest: 10_000 };
/** After sleep or in another network, it may take a person some minutes to get back online; a service restarts in one. */
const PATIENCE_MS = { network: 300_000, service: 60_000, start: 20_000 };

type Request = () => Promise<ApiCallResponse>;
interface Outcome {
  readonly failure: string | undefined;
  /** 0 when there was no answer. */
  readonly status: number;
  /** When a service that has refused a request as one too many wants it again; 0 if it doesn't say so. */
  readonly retryAfterMs: number;
  /** A success that brought no file, or none of the expected kind. */
  readonly isEmpty: boolean;
}

/** What fails while the network is away comes through once it is back, so that nothing that was paid for is lost. */
export class Outages {
  /**
   * How long work waits that couldn't be sent. Whoever starts a run without a network learns it soon, and no document
   * waits after one that did so in vain.
   */
  private patience = PATIENCE_MS.start;
  /** The latest results that were waited for in vain: a firewall may let through the service, and none of them. */
  private unfetched: Promise<ApiCallResponse>[] = [];
  /** How long an empty result is asked for again; none is after one that stayed empty. */
  private emptyPatience = PATIENCE_MS.service;

  constructor(private readonly stop: StopSignal) {}

  /** Sends work, and repeats only what the service can't have begun: it may have done, and counted, anything else. */
  async send(request: Request): Promise<ApiCallResponse> {
    // More would be paid for, and lost as well. A single result may have a fault of its own.
    const [, again] = this.unfetched;
    if (again) return again;
    // A limit that lasts longer is none that work can wait for.
    const isBusy = ({ retryAfterMs }: Outcome) => retryAfterMs > 0 && retryAfterMs <= PATIENCE_MS.service;
    const isRefused = (outcome: Outcome) => outcome.failure === 'not-sent' || isBusy(outcome);
    const answer = this.repeat(request, (outcome) => (isRefused(outcome) ? this.patience : 0));
    const outcome = await outcomeOf(answer);
    const { status } = outcome;
    if (isRefused(outcome)) this.patience = 0;
    else if (status > 0) this.patience = PATIENCE_MS.network;
    return answer;
  }

  /** Fetches what was made, and paid for. */
  async fetch(request: Request): Promise<ApiCallResponse> {
    const patienceFor = ({ failure, status, retryAfterMs, isEmpty }: Outcome) => {
      const isAway = failure === 'no-connection' || failure === 'no-answer-in-time';
      if (isAway || retryAfterMs > 0) return PATIENCE_MS.network;
      if (isEmpty) return this.emptyPatience;
      return status === 429 || status >= 500 ? PATIENCE_MS.service : 0;
    };
    const answer = this.repeat(request, patienceFor);
    const outcome = await outcomeOf(answer);
    // An empty result may be all that the service makes of this document.
    this.unfetched = patienceFor(outcome) > 0 && !outcome.isEmpty ? [...this.unfetched, answer] : [];
    this.emptyPatience = outcome.isEmpty ? 0 : PATIENCE_MS.service;
    return answer;
  }

  private async repeat(request: Request, patienceFor: (outcome: Outcome) => number): Promise<ApiCallResponse> {
    let failingSince: number | undefined;
    for (;;) {
      const answer = this.stop.during(request);
      const outcome = await outcomeOf(answer);
      const patience = patienceFor(outcome);
      failingSince ??= performance.now();
      const waited = performance.now() - failingSince;
      if (waited >= patience) return answer;
      const pause = outcome.retryAfterMs || Math.min(PAUSE_MS.first + waited, PAUSE_MS.longest);
      await this.stop.during(() => new Promise((resolve) => setTimeout(resolve, pause)));
    }
  }
}

const outcomeOf = (answer: Promise<ApiCallResponse>): Promise<Outcome> =>
  answer.then(
    ({ failure, status, headers, ok }) => ({
      failure,
      status,
      retryAfterMs: retryAfterOf(status, headers),
      isEmpty: !ok && isSuccessStatus(status),
    }),
    (error: unknown) => ({ failure: failureCodeOf(error), status: 0, retryAfterMs: 0, isEmpty: false }),
  );

function retryAfterOf(status: number, headers: ApiCallResponse['headers']): number {
  const wait = Number(headers['retry-after']) * 1_000;
  return status === 429 && wait > 0 && wait <= PATIENCE_MS.network ? wait : 0;
}
