import type { MessageKind, RequestAnswer, RequestKind } from '@orvend/bridge-contract';
import type { AppWindow } from '@orvend/platform-desktop';

/** The argument is whatever the page sent; the awaited result is the answer. */
export type RequestHandler<Kind extends RequestKind> = (
  argument: unknown,
  from: AppWindow,
) => RequestAnswer<Kind> | Promise<RequestAnswer<Kind>>;
export type MessageHandler = (argument: unknown, from: AppWindow) => void;

/** Where each group of handlers registers itself; only messages of the main window's own page reach a handler. */
export interface RequestRegistry {
  /** Of a failure only the message reaches the page. */
  handle<Kind extends RequestKind>(kind: Kind, handler: RequestHandler<Kind>): void;
  on(kind: MessageKind, handler: MessageHandler): void;
}
