import type {
  BridgeMessages,
  BridgePushes,
  MessageKind,
  PushKind,
  RequestAnswer,
  RequestArgument,
  RequestKind,
} from '@orvend/bridge-contract';

/** Added to the page by the main process before any script runs; missing outside the desktop application. */
export interface OrvendAPI {
  invoke<Kind extends RequestKind>(kind: Kind, ...argument: RequestArgument<Kind>): Promise<RequestAnswer<Kind>>;
  send<Kind extends MessageKind>(kind: Kind, argument: BridgeMessages[Kind]): void;
  /** Returns a function that removes this listener. */
  on<Kind extends PushKind>(kind: Kind, listener: (payload: BridgePushes[Kind]) => void): () => void;
  /** Removes all listeners for this kind of message. */
  remove(kind: PushKind): void;
  getVersion(): Promise<string>;
  readonly platform: string;
}

declare global {
  interface Window {
    readonly orvendAPI?: OrvendAPI;
  }
}
