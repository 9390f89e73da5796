/** What the main process puts into the page before the page's first script; missing outside the desktop shell. */
export interface OrvendAPI {
  invoke<Answer>(kind: string, argument?: unknown): Promise<Answer>;
  send(kind: string, argument?: unknown): void;
  /** Returns the function that ends this one subscription. */
  // eslint-disable-next-line @typescript-eslint/no-unnecessary-type-parameters -- the caller names the payload
  on<Payload>(kind: string, listener: (payload: Payload) => void): () => void;
  /** Ends every subscription of a kind, whoever made it. */
  remove(kind: string): void;
  getVersion(): Promise<string>;
  readonly platform: string;
}

declare global {
  interface Window {
    readonly orvendAPI?: OrvendAPI;
  }
}
