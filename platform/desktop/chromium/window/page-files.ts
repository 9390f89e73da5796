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

  /** How the host knows a page: by the local file that it was loaded from. Foreign addresses stay as they are. */
  localAddress(address: string): string {
    if (!isOwn(address)) return address;
    const { pathname, search, hash } = new URL(address);
    // Spelled as the host spells its start page, whatever links lead there.
    const file = join(dirname(this.options.startPage), relative(this.#folder, this.#find(pathname) ?? this.#startPage));
    return pathToFileURL(file).href + search + hash;
  }

  /** A document without a file of its own is a route of the start page. */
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

  /** Chromium asks for this icon by itself and shows it as the window's. */
  #substitute(pathname: string, isDocument: boolean): string | null {
    if (isDocument) return this.#startPage;
    return pathname === '/favicon.ico' ? this.options.icon : null;
  }

  #find(pathname: string): string | null {
    try {
      const file = realpathSync(join(this.#folder, fileURLToPath(`file://${pathname}`)));
      return file.startsWith(this.#folder + sep) && statSync(file).isFile() ? file : null;
    } catch {
      // Missing, or a name that no file can have.
      return null;
    }
  }
}

/** Compared as text: an address that the page made from its own data ("blob:") has the same origin. */
export function isOwn(address: string): boolean {
  return address.startsWith(`${PAGE_ORIGIN}/`);
}
