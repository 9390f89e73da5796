import { randomUUID } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import type { FileHandle } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { oneAfterAnother } from '@orvend/platform-tools';
import type { Fields } from '../browser/fields';
import { fieldsOf } from '../browser/fields';
import type { ProtocolSession } from '../browser/protocol-pipe';
import type { PageFailure, PageReceiver } from './page-scripts';
import { receiveFile } from './page-scripts';

/** Longer texts are sent as a file, which is faster than the pipe. */
const FILE_FROM_CHARACTERS = 300_000;
/** A message of 100 MiB would end the browser, and a character may take three bytes. */
const MOST_CHARACTERS_IN_PIPE = 30_000_000;
/** The longest that preparing an answer blocks this process at a time. */
const SLICE_MS = 10;

type MessageType = Parameters<PageReceiver>[0];

export interface PageCalls {
  request(kind: string, argument: unknown): Promise<unknown>;
  message(kind: string, argument: unknown): void;
}

/** The main process's end of the bridge to one loaded document. */
export class DocumentLink {
  readonly #receiver: Promise<string>;
  /** Sends pushes one after the other, since a small one could otherwise overtake a large one. */
  readonly #pushInTurn = oneAfterAnother();

  constructor(
    private readonly page: ProtocolSession,
    context: number,
    receiverName: string,
    private readonly calls: PageCalls,
  ) {
    this.#receiver = takeReceiver(page, context, receiverName);
    // Handled here only so that it doesn't count as unhandled; `#send` fails for the same reason.
    this.#receiver.catch(() => undefined);
  }

  /** Handles a message from the page, which may contain anything. */
  handle(message: Fields): void {
    const kind = message.text('kind');
    if (message.text('type') === 'message') this.calls.message(kind, message.value('argument'));
    if (message.text('type') === 'request')
      void this.#answer(message.number('id') ?? 0, kind, message.value('argument'));
  }

  push(kind: string, payload: unknown): Promise<boolean> {
    const text = toText(payload);
    return this.#pushInTurn(() => this.#send('push', kind, text));
  }

  async #answer(id: number, kind: string, argument: unknown): Promise<void> {
    const [type, text] = await this.calls
      .request(kind, argument)
      .then(async (value) => ['answer', await toTextInTurns(value)] as const)
      .catch((error: unknown) => ['failure', toText(failureOf(error))] as const);
    // Waits for earlier pushes, since the page may stop listening for them as soon as it has the answer.
    await this.#pushInTurn(() => undefined);
    await this.#send(type, id, text)
      .catch((error: unknown) => this.#send('failure', id, toText(failureOf(error))))
      // The page has ended meanwhile, and needs no answer then.
      .catch(() => undefined);
  }

  async #send(type: MessageType, key: string | number, text: string): Promise<boolean> {
    const receiver = await this.#receiver;
    const file = text.length < FILE_FROM_CHARACTERS ? null : await this.#fileOf(text);
    if (file) return this.#sendAsFile(receiver, type, key, file);
    return this.#call(receiver, 'function (type, key, text) { return this(type, key, text); }', [
      { value: type },
      { value: key },
      { value: text },
    ]);
  }

  /** Removed at once, it stays readable while it is open; so nothing of it is left if this process dies. */
  async #fileOf(text: string): Promise<FileHandle | null> {
    const path = join(tmpdir(), `orvend-answer-${randomUUID()}`);
    let file: FileHandle | undefined;
    try {
      file = await open(path, 'wx', 0o600);
      await rm(path);
      await file.writeFile(text);
      return file;
    } catch (error) {
      await file?.close();
      // The disk for temporary files may be full.
      if (text.length <= MOST_CHARACTERS_IN_PIPE) return null;
      throw error;
    }
  }

  async #sendAsFile(receiver: string, type: MessageType, key: string | number, file: FileHandle): Promise<boolean> {
    try {
      const created = await this.page.send('Runtime.callFunctionOn', {
        objectId: receiver,
        functionDeclaration: `() => Object.assign(document.createElement('input'), { type: 'file' })`,
      });
      const input = created.fields('result').text('objectId');
      await this.page.send('DOM.setFileInputFiles', {
        files: [`/proc/${process.pid}/fd/${file.fd}`],
        objectId: input,
      });
      return await this.#call(
        receiver,
        `function (...message) { return (${receiveFile.toString()})(this, ...message); }`,
        [{ value: type }, { value: key }, { objectId: input }],
      );
    } finally {
      await file.close();
    }
  }

  async #call(receiver: string, functionDeclaration: string, args: object[]): Promise<boolean> {
    const answer = await this.page.send('Runtime.callFunctionOn', {
      objectId: receiver,
      functionDeclaration,
      arguments: args,
      awaitPromise: true,
      returnByValue: true,
    });
    if (answer.has('exceptionDetails')) {
      const thrown = answer.fields('exceptionDetails').fields('exception').text('description');
      throw new Error(`The page failed to take a message: ${thrown}`);
    }
    return answer.fields('result').flag('value');
  }
}

const failureOf = (error: unknown): PageFailure => ({
  message: error instanceof Error ? error.message : String(error),
  ...(error instanceof Error && 'code' in error && typeof error.code === 'string' && { code: error.code }),
});

/** A value that JSON can't express, such as undefined, arrives as undefined. */
const toText = (value: unknown): string => (value === undefined ? '' : JSON.stringify(value));

/** Pauses within a long list, so that this process can do other work; the value mustn't change meanwhile. */
async function toTextInTurns(value: unknown): Promise<string> {
  if (!Array.isArray(value)) return toText(value);
  const entries: string[] = [];
  let start = performance.now();
  for (const entry of value as unknown[]) {
    entries.push(toText(entry) || 'null');
    if (performance.now() - start < SLICE_MS) continue;
    await nextTurn();
    start = performance.now();
  }
  return `[${entries.join()}]`;
}

async function takeReceiver(page: ProtocolSession, context: number, name: string): Promise<string> {
  const taken = await page.send('Runtime.evaluate', {
    contextId: context,
    expression: `(() => { const taken = globalThis[${JSON.stringify(name)}]; delete globalThis[${JSON.stringify(name)}]; return taken; })()`,
  });
  const receiver = taken.fields('result').text('objectId');
  if (!receiver) throw new Error('The page has gone');
  return receiver;
}

/** Empty for a text that doesn't come from this application's scripts; such a message is then ignored. */
export function readMessage(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text));
  } catch {
    return fieldsOf(null);
  }
}
