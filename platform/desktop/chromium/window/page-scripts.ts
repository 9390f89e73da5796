import type { PageLink } from '../../index';

// These functions run in the page, which gets only their source texts, so they can't use anything outside of them.

export interface ConnectNames {
  origin: string;
  /** Global function by which the browser lets this script call the main process. */
  call: string;
  /** The global name of the function that receives the main process's answers; the main process removes it at once. */
  receiver: string;
}

/** Takes what the main process sends: the answer or failure of a request by its number, or a push by its kind. */
export type PageReceiver = (type: 'answer' | 'failure' | 'push', key: string | number, text: string) => boolean;

/** The part of an error that the page gets. */
export interface PageFailure {
  readonly message: string;
  readonly code?: string;
}

/** Connects the page with the main process, gives the connection to the bridge, and removes all other access to it. */
export function connectPage(names: ConnectNames, openBridge: (link: PageLink) => void): void {
  const call: unknown = Reflect.get(globalThis, names.call);
  Reflect.deleteProperty(globalThis, names.call);
  if (typeof call !== 'function' || window !== window.top || location.origin !== names.origin) return;

  /** Sends a message in parts, since one large text blocks the page ten times as long. "+" announces more parts. */
  const tell = (message: Record<string, unknown>): void => {
    let rest = JSON.stringify(message);
    while (rest.length > 32_000) {
      // A character can consist of two code units, which must stay together.
      const end = /[\ud800-\udbff]/.test(rest.charAt(31_999)) ? 31_999 : 32_000;
      Reflect.apply(call, undefined, [`+${rest.slice(0, end)}`]);
      rest = rest.slice(end);
    }
    Reflect.apply(call, undefined, [`=${rest}`]);
  };
  const waiting = new Map<number, { resolve(value: unknown): void; reject(reason: Error): void }>();
  const listeners: Parameters<PageLink['onPush']>[0][] = [];
  let lastId = 0;

  const receive: PageReceiver = (type, key, text) => {
    const value: unknown = text === '' ? undefined : JSON.parse(text);
    if (type === 'push') return listeners.map((listener) => listener(String(key), value)).includes(true);
    const request = waiting.get(Number(key));
    waiting.delete(Number(key));
    if (type === 'failure') {
      const { message, ...code } = value as PageFailure;
      request?.reject(Object.assign(new Error(message), code));
    } else request?.resolve(value);
    return request !== undefined;
  };
  Object.defineProperty(globalThis, names.receiver, { value: receive, configurable: true });

  window.open = (address) => {
    if (address) tell({ type: 'popup', address: new URL(address, document.baseURI).href });
    return null;
  };

  tell({ type: 'start' });
  openBridge({
    request: (kind, argument) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        tell({ type: 'request', id, kind, argument });
        waiting.set(id, { resolve, reject });
      }),
    message: (kind, argument) => tell({ type: 'message', kind, argument }),
    onPush: (listener) => {
      listeners.push(listener);
    },
  });
}

/** Reads what is too large for the browser's pipe from a file that the main process put into the input. */
export async function receiveFile(
  receive: PageReceiver,
  type: Parameters<PageReceiver>[0],
  key: string | number,
  input: HTMLInputElement,
): Promise<boolean> {
  return receive(type, key, (await input.files?.[0]?.text()) ?? '');
}

/** Switches off the browser's own functions in the page, and reports events that the main process can't see. */
export function guardPage(callName: string): void {
  const call: unknown = Reflect.get(globalThis, callName);
  if (typeof call !== 'function') return;
  const tell = (message: Record<string, unknown>): void => {
    Reflect.apply(call, undefined, [JSON.stringify(message)]);
  };

  // Keys that would open the browser's own windows, dialogs or tools, or reload a page that is at work.
  const plain = new Set(['F1', 'F3', 'F5', 'F6', 'F7', 'F11', 'F12']);
  const withControl = new Set('defghjklnoprstu'.split(''));
  const withControlAndShift = new Set(['a', 'b', 'c', 'd', 'g', 'i', 'j', 'm', 'n', 'o', 'p', 'r', 't', 'delete']);
  const onKey = (event: KeyboardEvent): void => {
    if (plain.has(event.key)) event.preventDefault();
    if (!event.ctrlKey || event.altKey) return;
    // On a Greek or Russian keyboard, for example, Chromium goes by the Latin letter of the key.
    const isLatin = event.key < '\u0250';
    const key = (isLatin ? event.key : event.code.replace('Key', '')).toLowerCase();
    if ((event.shiftKey ? withControlAndShift : withControl).has(key)) event.preventDefault();
    // Chromium leaves this key to the page, so the window is closed here.
    if (key === 'w' && !event.shiftKey) tell({ type: 'close' });
  };
  window.addEventListener('keydown', onKey, true);

  // The browser would open a dropped file in place of the page. Places that accept files have handled the event before.
  window.addEventListener('dragover', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  window.addEventListener('drop', (event) => event.preventDefault());

  // The browser's menu offers its own pages; text fields keep it for cut, copy and paste.
  window.addEventListener('contextmenu', (event) => {
    const target = event.target;
    const isText = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
    if (!isText) event.preventDefault();
  });

  const onLink = (event: MouseEvent): void => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (event.defaultPrevented || !link?.href || event.button > 1) return;
    const opensWindow =
      event.button === 1 || event.ctrlKey || event.shiftKey || !['', '_self', '_top', '_parent'].includes(link.target);
    if (!opensWindow) return;
    event.preventDefault();
    tell({ type: 'popup', address: link.href });
  };
  window.addEventListener('click', onLink);
  window.addEventListener('auxclick', onLink);

  if (window !== window.top) return;
  // Makes the browser ask before it leaves the page or closes the window; the main process answers the question.
  window.addEventListener('beforeunload', (event) => event.preventDefault());
  window.addEventListener('focus', () => tell({ type: 'focus', focused: true }));
  window.addEventListener('blur', () => tell({ type: 'focus', focused: false }));
  document.addEventListener('visibilitychange', () => tell({ type: 'visibility', visible: !document.hidden }));
  tell({ type: 'focus', focused: document.hasFocus() });
}
