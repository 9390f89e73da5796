import type { MessageKind, RequestAnswer, RequestKind } from '@orvend/bridge-contract';
import type { AppWindow } from '@orvend/platform-desktop';

/** Answers a request. The argument is whatever the page has sent, unchecked. */
export type RequestHandler<Kind extends RequestKind> = (
  argument: unknown,
  from: AppWindow,
) => RequestAnswer<Kind> | Promise<RequestAnswer<Kind>>;
export type MessageHandler = (argument: unknown, from: AppWindow) => void;

/** Registers the handlers of requests and messages, which only the main window's own page can reach. */
export interface RequestRegistry {
  /** When a handler fails, the page gets only the error's message. */
  handle<Kind extends RequestKind>(kind: Kind, handler: RequestHandler<Kind>): void;
  on(kind: MessageKind, handler: MessageHandler): void;
}
