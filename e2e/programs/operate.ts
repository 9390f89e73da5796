// Runs the local engine as the main process does, on valid and hostile documents, and cancels some operations.
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { LocalPdfEngine, isLocalEngineError } from '../../host/local-engine';
import type { LocalOpRequest } from '../../host/local-engine';
import { HOSTILE } from '../../platform/paxlin/fixtures/hostile';
import { root } from '../../scripts/setup.mjs';

export interface EnduranceTotal {
  done: number;
  hostile: number;
  stopped: number;
  longestBlockMs: number;
}

/**
 * `also` holds files that follow the input document; `password` is what qpdf needs to open the
 * result.
 */
type Operation = Pick<LocalOpRequest, 'op' | 'params'> & { also?: string[]; password?: string };

const fixtures = join(root, 'platform/paxlin/fixtures');
const OPERATIONS: Operation[] = [
  { op: 'rotate', params: { pageIndex: -1, amount: 90 } },
  { op: 'delete', params: { pageIndices: [0] } },
  { op: 'split', params: { groups: [[0], [1]] } },
  { op: 'merge', params: {}, also: [join(fixtures, 'form.pdf')] },
  { op: 'flatten', params: {} },
  { op: 'watermark', params: { centerOnPage: true }, also: [join(fixtures, 'logo.png')] },
  { op: 'protect', params: { userPassword: 'user', ownerPassword: 'owner' }, password: 'user' },
];

const [count, ...inputs] = process.argv.slice(2);
const folder = mkdtempSync(join(tmpdir(), 'endurance-'));
const hostileFile = join(folder, 'hostile.pdf');
const engine = new LocalPdfEngine({ allows: async () => true, covers: async () => true });
const total: EnduranceTotal = { done: 0, hostile: 0, stopped: 0, longestBlockMs: 0 };

try {
  // One turn at a time. The first turn that throws ends the program without a total, but the
  // folder is still removed.
  for (let turn = 1; turn <= Number(count); turn++) await operate(turn);
  process.send?.(total);
} finally {
  await engine.dispose();
  rmSync(folder, { recursive: true, force: true });
}

async function operate(turn: number): Promise<void> {
  const { op, params, also = [], password = '' } = pick(OPERATIONS, turn);
  const isHostile = turn % 10 === 0;
  // Turns 5, 25, 45 and so on. They never coincide with the hostile ones, which are multiples of
  // 10.
  const isStopped = turn % 20 === 5;
  // Dividing by 10 takes the entries one after another: turn 10 picks index 1, turn 20 index 2.
  // Each entry is a function that makes the content.
  if (isHostile) writeFileSync(hostileFile, pick(Object.values(HOSTILE), turn / 10)());
  const outputDir = join(folder, String(turn));
  mkdirSync(outputDir);
  const inputPaths = [isHostile ? hostileFile : pick(inputs, turn), ...also];

  const loop = monitorEventLoopDelay({ resolution: 1 });
  loop.enable();
  const running = engine.run({ requestId: String(turn), op, inputPaths, outputDir, params } as LocalOpRequest);
  // Cancels after 0 to 6 ms, for example 5 ms in turn 5 and 4 ms in turn 25, to hit different
  // moments.
  if (isStopped) void wait(turn % 7).then(() => engine.cancel(String(turn)));
  // A rejection becomes a value, so that the delay is recorded for failed operations too.
  const outcome = await running.catch((error: unknown) => error as Error);
  loop.disable();
  // The histogram counts in nanoseconds.
  total.longestBlockMs = Math.max(total.longestBlockMs, loop.max / 1e6);

  // The order matters: a hostile document may succeed or fail, but has to settle. A cancellation
  // that came too late counts as done, and any other error ends the program.
  if (isHostile) total.hostile++;
  else if (isStopped && isLocalEngineError(outcome) && outcome.code === 'LOCAL_CANCELLED') total.stopped++;
  else if (outcome instanceof Error) throw new Error(`Operation ${turn} (${op}) failed`, { cause: outcome });
  else {
    total.done++;
    // Results of a turn that finished despite its cancellation aren't checked. For the others,
    // qpdf's failing exit code rejects and ends the program.
    for (const { path } of isStopped ? [] : outcome.outputs) {
      await promisify(execFile)('qpdf', ['--check', `--password=${password}`, path]);
    }
  }
  rmSync(outputDir, { recursive: true });
}

function pick<T>(list: T[], turn: number): T {
  // Wraps around: with seven operations, turn 7 picks index 0 and turn 8 index 1. An empty list
  // gives index NaN, and so the error below.
  const picked = list[turn % list.length];
  if (picked === undefined) throw new Error('There is nothing to pick from');
  return picked;
}
