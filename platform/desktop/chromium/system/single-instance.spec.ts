/*
 * Starts a bundled program as real processes that share one folder of claims, and reads from their
 * output whether each became the running instance or handed its arguments over. The first test
 * lets launches race and kills the winner; the second starts a launch while the running instance
 * is quitting.
 */
import type { ChildProcess } from 'node:child_process';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { bundleForTest } from '../../../../scripts/bundle.mjs';

const root = mkdtempSync(join(tmpdir(), 'single-instance-'));
let program: Awaited<ReturnType<typeof bundleForTest>>;
// Longer than a socket's address may be.
const claims = join(root, 'a folder with a long name '.repeat(5).trim(), 'claims');
const running: ChildProcess[] = [];

beforeAll(async () => {
  program = await bundleForTest(['platform/desktop/chromium/testing/programs/single-instance.ts']);
});
afterAll(() => {
  for (const child of running) child.kill('SIGKILL');
  rmSync(root, { recursive: true });
  program.remove();
});

function launch(name: string) {
  const script = join(program.folder, 'single-instance.js');
  const child = spawn(process.execPath, [script, claims, name], { stdio: ['ignore', 'pipe', 'inherit'] });
  running.push(child);
  let output = '';
  const decided = new Promise<boolean>((resolve) => {
    child.stdout.on('data', (chunk) => {
      // A line may arrive in pieces, so the whole output is searched each time; only the first
      // decision counts.
      output += String(chunk);
      const decision = /^(first|handed over)$/m.exec(output);
      if (decision) resolve(decision[1] === 'first');
    });
  });
  return { child, decided, output: () => output };
}

describe('SingleInstance', () => {
  it('has one winner among many launches at once, also after the last one was killed', async () => {
    for (let round = 0; round < 4; round++) {
      const launches = Array.from({ length: 12 }, (_, index) => launch(`launch-${round}-${index}`));
      const results = await Promise.all(launches.map(({ decided }) => decided));
      expect(results.filter(Boolean), `round ${round}`).toHaveLength(1);
      const winner = launches[results.indexOf(true)]!;
      // The winner's output may reach this process later than the decisions of the others, hence
      // the polling for 11 lines.
      await expect.poll(() => winner.output().match(/got launch/g)).toHaveLength(launches.length - 1);
      // A killed process can't clean up, so its claim stays behind and the next round has to get
      // past it.
      winner.child.kill('SIGKILL');
      await once(winner.child, 'exit');
    }
  });

  it('lets a launch wait for an instance that is quitting, and then take its place', async () => {
    const first = launch('one');
    expect(await first.decided).toBe(true);
    const end = once(first.child, 'exit');
    first.child.kill('SIGTERM');
    // Gives the signal time to arrive; a launch before that could still hand its arguments over.
    await new Promise((resolve) => setTimeout(resolve, 100));
    const next = launch('two');
    expect(await next.decided).toBe(true);
    // Code 0 shows that the first one ended by itself; a process ended by the signal would have
    // none.
    expect((await end)[0]).toBe(0);
    expect(first.output()).not.toContain('two');
  });
});
