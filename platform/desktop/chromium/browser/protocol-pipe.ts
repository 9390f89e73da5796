/*
 * Turns two byte streams into commands with promised results and events with listeners. A command
 * waits under its id until an answer with that id settles it; a message without an id is an event
 * and goes to the listeners for its method and session. The browser and its pages share one pipe,
 * one count of ids and one table of listeners. Once the answers close or either stream fails,
 * waiting commands are rejected and so are later ones.
 */
import type { Readable, Writable } from 'node:stream';
import type { Fields } from './fields';
import { fieldsOf } from './fields';

export type EventListener = (event: Fields) => void;

/** Something in the browser that takes commands: the browser itself, or a page. */
export interface ProtocolSession {
  send(method: string, params?: Record<string, unknown>): Promise<Fields>;
  on(method: string, listener: EventListener): void;
}

interface Waiting {
  resolve(result: Fields): void;
  reject(reason: Error): void;
}

/**
 * It can't occur within a message: JSON escapes it in texts, and UTF-8 uses it for no other
 * character.
 */
const END = 0;

/** Speaks Chromium's debugging protocol over two pipes: JSON messages, each ended by a zero byte. */
export class ProtocolPipe implements ProtocolSession {
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, EventListener[]>();
  /**
   * The start of a message whose end hasn't come, kept as bytes because a piece may end within a
   * character.
   */
  #unfinished: Buffer[] = [];
  #lastId = 0;
  #closed = false;

  constructor(
    private readonly commands: Writable,
    answers: Readable,
  ) {
    answers.on('data', (chunk: Buffer) => this.#read(chunk));
    answers.on('close', () => this.#close());
    answers.on('error', () => this.#close());
    commands.on('error', () => this.#close());
  }

  send(method: string, params: Record<string, unknown> = {}): Promise<Fields> {
    return this.#send(method, params, undefined);
  }

  on(method: string, listener: EventListener): void {
    this.#listen(method, undefined, listener);
  }

  /**
   * Holds no state of its own, so several objects for one session are equal.
   */
  session(sessionId: string): ProtocolSession {
    return {
      send: (method, params = {}) => this.#send(method, params, sessionId),
      on: (method, listener) => this.#listen(method, sessionId, listener),
    };
  }

  #send(method: string, params: Record<string, unknown>, sessionId: string | undefined): Promise<Fields> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the browser has ended`));
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      // Stored before the write, so that an answer finds it.
      this.#waiting.set(id, {
        resolve,
        // Names the command, as in 'Page.navigate: Cannot navigate'.
        reject: (reason) => reject(new Error(`${method}: ${reason.message}`)),
      });
      this.commands.write(JSON.stringify({ id, method, params, sessionId }) + '\0');
    });
  }

  #listen(method: string, sessionId: string | undefined, listener: EventListener): void {
    const key = keyOf(method, sessionId);
    // A new array, so a listener added during an event hears only later ones.
    this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener]);
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(END); end !== -1; end = chunk.indexOf(END, start)) {
      const message = Buffer.concat([...this.#unfinished, chunk.subarray(start, end)]).toString('utf8');
      this.#unfinished = [];
      start = end + 1;
      // Each on its own: a listener that fails must not lose the messages behind its own.
      queueMicrotask(() => this.#receive(fieldsOf(JSON.parse(message))));
    }
    // Nothing is left when the chunk ends with a zero byte.
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start));
  }

  #receive(message: Fields): void {
    const id = message.number('id');
    if (id === null) {
      const key = keyOf(message.text('method'), message.text('sessionId') || undefined);
      for (const listener of this.#listeners.get(key) ?? []) listener(message.fields('params'));
      return;
    }
    const waiting = this.#waiting.get(id);
    // Each command settles once; an answer with an unknown id is ignored.
    this.#waiting.delete(id);
    if (message.has('error')) waiting?.reject(new Error(message.fields('error').text('message')));
    else waiting?.resolve(message.fields('result'));
  }

  /**
   * May run twice, for an error and the close after it; the second run finds nothing waiting.
   */
  #close(): void {
    this.#closed = true;
    for (const waiting of this.#waiting.values()) waiting.reject(new Error('the browser has ended'));
    this.#waiting.clear();
  }
}

/**
 * 'page-1 Page.loaded' for a page, ' Page.loaded' for the browser itself.
 */
const keyOf = (method: string, sessionId: string | undefined): string => `${sessionId ?? ''} ${method}`;
