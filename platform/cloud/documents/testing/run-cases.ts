/*
 * Turns a list of method cases into vitest tests that share one MethodRunner, built before the
 * first case and closed after the last. For a case, runIn writes the source document into a
 * temporary folder of its own, sends the request through the runner, and then either expects a
 * refusal or hands the result to the judge in the case. Separate folders are what let the cases
 * run at the same time.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import assert from 'node:assert/strict';
import { afterAll, beforeAll, it } from 'vitest';
import { buildMethodProcess } from '../../testing/build-method-process';
import { MethodRunner } from '../processes/method-runner';
import type { MethodCase } from './method-cases';

interface CaseRunner {
  /** Raises what is wrong with the result. */
  run(entry: MethodCase): Promise<void>;
  close(): Promise<void>;
}

/** Ends a method that hangs; many run at once, maybe on a busy machine. */
const LIMIT_MS = 600_000;

export async function startCases(): Promise<CaseRunner> {
  const program = await buildMethodProcess();
  const runner = new MethodRunner(program.entry);
  return {
    run: async (entry) => {
      const folder = await mkdtemp(join(tmpdir(), 'method-case-'));
      try {
        await runIn(folder, runner, entry);
      } finally {
        // Waits until runIn has settled, pass or fail, since its judge may still need result files
        // from this folder.
        await rm(folder, { recursive: true });
      }
    },
    close: async () => {
      await runner.close();
      await program.remove();
    },
  };
}

export function testCases(cases: readonly MethodCase[]): void {
  let runner: CaseRunner;
  beforeAll(async () => {
    runner = await startCases();
  });
  // Has to be a function: runner is unassigned until beforeAll is done.
  afterAll(() => runner.close());
  it.concurrent.for(cases)('$method: $name', (entry) => runner.run(entry));
}

async function runIn(folder: string, runner: MethodRunner, entry: MethodCase): Promise<void> {
  const { method, params = {}, fileName = 'document.pdf', judge, judgeData, refusal } = entry;
  const source = await entry.document();
  const path = join(folder, 'source');
  await writeFile(path, source);
  const request = { method, params, files: [{ path, name: fileName, size: source.length }], folder, limitMs: LIMIT_MS };
  const control = { signal: new AbortController().signal, onProgress: () => undefined };
  // Ends without calling a judge; a run that succeeds here fails the test.
  if (refusal) {
    await assert.rejects(runner.run(request, control), refusal);
    return;
  }
  const result = await runner.run(request, control);
  if ('data' in result) await judgeData?.(result.data);
  else {
    const files = result.files.map(async (file) => ({ name: file.name, bytes: await readFile(file.path) }));
    await judge?.(await Promise.all(files), source);
  }
}
