/*
 * Replaces the page's bridge with one in memory, for tests. Creating a `MainProcess` puts it on
 * `window.orvendAPI`, so this has to happen before BridgeService is injected, which reads the
 * version and the presence of a shell only once. Requests and messages go into one list in the
 * order they were made; requests are answered from a table that a test may change midway, and
 * pushes go to the listeners of their kind.
 */
import type {
  AuthStatus,
  BridgePushes,
  MessageKind,
  PushKind,
  RequestAnswer,
  RequestArgument,
  RequestKind,
} from '@orvend/bridge-contract';

export const SIGNED_OUT: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
export const SIGNED_IN: AuthStatus = { ...SIGNED_OUT, state: 'signedIn', user: { userId: '7', name: 'Mara Lind' } };
export const EXPIRED: AuthStatus = { ...SIGNED_OUT, error: 'Please sign in again.', reason: 'expired' };

/**
 * An answer typed `unknown` would swallow the whole union below, and with it the typed arguments
 * of an answering function. Plain values are listed in its place.
 */
type Ready<Answer> = unknown extends Answer ? object | string | number | boolean | null | undefined : Answer;
/** The answer to a request; a function is called for each request, and an `Error` rejects it. */
type Answer<Kind extends RequestKind> =
  | Ready<RequestAnswer<Kind>>
  | Error
  | ((...argument: RequestArgument<Kind>) => RequestAnswer<Kind> | Promise<RequestAnswer<Kind>>);
export type Answers = { readonly [Kind in RequestKind]?: Answer<Kind> };

/** Stands behind the bridge of a page under test: answers requests and records all that it was sent. */
export class MainProcess {
  readonly received: { readonly kind: string; readonly argument: unknown }[] = [];
  private readonly answers = new Map<string, unknown>();
  private readonly listeners = new Map<string, Set<(payload: unknown) => void>>();

  constructor(answers: Answers = {}) {
    Object.entries(answers).forEach(([kind, answer]) => this.answers.set(kind, answer));
    const bridge = {
      invoke: (kind: string, argument?: unknown) => {
        this.received.push({ kind, argument });
        // Looked up at each request, so `answer` affects later requests but not those already
        // made.
        const answer = this.answers.get(kind);
        // An error thrown in here, also by an answering function, becomes a rejection, and a
        // returned promise is waited for. A kind without an answer resolves to `undefined`.
        return new Promise((resolve) => {
          if (answer instanceof Error) throw answer;
          resolve(typeof answer === 'function' ? (answer as (argument: unknown) => unknown)(argument) : answer);
        });
      },
      send: (kind: string, argument?: unknown) => void this.received.push({ kind, argument }),
      on: (kind: string, listener: (payload: unknown) => void) => {
        // A set holds the same listener once, however often it subscribes.
        const listeners = this.listeners.get(kind) ?? new Set();
        this.listeners.set(kind, listeners.add(listener));
        return () => listeners.delete(listener);
      },
      getVersion: () => Promise.resolve('1.2.3'),
      platform: 'darwin',
    };
    Object.defineProperty(window, 'orvendAPI', { value: bridge, configurable: true });
  }

  answer<Kind extends RequestKind>(kind: Kind, answer: Answer<Kind>): void {
    this.answers.set(kind, answer);
  }

  push<Kind extends PushKind>(kind: Kind, payload: BridgePushes[Kind]): void {
    this.listeners.get(kind)?.forEach((listener) => listener(payload));
  }

  /** The arguments of all requests and messages of a kind. */
  sent(kind: RequestKind | MessageKind): unknown[] {
    return this.received.filter((message) => message.kind === kind).map(({ argument }) => argument);
  }

  /** Usage events, without those of the toasts. */
  events(): unknown[] {
    // Searches the event's whole JSON text, so the word in a property drops the event as well.
    return this.sent('analytics:event').filter((event) => !JSON.stringify(event).includes('ToastShown'));
  }
}
