/*
 * Sends documents through the application's own request handlers, its `execute` and its
 * `holdRequest`, so that tests can try a `PathGuard` on each way in and out. The constructor
 * collects the handlers by request kind, and the entries of `in` and `out` reach them through
 * `#ask`, while `#send` covers the network and `#operate` the local engine. Sources and copies
 * that the roads need themselves lie in the `own` folder, numbered by one shared counter. The
 * network and the document readers are replaced by small fakes.
 */
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import type { RequestKind } from '@orvend/bridge-contract';
import { execute } from '../cloud/exchange';
import { looksFromHere } from '../folder-looks';
import { holdRequest } from '../local-engine/input-files';
import type { PathGuard } from '../files/path-guard';
import { registerPathHandlers } from '../requests/path-requests';

/**
 * Far above the few bytes that the roads themselves write, so that size is no reason for a
 * refusal.
 */
const LIMITS = { maxInputBytesPerFile: 1e9, maxInputBytesPerOp: 1e9 };

/** Every road by which a document comes into the application or leaves it, for those who lay traps on them. */
export class DocumentRoads {
  readonly #handlers = new Map<string, (argument: unknown) => unknown>();
  #count = 0;
  /** What the threads that look into documents have read. */
  #read = '';

  constructor(
    private readonly guard: PathGuard,
    /** A folder of their own, which `guard` has opened. */
    private readonly own: string,
    dataFolder: string,
  ) {
    // Keeps each handler under its kind for `#ask`; listeners given to `on` are dropped.
    const registry = { handle: (kind: string, handler: never) => void this.#handlers.set(kind, handler), on: () => 0 };
    // Remembers the text of the file it was really given, so a test sees which document was
    // reached, and answers with an empty list.
    const read = (file: string): Promise<never[]> => {
      this.#read = readFileSync(file, 'utf8');
      return Promise.resolve([]);
    };
    const problemOf = (file: string): Promise<null> => read(file).then(() => null);
    const readers = { pageSizes: { read }, pdfs: { problemOf } };
    registerPathHandlers(registry as never, guard, looksFromHere, dataFolder, { mayBeOutdated: false }, readers);
  }

  /** Each reads the document and answers what it has got hold of. */
  readonly in: Readonly<Record<string, (document: string) => Promise<string>>> = {
    'a text for the page': async (document) => String(await this.#ask('file:read-text', document)),
    'bytes for the page': async (document) =>
      Buffer.from(String(await this.#ask('file:read-bytes', document)), 'base64').toString(),
    'page sizes': (document) => this.#lookInto('file:page-sizes', document),
    'a look into a PDF': (filePath) => this.#lookInto('file:pdf-problem', { filePath }),
    'a copy': (document) => this.#passOn('file:copy', document),
    'a move': (document) => this.#passOn('file:move', document),
    'an upload': async (filePath) => {
      // Holds the whole request body, so a test should look for the document's text within it.
      let sent = '';
      const formDataEntries = [{ key: 'file', value: '', isFile: true, filePath }];
      await this.#send({ isFormData: true, formDataEntries }, async (body) => {
        sent = body ? (await buffer(body)).toString() : '';
      });
      return sent;
    },
    'the local engine': (document) =>
      this.#operate([document], this.own, (places) => readFileSync(places.get(document) ?? '', 'utf8')),
  };

  /** Each makes or removes `file`. */
  readonly out: Readonly<Record<string, (file: string) => Promise<unknown>>> = {
    'a text of the page': (filePath) => this.#ask('file:write-text', { filePath, content: 'x' }),
    'bytes of the page': (filePath) => this.#ask('file:write-bytes', { filePath, base64: 'eA==' }),
    'a copy': (destPath) => this.#ask('file:copy', { sourcePath: this.#newFile(), destPath }),
    'a move': (destPath) => this.#ask('file:move', { sourcePath: this.#newFile(), destPath }),
    'a result': (destPath) => {
      // The same request as a plain move, but with a `result` whose folder is the destination's
      // own.
      const result = { runId: 'run', resultsFolder: dirname(destPath), set: 0 };
      return this.#ask('file:move', { sourcePath: this.#newFile(), destPath, result });
    },
    'a download': (downloadToFilePath) => this.#send({ downloadToFilePath }),
    'the local engine': (file) =>
      this.#operate([this.#newFile()], dirname(file), (places) =>
        writeFileSync(join(places.get(dirname(file)) ?? '', basename(file)), 'x'),
      ),
    'a new folder': (path) => this.#ask('folder:create-results', { parent: dirname(path), name: basename(path) }),
    'a removal': (path) => this.#ask('file:delete', path),
  };

  async #ask(kind: RequestKind, argument: unknown): Promise<unknown> {
    // Being async, this also turns an error that a handler throws at once into a rejection. A kind
    // without a handler gives undefined.
    return await this.#handlers.get(kind)?.(argument);
  }

  /**
   * No engine runs; `work` plays its part on the held places, which are looked up by the path that
   * was asked for. It must finish synchronously, because `close` runs as soon as it returns, and a
   * promise would go on after that.
   */
  async #operate<T>(
    inputPaths: string[],
    outputDir: string,
    work: (places: ReadonlyMap<string, string>) => T,
  ): Promise<T> {
    const request = { requestId: '', op: 'merge', inputPaths, outputDir, params: {} } as const;
    const { places, close } = await holdRequest(request, this.guard, LIMITS);
    try {
      return work(places);
    } finally {
      close();
    }
  }

  async #lookInto(kind: 'file:page-sizes' | 'file:pdf-problem', argument: unknown): Promise<string> {
    // Emptied first, so that a request which reads nothing can't answer with the text of the one
    // before. Two looks at the same time would mix up their texts.
    this.#read = '';
    await this.#ask(kind, argument);
    return this.#read;
  }

  async #passOn(kind: 'file:copy' | 'file:move', sourcePath: string): Promise<string> {
    // The counter also serves `#newFile`, so names don't repeat: `got-1` may be followed by
    // `new-2`.
    const destPath = join(this.own, `got-${++this.#count}`);
    await this.#ask(kind, { sourcePath, destPath });
    return String(await this.#ask('file:read-text', destPath));
  }

  /**
   * The source lies in the folder that the guard has opened, so only the destination is put to the
   * test.
   */
  #newFile(): string {
    const path = join(this.own, `new-${++this.#count}`);
    writeFileSync(path, 'x');
    return path;
  }

  /**
   * Runs `execute` with connections that answer by themselves: status 200 and the body 'x', which
   * is what a download then has to write. `take` gets the request's body before the answer is
   * made.
   */
  async #send(request: object, take?: (body: Readable | null) => Promise<void>): Promise<void> {
    const send = async (_url: URL, _isPublic: boolean, { body }: { body: Readable | null }): Promise<object> => {
      await take?.(body);
      return { statusCode: 200, headers: {}, body: Readable.from([Buffer.from('x')]) };
    };
    const reach = { paths: this.guard, connections: { send } as never };
    await execute({ url: '', method: 'POST', ...request }, { url: new URL('https://x.test') }, reach);
  }
}

/** What stands in a folder that nobody may look into or write to. */
export const stateOf = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true }).map((entry) =>
    entry.isFile() ? `${entry.name}: ${readFileSync(join(folder, entry.name), 'utf8')}` : entry.name,
  );

/**
 * Fails if the folder already exists. With `stateOf` a test can compare before and after: an
 * untouched folder lists 'secret.txt: secret' and 'x.pdf: mine'.
 */
export function makePrivateFolder(folder: string): void {
  mkdirSync(folder);
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(folder, 'x.pdf'), 'mine');
}
