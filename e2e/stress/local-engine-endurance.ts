import { fork } from 'node:child_process';
import { root, run } from '../../scripts/setup.mjs';
import { sampleFiles } from '../bench/sample-files';
import { messageOf, withProgram } from '../program';
import type { EnduranceTotal } from '../programs/operate';

export const MAX_BLOCK_MS = 50;

/**
 * Runs many operations on one engine. Every tenth uses a hostile file, and every twentieth is cancelled. All others
 * have to succeed without blocking the main process. `inputs` are valid documents with at least two pages, used in
 * turn.
 */
export async function endure(count: number, inputs: string[]): Promise<EnduranceTotal> {
  await run('node', ['platform/paxlin/build.mjs']);
  const operate = (program: string) => messageOf(fork(program, [String(count), ...inputs]));
  return (await withProgram('operate', operate)) as EnduranceTotal;
}

/** `node e2e/run.mjs stress/local-engine-endurance [operations]` */
export async function main(operations = '200'): Promise<void> {
  const { text, photos } = sampleFiles(`${root}.local/bench`);
  const result = await endure(Number(operations), [photos, ...Array<string>(7).fill(text)]);
  console.log(
    `${result.done} operations worked beside ${result.hostile} on hostile files and ${result.stopped} stopped ones; ` +
      `the main loop never stood still for more than ${result.longestBlockMs.toFixed(0)} ms.`,
  );
  if (result.longestBlockMs > MAX_BLOCK_MS) process.exitCode = 1;
}
