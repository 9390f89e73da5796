/*
 * Starts real processes through `MethodRunner`, each running a short script in place of the built
 * entry, and checks both how the request ends and what still runs afterwards. The tests share a
 * folder, the latest runner and a mark that is new for each test. The scripts start `sleep` with
 * that mark as its argument, and `ps` is searched for it. The tests therefore need a system with
 * these programs and a working `bwrap`.
 */
import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, statfs, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MethodRunner } from './method-runner';

// The real functions keep working; only a test that gives `statfs` another result changes what it
// says.
vi.mock(import('node:fs/promises'), { spy: true });

describe('the process of a request', () => {
  let folder: string;
  let runner: MethodRunner;
  /** Stands in the command lines of everything that a test starts. */
  let mark: string;
  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'method-runner-'));
    // It has to be a number, as `sleep` takes it for seconds: digits 17305529 become 417305529,
    // far longer than a test. The leading 4 rules out a zero in front.
    mark = `4${randomUUID().replace(/\D/g, '').slice(0, 8)}`;
  });
  afterEach(async () => {
    vi.unstubAllEnvs();
    vi.resetAllMocks();
    // Closing waits for the runner's requests, so none still uses the folder when it is removed.
    await runner.close();
    await rm(folder, { recursive: true });
  });

  // Zombies are left out: they have ended, and only wait for their parent to notice.
  const running = (): string[] =>
    execFileSync('ps', ['-eo', 'stat,args'], { encoding: 'utf8' })
      .split('\n')
      .filter((line) => line.includes(mark) && !line.startsWith('Z'));

  /** Runs this text as the process, which gets the request as its first message. */
  async function run(
    script: string,
    { limitMs = 20_000, signal = new AbortController().signal, onProgress = () => undefined } = {},
  ) {
    const entry = join(folder, 'process.mjs');
    const start = `import { spawn } from 'node:child_process'; const wait = () => setInterval(() => {}, 1000);
      const sleep = (options) => spawn('sleep', ['${mark}'], { stdio: 'ignore', ...options });`;
    // The work starts with the request's message, not when the file is loaded. Runs within one
    // test overwrite this file, so each has to be awaited before the next.
    await writeFile(entry, `${start}\nprocess.on('message', async () => { ${script} });`);
    runner = new MethodRunner(entry);
    return runner.run({ method: 'test', params: {}, files: [], folder, limitMs }, { signal, onProgress });
  }

  // One child stays in the process's session, one gets its own, and one gets its own and an empty
  // environment. Looking for a session or for a variable alone would miss some of them.
  const HOSTILE = `sleep({}); sleep({ detached: true }).unref(); sleep({ detached: true, env: {} });`;

  // Each row has a script and what is expected: a result to equal, or a pattern for the error as
  // text. The memory row takes 256 MiB at a time, so a limit of 4 GiB is reached after at most 16
  // pieces; it then exits by itself and counts as broken off.
  it.each([
    ['is done', `${HOSTILE} process.send({ result: { data: { a: 1 } } }); wait();`, { data: { a: 1 } }],
    ['takes too long', `${HOSTILE} process.send({ progress: 0.5 }); for (;;);`, /took longer than 1 seconds.*Split/],
    ['breaks off', `${HOSTILE} process.exit(1);`, /broke off/],
    [
      'needs too much memory',
      `${HOSTILE} const all = []; try { while (all.push(new ArrayBuffer(2 ** 28))); } catch { process.exit(1); }`,
      /broke off.*memory/,
    ],
    ['answers nonsense', `${HOSTILE} process.send({ files: '/etc/passwd' }); wait();`, /invalid/i],
  ])('leaves nothing running when it %s', async (_, script, expected) => {
    // Only the endless loop gets the short limit, which the message rounds to “1 seconds”.
    const outcome = await run(script, { limitMs: script.includes('for (;;);') ? 1000 : 20_000 }).catch(String);
    if (expected instanceof RegExp) expect(outcome).toMatch(expected);
    else expect(outcome).toEqual(expected);
    // There is no waiting here: everything has to be gone by the time `run` settles.
    expect(running()).toEqual([]);
  });

  it('blames a full disk, and no document, unless it knows better', async () => {
    const problem = (type: string) => `process.send({ problem: { type: '${type}', detail: 'It is damaged.' } });`;
    await expect(run(problem('DocumentFailed'))).rejects.toThrow('It is damaged.');
    // No free blocks from here on. A break-off and the general `DocumentFailed` are then put down
    // to the disk, while `PasswordRequired` names a cause of its own and stays.
    vi.mocked(statfs).mockResolvedValue({ bavail: 0, bsize: 4096 } as never);
    await expect(run('process.exit(1);')).rejects.toMatchObject({ status: 507 });
    await expect(run(problem('DocumentFailed'))).rejects.toThrow(/disk.* is full/);
    await expect(run(problem('PasswordRequired'))).rejects.toThrow('It is damaged.');
  });

  it('ends with its caller', async () => {
    const stop = new AbortController();
    const seen: number[] = [];
    const outcome = run(`${HOSTILE} process.send({ progress: 0.25 }); wait();`, {
      signal: stop.signal,
      onProgress: ((fraction: number) => seen.push(fraction)) as never,
    }).catch(String);
    // The script sends its progress after starting the children, so once it is heard there is
    // something to end.
    while (seen.length === 0) await wait(20);
    expect(running().length).toBeGreaterThan(1);
    stop.abort(new Error('Gone.'));
    expect(await outcome).toMatch(/Gone/);
    expect(running()).toEqual([]);
  });

  it('starts nothing that can’t be shut off from the computer, and says why', async () => {
    await writeFile(join(folder, 'bwrap'), '#!/bin/sh\nexit 1', { mode: 0o755 });
    vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`);
    const started = run(`process.send({ result: { data: {} } });`);
    await expect(started).rejects.toThrow(/can’t reach the rest of this computer, and it doesn’t allow that/);
    vi.stubEnv('PATH', '/nowhere');
    await expect(run('')).rejects.toThrow();
    // With the real PATH back the same request succeeds: earlier failures must not be held against
    // later ones.
    vi.unstubAllEnvs();
    await expect(run(`process.send({ result: { data: {} } });`)).resolves.toEqual({ data: {} });
  });

  it('knows no secrets and reaches neither the network nor other programs’ memory', async () => {
    process.env['TEST_SECRET'] = mark;
    // A segment that exists outside makes the empty list below mean something. It outlives its
    // creator, so it is removed by hand.
    const shared = /\d+/.exec(execFileSync('ipcmk', ['-M', '4096'], { encoding: 'utf8' }))?.[0] ?? '';
    vi.stubEnv('LC_ALL', 'C.UTF-8');
    const server = createServer((_, response) => response.end('reached'));
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    const { port } = server.address() as AddressInfo;
    // Variables that the process needs or that Node.js adds are taken out, so anything unexpected
    // shows up in `rest`. The first line of the memory table is its heading.
    const outcome = await run(`
      const answer = await fetch('http://127.0.0.1:${port}').then((response) => response.text(), () => 'nothing');
      const { PATH, ORVEND_DOCUMENT_REQUEST, NODE_CHANNEL_FD, NODE_CHANNEL_SERIALIZATION_MODE, ...rest } = process.env;
      const memory = (await import('node:fs')).readFileSync('/proc/sysvipc/shm', 'utf8').trim().split('\\n').slice(1);
      process.send({ result: { data: { answer, memory, rest } } });`);
    delete process.env['TEST_SECRET'];
    execFileSync('ipcrm', ['-m', shared]);
    server.close();
    expect(outcome).toEqual({
      data: { answer: 'nothing', memory: [], rest: { HOME: '/tmp', PWD: '/tmp', LANG: 'C.UTF-8' } },
    });
  });
});
