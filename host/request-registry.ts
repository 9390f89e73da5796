import type { AppWindow } from '@orvend/platform-desktop';
import type { MessageKind, RequestKind } from './bridge-channels';

/** Where each group of handlers registers itself; only messages of the main window's own page reach a handler. */
export interface RequestRegistry {
  /** The handler's awaited result is the answer; of a failure only the message reaches the page. */
  handle(kind: RequestKind, handler: (argument: unknown, from: AppWindow) => unknown): void;
  on(kind: MessageKind, handler: (argument: unknown, from: AppWindow) => void): void;
}
