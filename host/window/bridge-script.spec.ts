/*
 * Turns the bridge script's text into a running function and plays both of its neighbours: the
 * shell, through a fake `link`, and the page, through the `orvendAPI` object that the script
 * defines. Requests and messages are followed from the page to the link, pushes from the link to
 * the page's listeners.
 */
import { runInNewContext } from 'node:vm';
import type { PageLink } from '@orvend/platform-desktop';
import { describe, expect, it, vi } from 'vitest';
import { MESSAGE_KINDS, PUSH_KINDS, REQUEST_KINDS } from './bridge-channels';
import { bridgeScript } from './bridge-script';

interface OrvendApi {
  invoke(kind: string, argument?: unknown): Promise<unknown>;
  send(kind: string, argument?: unknown): void;
  on(kind: string, listener: (payload: unknown) => void): () => void;
  remove(kind: string): void;
  getVersion(): Promise<string>;
  platform: string;
}

/** Runs the script's text in a global scope of its own, as a page does. */
function openPage() {
  const link = {
    request: vi.fn(async (kind: string) => `answer to ${kind}`),
    message: vi.fn(),
    onPush: vi.fn<PageLink['onPush']>(),
  };
  const reportError = vi.fn();
  // A fresh context has only the language's own globals, so `reportError`, which the script calls
  // when a listener throws, must be supplied.
  const page = { reportError, orvendAPI: undefined as unknown as OrvendApi };
  // The parentheses make the text an expression, whose value is the function that is then called
  // with `link`. Because `page` is the global object there, the bridge appears on it.
  runInNewContext(`(${bridgeScript('linux')})`, page)(link);
  // The script hands over its push handler in its first `onPush` call; calling that handler plays
  // the shell, and its result tells whether anybody was subscribed.
  const push = (kind: string, payload: unknown): boolean => link.onPush.mock.calls[0]![0](kind, payload);
  return { bridge: page.orvendAPI, link, push, reportError };
}

describe('bridge script', () => {
  it('sends every listed request with its argument, and refuses every other kind', async () => {
    const { bridge, link } = openPage();
    for (const kind of REQUEST_KINDS) expect(await bridge.invoke(kind, { a: 1 })).toBe(`answer to ${kind}`);
    expect(link.request).toHaveBeenCalledWith('file:read-text', { a: 1 });

    link.request.mockClear();
    // `toString` would be found by a lookup in a plain object, but not in the script's `Set`.
    // Kinds that are listed for another direction are refused too.
    for (const kind of ['settings:delete', 'toString', ...MESSAGE_KINDS, ...PUSH_KINDS]) {
      await expect(bridge.invoke(kind)).rejects.toThrow(`Invalid invoke channel: ${kind}`);
    }
    expect(link.request).not.toHaveBeenCalled();
  });

  it('sends listed messages and drops every other kind without a word', () => {
    const { bridge, link } = openPage();
    for (const kind of ['settings:get', 'analytics:session', 'run:open', 'made-up']) bridge.send(kind, 1);
    expect(link.message).not.toHaveBeenCalled();
    for (const kind of MESSAGE_KINDS) bridge.send(kind, 1);
    expect(link.message.mock.calls).toEqual(MESSAGE_KINDS.map((kind) => [kind, 1]));
  });

  it('hands the payload alone to those who subscribed, until they unsubscribe', () => {
    const { bridge, push } = openPage();
    const heard: unknown[][] = [];
    // Collects all arguments, so that anything passed besides the payload would show up in
    // `heard`.
    const listener = (...given: unknown[]): void => void heard.push(given);
    const stop = bridge.on('run:open', listener);
    bridge.on('run:open', listener);
    expect(push('run:open', 'run-1')).toBe(true);
    expect(heard).toEqual([['run-1'], ['run-1']]);

    // Takes away the first of two subscriptions of the same function, so run-2 is heard once and
    // the count goes from two to three.
    stop();
    push('run:open', 'run-2');
    expect(heard).toHaveLength(3);

    // An unknown kind has no listeners to clear, and the remaining subscription still hears run-3.
    bridge.remove('made-up');
    push('run:open', 'run-3');
    expect(heard).toHaveLength(4);
    bridge.remove('run:open');
    expect(push('run:open', 'run-4')).toBe(false);
    expect(heard).toHaveLength(4);

    // Subscribing to a kind that is no push registers nothing, yet still gives back a function
    // that can be called.
    bridge.on('settings:get', listener)();
    expect(push('settings:get', 1)).toBe(false);
  });

  it('lets the other listeners hear a push on which one of them fails', () => {
    const { bridge, push, reportError } = openPage();
    const fault = new Error('listener');
    const heard = vi.fn();
    // Subscribed first, and a `Set` keeps that order, so this one throws before the other listener
    // has its turn.
    bridge.on('run:open', () => {
      throw fault;
    });
    bridge.on('run:open', heard);
    expect(push('run:open', 'run-1')).toBe(true);
    expect(heard).toHaveBeenCalledWith('run-1');
    expect(reportError).toHaveBeenCalledWith(fault);
  });

  it('tells platform and version, and cannot be changed by the page', async () => {
    const { bridge } = openPage();
    expect(bridge.platform).toBe('linux');
    expect(await bridge.getVersion()).toBe('answer to app:version');
    expect(Object.isFrozen(bridge)).toBe(true);
  });
});
