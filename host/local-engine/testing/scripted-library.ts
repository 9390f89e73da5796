/*
 * One table of scripts runs when the engine starts, the other when a document is constructed. A
 * text that neither table nor a special case knows gets the ordinary course: an engine with a
 * version, and documents of two pages.
 */
import { readFileSync } from 'node:fs';
import { threadId } from 'node:worker_threads';
import type { SdkDocument } from '../paxlin';

/** Replaces the PDF library in tests: the text of each document, and of the engine file, says what is to happen. */
type Script = Readonly<Record<string, () => unknown>>;

const onOpen: Script = {
  hang: () => {
    // Blocks the whole thread, so the worker can't even handle a message.
    for (;;);
  },
  trap: () => {
    throw new WebAssembly.RuntimeError('unreachable');
  },
  // In a worker thread this ends the thread, not the process. The code differs from the 4 used at
  // boot.
  exit: () => process.exit(7),
  hoard: () => {
    for (const lists: unknown[] = []; ;) lists.push(Array(5000).fill(1.5));
  },
  refuse: () => {
    throw new Error('Not today');
  },
  'fail later': () =>
    setImmediate(() => {
      // Thrown after the constructor has returned, so no `try` around the opening catches it.
      throw new Error('Nobody caught this');
    }),
};

const onBoot: Script = {
  // The interval keeps the thread alive; a pending promise alone would let it end.
  hang: () => new Promise(() => setInterval(() => undefined, 1000)),
  exit: () => process.exit(4),
  refuse: () => {
    throw new Error('No memory');
  },
  'fail later': onOpen['fail later'] ?? (() => undefined),
  incomplete: () => ({ getVersion: () => '1' }),
};

export class Document implements Partial<SdkDocument> {
  readonly #script: string;

  constructor(bytes: Uint8Array) {
    this.#script = Buffer.from(bytes).toString();
    onOpen[this.#script]?.();
  }
  getPageCount(): number {
    return 2;
  }
  rotateRight(): void {}
  /** Contains the thread's number, so that tests know which worker did the work. */
  save(): Uint8Array {
    return Buffer.from(this.#script === 'empty' ? '' : String(threadId));
  }
  close(): void {}
}

export { Document as CustomContent };

export const PaxlinEngine = {
  getInstance: async (engineFile: string): Promise<unknown> => {
    const script = readFileSync(engineFile, 'utf8');
    const outcome = await onBoot[script]?.();
    // Boot must not finish before the scheduled error strikes.
    if (script === 'fail later') await new Promise(() => undefined);
    return (
      outcome ?? {
        sdk: { PasswordType: {}, FileTypeHint: {} },
        getVersion: () => {
          if (script === 'no version') throw new Error('Unknown');
          return '9.8.7';
        },
        openDocument: (bytes: Uint8Array) => new Document(bytes),
      }
    );
  },
};
