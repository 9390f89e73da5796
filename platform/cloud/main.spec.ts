import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';

describe('the services as a process', () => {
  let folder: string;
  let arguments_: string[];
  let issuer: string;

  beforeAll(async () => {
    // The bundle finds the packages from here.
    await mkdir('node_modules/.cache', { recursive: true });
    folder = await mkdtemp(resolve('node_modules/.cache/cloud-main-'));
    await build({
      entryPoints: ['platform/cloud/main.ts'],
      outdir: folder,
      bundle: true,
      platform: 'node',
      format: 'esm',
      packages: 'external',
    });
    const [identity, services] = [await freePort(), await freePort()];
    issuer = `http://127.0.0.1:${identity}`;
    arguments_ = [
      join(folder, 'main.js'),
      ...['--issuer', issuer, '--services', `127.0.0.1:${services}`],
      ...['--client-id', 'client', '--link-scheme', 'test.scheme'],
      ...['--data', join(folder, 'data'), '--static', 'static'],
    ];
  });

  afterAll(() => rm(folder, { recursive: true }));

  async function freePort(): Promise<number> {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    server.close();
    return port;
  }

  const answers = () =>
    fetch(`${issuer}/.well-known/openid-configuration`).then(
      ({ ok }) => ok,
      () => false,
    );

  async function until(condition: () => Promise<boolean>): Promise<void> {
    while (!(await condition())) await wait(20);
  }

  async function exitCode(child: ChildProcess): Promise<number | null> {
    const [code] = (await once(child, 'exit')) as [number | null];
    return code;
  }

  it('leaves the work to a copy that runs already, and ends on a signal', async () => {
    const first = spawn(process.execPath, arguments_, { stdio: 'inherit' });
    await until(answers);
    expect(await exitCode(spawn(process.execPath, arguments_))).toBe(0);
    expect(await answers()).toBe(true);
    first.kill('SIGTERM');
    expect(await exitCode(first)).toBe(0);
  });

  it('ends when the process that started it was killed', async () => {
    const script = `require('node:child_process').spawn(process.execPath, ${JSON.stringify(arguments_)}); setInterval(() => {}, 1000)`;
    const parent = spawn(process.execPath, ['-e', script]);
    await until(answers);
    parent.kill('SIGKILL');
    await until(async () => !(await answers()));
  });

  it('says so when another program has its port', async () => {
    const other = createServer().listen(Number(new URL(issuer).port), '127.0.0.1');
    await once(other, 'listening');
    const child = spawn(process.execPath, arguments_);
    other.on('connection', (socket) => socket.destroy());
    let said = '';
    child.stderr.on('data', (text) => (said += String(text)));
    expect(await exitCode(child)).toBe(1);
    expect(said).toMatch(/another program uses their port/);
    other.close();
  });
});
