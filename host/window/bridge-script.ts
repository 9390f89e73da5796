import type { PageLink } from '@orvend/platform-desktop';
import { MESSAGE_KINDS, PUSH_KINDS, REQUEST_KINDS } from './bridge-channels';

interface BridgeFacts {
  requests: readonly string[];
  messages: readonly string[];
  pushes: readonly string[];
  versionRequest: string;
  platform: string;
}

/** Source of a function that the shell calls with a `PageLink` before the page's first script runs. */
export function bridgeScript(platform: NodeJS.Platform = process.platform): string {
  const facts: BridgeFacts = {
    requests: REQUEST_KINDS,
    messages: MESSAGE_KINDS,
    pushes: PUSH_KINDS,
    versionRequest: 'app:version',
    platform,
  };
  return `(link) => (${exposeBridge.toString()})(link, ${JSON.stringify(facts)})`;
}

/** Runs in the page, which gets only the source text of this function, so nothing outside of it can be used here. */
function exposeBridge(link: PageLink, facts: BridgeFacts): void {
  type Listener = (payload: unknown) => void;
  const requests = new Set(facts.requests);
  const messages = new Set(facts.messages);
  const listeners = new Map(facts.pushes.map((kind) => [kind, new Set<Listener>()]));

  link.onPush((kind, payload) => {
    const subscribed = [...(listeners.get(kind) ?? [])];
    for (const listener of subscribed) {
      try {
        listener(payload);
      } catch (error) {
        // The page's own error handler hears of it, and the other listeners still get the push.
        reportError(error);
      }
    }
    return subscribed.length > 0;
  });

  const bridge = Object.freeze({
    invoke: (kind: string, argument?: unknown) =>
      requests.has(kind) ? link.request(kind, argument) : Promise.reject(new Error(`Invalid invoke channel: ${kind}`)),
    send: (kind: string, argument?: unknown) => {
      if (messages.has(kind)) link.message(kind, argument);
    },
    on: (kind: string, listener: Listener) => {
      // A wrapper of its own for each subscription, so that removing one leaves an equal listener in place.
      const wrapper: Listener = (payload) => listener(payload);
      listeners.get(kind)?.add(wrapper);
      return () => {
        listeners.get(kind)?.delete(wrapper);
      };
    },
    remove: (kind: string) => {
      listeners.get(kind)?.clear();
    },
    getVersion: () => link.request(facts.versionRequest),
    platform: facts.platform,
  });
  Object.defineProperty(globalThis, 'orvendAPI', { value: bridge, enumerable: true });
}
