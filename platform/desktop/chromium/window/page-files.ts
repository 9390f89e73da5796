import { realpathSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, extname, join, relative, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

/** The page's address inside the browser. No such host exists, so nothing else can ever answer for it. */
export const PAGE_ORIGIN = 'https://app.invalid';

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml; charset=utf-8',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export interface PageAnswer {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

export interface PageFilesOptions {
  startPage: string;
  icon: string;
  headers: Record<string, string>;
}

/** Serves the folder of the start page, and nothing outside of it. */
export class PageFiles {
  readonly #startPage: string;
  readonly #folder: string;

  constructor(private readonly options: PageFilesOptions) {
    this.#startPage = realpathSync(options.startPage);
    this.#folder = dirname(this.#startPage);
  }

  /** The host's address for a page, which is that of the local file; addresses of other origins stay unchanged. */
  localAddress(address: string): string {
    if (!isOwn(address)) return address;
    const { pathname, search, hash } = new URL(address);
    // Uses the host's own path to the start page, which may contain links.
    const file = join(dirname(this.options.startPage), relative(this.#folder, this.#find(pathname) ?? this.#startPage));
    return pathToFileURL(file).href + search + hash;
  }

  /** Answers a file. For a document that is no file, the start page is answered, which shows the matching screen. */
  async answer(address: string, isDocument: boolean): Promise<PageAnswer> {
    const { pathname } = new URL(address);
    const file = this.#find(pathname) ?? this.#substitute(pathname, isDocument);
    const body = file === null ? null : await readFile(file).catch(() => null);
    if (file === null || body === null) return this.#reply(404, 'text/plain', Buffer.from('Not found'));
    return this.#reply(200, CONTENT_TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream', body);
  }

  #reply(status: number, type: string, body: Buffer): PageAnswer {
    const headers = { 'Content-Type': type, 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' };
    return { status, headers: { ...headers, ...this.options.headers }, body };
  }

  /** The start page for documents, and the window's icon, which Chromium requests by itself. */
  #substitute(pathname: string, isDocument: boolean): string | null {
    if (isDocument) return this.#startPage;
    return pathname === '/favicon.ico' ? this.options.icon : null;
  }

  #find(pathname: string): string | null {
    try {
      const file = realpathSync(join(this.#folder, fileURLToPath(`file://${pathname}`)));
      return file.startsWith(this.#folder + sep) && statSync(file).isFile() ? file : null;
    } catch {
      // There is no such file, or the path is invalid.
      return null;
    }
  }
}

/** Compares the text, since "blob:" addresses, which the page makes from its own data, have the same origin. */
export function isOwn(address: string): boolean {
  return address.startsWith(`${PAGE_ORIGIN}/`);
}
