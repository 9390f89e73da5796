import { Injectable, signal } from '@angular/core';
import type { MessageKind, PushKind, RequestKind } from './bridge-kinds';
import type { OrvendAPI } from './orvend-api';

/** A local operation's answer: failures cross as data, because callers decide by their code. */
export type LocalCallEnvelope<Result> = { ok: true; result: Result } | { ok: false; error: unknown };

/** The page's one road to the main process; outside the desktop shell it leads nowhere, without throwing. */
@Injectable({ providedIn: 'root' })
export class BridgeService {
  private readonly appVersion = signal('dev');
  readonly version = this.appVersion.asReadonly();
  readonly isDesktopShell = signal(bridge() !== undefined).asReadonly();

  constructor() {
    bridge()
      ?.getVersion()
      .then(
        (version) => this.appVersion.set(version),
        (error: unknown) => console.warn('app:version IPC failed', error),
      );
  }

  /** "darwin", "win32" or "linux"; "browser" outside the desktop shell. */
  get platform(): string {
    return bridge()?.platform ?? 'browser';
  }

  /** The caller names the answer's type, which this side trusts the main process to keep. */
  invoke<Answer>(kind: RequestKind, ...argument: [unknown?]): Promise<Answer> {
    const api = bridge();
    if (!api) return Promise.reject(new Error('The bridge to the main process is unavailable'));
    return api.invoke(kind, ...argument);
  }

  send(kind: MessageKind, ...argument: [unknown?]): void {
    const api = bridge();
    if (api) api.send(kind, ...argument);
    else console.warn(`${kind} ignored: the bridge to the main process is unavailable`);
  }

  /** Returns the function that unsubscribes this listener. */
  // eslint-disable-next-line @typescript-eslint/no-unnecessary-type-parameters -- the caller names the payload
  on<Payload>(kind: PushKind, listener: (payload: Payload) => void): () => void {
    return bridge()?.on(kind, listener) ?? (() => undefined);
  }

  /** Fails with the engine's own error record, so that the caller can route on its code. */
  async localCall<Result>(request: unknown): Promise<Result> {
    const answer = await this.invoke<LocalCallEnvelope<Result>>('local:run', request);
    if (answer.ok) return answer.result;
    throw answer.error;
  }

  localCancel(requestId: string): Promise<void> {
    return this.invoke('local:cancel', requestId);
  }

  localStatus<Status>(): Promise<Status> {
    return this.invoke('local:status');
  }
}

/** Looked up at each use. */
const bridge = (): OrvendAPI | undefined => window.orvendAPI;
