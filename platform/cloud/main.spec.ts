/*
 * Starts the bundled services as real processes and checks how they wait for each other, end and
 * report a port in use. Each test gets fresh ports in issuer and arguments_, which start and
 * answers read, so the tests can't run side by side. Processes from start are remembered and
 * killed after the test, whatever its outcome.
 */
import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { bundleForTest } from '../../scripts/bundle.mjs';
import { freePort } from './testing/free-port';

// Every start loads all services, which takes a busy machine its time.
describe('the services as a process', () => {
  let program: Awaited<ReturnType<typeof bundleForTest>>;
  let arguments_: string[];
  let issuer: string;
  const started: ChildProcess[] = [];

  beforeAll(async () => {
    program = await bundleForTest(['platform/cloud/main.ts']);
  });

  // A process that just stopped answering may hold its ports a moment longer, so each test has its own.
  beforeEach(async () => {
    // The bundle and its data folder stay the same for all tests; only the ports change.
    const { folder } = program;
    const identity = await freePort();
    const services = await freePort();
    issuer = `http://127.0.0.1:${identity}`;
    arguments_ = [
      join(folder, 'main.js'),
      ...['--issuer', issuer, '--services', `127.0.0.1:${services}`],
      ...['--client-id', 'client', '--link-scheme', 'test.scheme'],
      ...['--data', join(folder, 'data'), '--static', 'static'],
    ];
  });

  // splice empties the list as it hands the processes over, so the next test begins with none.
  afterEach(() => started.splice(0).forEach((child) => child.kill('SIGKILL')));
  afterAll(() => program.remove());

  // The "ipc" channel gives the child its process.send, which announces that services are ready.
  // Piped stderr lets a test read the complaint.
  function start(args = arguments_): ChildProcess {
    const child = spawn(process.execPath, args, { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
    started.push(child);
    return child;
  }

  // A refused connection counts as "no" instead of failing, so that until can poll while services
  // start or end.
  const answers = () =>
    fetch(`${issuer}/.well-known/openid-configuration`).then(
      ({ ok }) => ok,
      () => false,
    );

  // Has no limit of its own; the test's timeout ends a wait that is in vain.
  async function until(condition: () => Promise<boolean>): Promise<void> {
    while (!(await condition())) await wait(20);
  }

  async function exitCode(child: ChildProcess): Promise<number | null> {
    // Unlike "exit", "close" comes only after all output has been read.
    const [code] = (await once(child, 'close')) as [number | null];
    return code;
  }

  it('leaves the work to a copy that runs already until that ends on a signal', async () => {
    const first = start();
    await until(answers);
    const second = start();
    // The new copy says that there are services, whoever runs them.
    await once(second, 'message');
    // An exit code of 0 shows that the signal was handled: a process that the signal itself ends
    // has null as its code.
    first.kill('SIGTERM');
    expect(await exitCode(first)).toBe(0);
    await until(answers);
    second.kill('SIGTERM');
    expect(await exitCode(second)).toBe(0);
    expect(await answers()).toBe(false);
  });

  it('tells the copy of another folder from its own, since the application here would not trust that', async () => {
    start();
    await until(answers);
    // Same ports but another data folder, hence another certificate: the child doesn't recognise
    // the running services and gives up.
    const child = start(arguments_.map((value) => value.replace(/\/data$/, '/other')));
    expect(await exitCode(child)).toBe(1);
  });

  it('ends when the process that started it was killed', async () => {
    // The process between has no "ipc" channel to the services and can't pass on a SIGKILL, so
    // they must notice by their changed parent id, which they check once a second.
    const script = `require('node:child_process').spawn(process.execPath, ${JSON.stringify(arguments_)}); setInterval(() => {}, 1000)`;
    const parent = start(['-e', script]);
    await until(answers);
    parent.kill('SIGKILL');
    await until(async () => !(await answers()));
  });

  it('says so when another program has its port', async () => {
    const other = createServer().listen(Number(new URL(issuer).port), '127.0.0.1');
    await once(other, 'listening');
    const child = start();
    other.on('connection', (socket) => socket.destroy());
    let said = '';
    child.stderr?.on('data', (text) => (said += String(text)));
    expect(await exitCode(child)).toBe(1);
    expect(said).toMatch(/another program uses their port/);
    other.close();
  });
});
