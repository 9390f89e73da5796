import { DEEP_LINK_SCHEME } from './sign-in-config';

/** Answers true for a link that it has handled, and false to leave the link to the next handler. */
export type DeepLinkHandler = (url: URL) => boolean;

/** Offers each link of the application's private scheme to whoever waits for one. */
export class DeepLinkRouter {
  readonly #handlers = new Set<DeepLinkHandler>();

  /** The returned function removes the handler again. */
  register(handler: DeepLinkHandler): () => void {
    this.#handlers.add(handler);
    return () => {
      this.#handlers.delete(handler);
    };
  }

  /** Any program can open such a link, so text of every kind arrives here; false when nobody took it. */
  dispatch(text: string): boolean {
    if (!URL.canParse(text)) return false;
    const url = new URL(text);
    if (url.protocol !== `${DEEP_LINK_SCHEME}:`) return false;
    return [...this.#handlers].some((handler) => handler(url));
  }
}

export const deepLinkRouter = new DeepLinkRouter();

/** The link that the operating system put among the arguments of a second launch. */
export function findDeepLinkArg(args: readonly string[]): string | undefined {
  return args.find((arg) => arg.startsWith(`${DEEP_LINK_SCHEME}:`));
}
