import type { AuthStatus } from '@orvend/core-utils';

export const SIGNED_OUT: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
export const SIGNED_IN: AuthStatus = { ...SIGNED_OUT, state: 'signedIn', user: { userId: '7', name: 'Mara Lind' } };
export const EXPIRED: AuthStatus = { ...SIGNED_OUT, error: 'Please sign in again.', reason: 'expired' };

type Answer = (argument: unknown) => unknown;

/** Stands behind the bridge of a page under test: answers requests and records all that it was sent. */
export class MainProcess {
  readonly received: { readonly kind: string; readonly argument: unknown }[] = [];
  private readonly answers = new Map<string, Answer>();
  private readonly listeners = new Map<string, Set<(payload: unknown) => void>>();

  constructor(answers: Record<string, unknown> = {}) {
    Object.entries(answers).forEach(([kind, answer]) => this.answer(kind, answer));
    const bridge = {
      invoke: (kind: string, argument?: unknown) => {
        this.received.push({ kind, argument });
        return new Promise((resolve) => resolve(this.answers.get(kind)?.(argument)));
      },
      send: (kind: string, argument?: unknown) => void this.received.push({ kind, argument }),
      on: (kind: string, listener: (payload: unknown) => void) => {
        const listeners = this.listeners.get(kind) ?? new Set();
        this.listeners.set(kind, listeners.add(listener));
        return () => listeners.delete(listener);
      },
      getVersion: () => Promise.resolve('1.2.3'),
      platform: 'darwin',
    };
    Object.defineProperty(window, 'orvendAPI', { value: bridge, configurable: true });
  }

  /** A function answers each request anew; an error fails it. */
  answer(kind: string, answer: unknown): void {
    this.answers.set(kind, (argument) => {
      if (answer instanceof Error) throw answer;
      return typeof answer === 'function' ? (answer as Answer)(argument) : answer;
    });
  }

  push(kind: string, payload: unknown): void {
    this.listeners.get(kind)?.forEach((listener) => listener(payload));
  }

  /** The arguments of all requests and messages of a kind. */
  sent(kind: string): unknown[] {
    return this.received.filter((message) => message.kind === kind).map(({ argument }) => argument);
  }

  /** Usage events, without those of the toasts. */
  events(): unknown[] {
    return this.sent('analytics:event').filter((event) => !JSON.stringify(event).includes('ToastShown'));
  }
}
