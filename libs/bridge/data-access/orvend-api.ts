import type {
  BridgeMessages,
  BridgePushes,
  MessageKind,
  PushKind,
  RequestAnswer,
  RequestArgument,
  RequestKind,
} from '@orvend/bridge-contract';

/** What the main process puts into the page before the page's first script; missing outside the desktop shell. */
export interface OrvendAPI {
  invoke<Kind extends RequestKind>(kind: Kind, ...argument: RequestArgument<Kind>): Promise<RequestAnswer<Kind>>;
  send<Kind extends MessageKind>(kind: Kind, argument: BridgeMessages[Kind]): void;
  /** Returns the function that ends this one subscription. */
  on<Kind extends PushKind>(kind: Kind, listener: (payload: BridgePushes[Kind]) => void): () => void;
  /** Ends every subscription of a kind, whoever made it. */
  remove(kind: PushKind): void;
  getVersion(): Promise<string>;
  readonly platform: string;
}

declare global {
  interface Window {
    readonly orvendAPI?: OrvendAPI;
  }
}
