import { Injectable, signal } from '@angular/core';
import type {
  BridgeMessages,
  BridgePushes,
  LocalEngineStatus,
  LocalOpRequest,
  LocalOpResult,
  MessageKind,
  PushKind,
  RequestAnswer,
  RequestArgument,
  RequestKind,
} from '@orvend/bridge-contract';
import type { OrvendAPI } from './orvend-api';

/** The page's only connection to the main process. Outside the desktop application, messages are ignored. */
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

  /** Fails with the message of the main process, and its `RequestFailureCode` where there is one. */
  invoke<Kind extends RequestKind>(kind: Kind, ...argument: RequestArgument<Kind>): Promise<RequestAnswer<Kind>> {
    const api = bridge();
    if (!api) return Promise.reject(new Error('The bridge to the main process is unavailable'));
    return api.invoke(kind, ...argument);
  }

  send<Kind extends MessageKind>(kind: Kind, argument: BridgeMessages[Kind]): void {
    const api = bridge();
    if (api) api.send(kind, argument);
    else console.warn(`${kind} ignored: the bridge to the main process is unavailable`);
  }

  /** Returns the function that unsubscribes this listener. */
  on<Kind extends PushKind>(kind: Kind, listener: (payload: BridgePushes[Kind]) => void): () => void {
    return bridge()?.on(kind, listener) ?? (() => undefined);
  }

  /** Fails with the engine's own error record, so that the caller can route on its code. */
  async localCall(request: LocalOpRequest): Promise<LocalOpResult> {
    const answer = await this.invoke('local:run', request);
    if (answer.ok) return answer.result;
    // eslint-disable-next-line @typescript-eslint/only-throw-error -- the record is what callers decide by
    throw answer.error;
  }

  localCancel(requestId: string): Promise<void> {
    return this.invoke('local:cancel', requestId);
  }

  localStatus(): Promise<LocalEngineStatus> {
    return this.invoke('local:status');
  }
}

/** Read at each use, since tests replace it. */
const bridge = (): OrvendAPI | undefined => window.orvendAPI;
