import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Visit } from '../http';
import { notFound } from './errors';
import type { OutputFile } from './upload';

const LIFETIME_MS = 30 * 60 * 1000;
/** For a file that was fetched whole: a run over a large folder would otherwise fill the disk with what it has already. */
const FETCHED_LIFETIME_MS = 60 * 1000;

const OFFICE = 'application/vnd.openxmlformats-officedocument';
const TYPES: Record<string, string> = {
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.jpeg': 'image/jpeg',
  '.docx': `${OFFICE}.wordprocessingml.document`,
  '.xlsx': `${OFFICE}.spreadsheetml.sheet`,
  '.pptx': `${OFFICE}.presentationml.presentation`,
};

/** A folder for each request; results are fetched from it by an address that nobody can guess. */
export class WorkFolders {
  readonly #published = new Map<string, OutputFile>();
  readonly #timers = new Set<NodeJS.Timeout>();
  readonly #ready: Promise<unknown>;
  /** What requests leave to later ones goes half an hour after it was written. */
  readonly readings: string;
  readonly #sweeping = setInterval(() => void this.#sweep(), LIFETIME_MS / 6).unref();

  constructor(
    private readonly root: string,
    private readonly downloadUrl: string,
  ) {
    this.readings = join(root, 'readings');
    // What an earlier run left behind can't be asked for any more; where it resists, it is in nobody's way.
    this.#ready = this.remove(root).catch(() => undefined);
  }

  async create(): Promise<string> {
    await this.#ready;
    const folder = join(this.root, randomUUID());
    await mkdir(folder, { recursive: true });
    return folder;
  }

  /** A whole folder, or one file in it. */
  remove(path: string): Promise<void> {
    return rm(path, { recursive: true, force: true });
  }

  /** The addresses of finished files; files and addresses last for half an hour, or a minute after they were fetched. */
  publish(folder: string, files: OutputFile[]): string[] {
    const ids = files.map((file) => {
      const id = randomUUID();
      this.#published.set(id, file);
      return id;
    });
    this.#removeAfter(LIFETIME_MS, ids, folder);
    return files.map((file, index) => `${this.downloadUrl}/${ids[index] ?? ''}/${encodeURIComponent(file.name)}`);
  }

  async download({ response, url }: Visit): Promise<void> {
    const id = url.pathname.split('/').at(-2) ?? '';
    const file = this.#published.get(id);
    if (!file) throw notFound();
    const { size } = await stat(file.path);
    const type = TYPES[extname(file.name).toLowerCase()] ?? 'application/octet-stream';
    response.writeHead(200, { 'content-type': type, 'content-length': size, 'cache-control': 'no-store' });
    await pipeline(createReadStream(file.path), response);
    this.#removeAfter(FETCHED_LIFETIME_MS, [id], file.path);
  }

  #removeAfter(ms: number, ids: readonly string[], path: string): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      for (const id of ids) this.#published.delete(id);
      // What can't be removed now goes with the next start.
      this.remove(path).catch(() => undefined);
    }, ms);
    this.#timers.add(timer.unref());
  }

  async #sweep(): Promise<void> {
    const names = await readdir(this.readings).catch(() => []);
    for (const path of names.map((name) => join(this.readings, name))) {
      const written = await stat(path).catch(() => undefined);
      if (written && Date.now() - written.mtimeMs > LIFETIME_MS) await this.remove(path).catch(() => undefined);
    }
  }

  async close(): Promise<void> {
    clearInterval(this.#sweeping);
    for (const timer of this.#timers) clearTimeout(timer);
    await this.#ready;
    await this.remove(this.root);
  }
}
