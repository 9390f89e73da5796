import { randomUUID } from 'node:crypto';
import { link, mkdir, open, readdir, rm } from 'node:fs/promises';
import type { Server, Socket } from 'node:net';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

const ANSWER_LIMIT_MS = 10_000;
const TAKEN = 'taken';
const CLAIM = /^instance-(\d+)$/;

/**
 * Makes one of several launches the running instance; the others send their arguments to it. Every launch listens on
 * its own socket and tries to claim the next free number with a link to that socket, which only one launch can create.
 * A number is claimed only when nobody listens on the highest one, so a killed instance doesn't block the next.
 */
export class SingleInstance {
  #server: Server | null = null;
  #accepting = true;

  /** @param folder the claims stay here when an instance ends, since their numbers may never start again */
  constructor(
    private readonly folder: string,
    private readonly onArguments: (args: string[]) => void,
  ) {}

  /** True when this launch becomes the running instance; false when the running one has received the arguments. */
  async claim(args: string[]): Promise<boolean> {
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    // A socket's address holds some 100 characters; through the open folder any path is short enough.
    const handle = await open(this.folder);
    const short = `/proc/self/fd/${handle.fd}`;
    const own = `starting-${randomUUID().slice(0, 8)}`;
    try {
      for (;;) {
        const highest = Math.max(0, ...(await this.#claims()));
        if (highest > 0 && (await handOver(join(short, `instance-${highest}`), args))) {
          this.#server?.close();
          return false;
        }
        this.#server ??= await this.#listen(join(short, own));
        if (await this.#take(own, highest + 1)) return true;
      }
    } finally {
      await rm(join(this.folder, own), { force: true });
      await handle.close();
    }
  }

  /** Called at quit: another launch then waits until this process has ended, and takes its place. */
  stopAccepting(): void {
    this.#accepting = false;
  }

  async #claims(): Promise<number[]> {
    return (await readdir(this.folder)).map((name) => Number(CLAIM.exec(name)?.[1] ?? 0));
  }

  async #take(own: string, claim: number): Promise<boolean> {
    const file = (number: number): string => join(this.folder, `instance-${number}`);
    try {
      await link(join(this.folder, own), file(claim));
    } catch (error) {
      if (hasCode(error, 'EEXIST')) return false;
      throw error;
    }
    const claims = (await this.#claims()).filter((number) => number > 0);
    // Meanwhile another launch may have claimed this number and ended, and a later one may have removed the claim.
    const isLatest = Math.max(...claims) === claim;
    const outdated = isLatest ? claims.filter((number) => number < claim) : [claim];
    await Promise.all(outdated.map((number) => rm(file(number), { force: true })));
    return isLatest;
  }

  async #listen(path: string): Promise<Server> {
    const server = createServer((socket) => this.#receive(socket));
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(path, resolve);
    });
    return server;
  }

  #receive(socket: Socket): void {
    // The other launch has ended before the answer, which does no harm here.
    socket.on('error', () => socket.destroy());
    createInterface({ input: socket }).once('line', (line) => {
      if (!this.#accepting) return;
      socket.end(TAKEN);
      const args: unknown = JSON.parse(line);
      if (Array.isArray(args)) this.onArguments(args.filter((value) => typeof value === 'string'));
    });
  }
}

/** Sends the arguments to the instance at this path; false when nobody listens there. */
function handOver(path: string, args: string[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(path);
    let answer = '';
    socket.setTimeout(ANSWER_LIMIT_MS, () => {
      socket.destroy();
      reject(new Error('It is running already, but does not answer. End that program and start again.'));
    });
    socket.on('connect', () => socket.write(JSON.stringify(args) + '\n'));
    socket.on('data', (chunk) => (answer += chunk.toString('utf8')));
    socket.on('close', () => resolve(answer === TAKEN));
    socket.on('error', (error) => {
      if (!['ECONNREFUSED', 'ENOENT', 'ECONNRESET', 'EPIPE'].some((code) => hasCode(error, code))) reject(error);
    });
  });
}

const hasCode = (error: unknown, code: string): boolean =>
  error instanceof Error && 'code' in error && error.code === code;
