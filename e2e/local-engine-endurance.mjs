// Runs operations in a row on one engine: every tenth on a file made to break it, every twentieth stopped halfway. The
// others have to work, and the main loop has to keep turning.
// node e2e/local-engine-endurance.mjs [operations]
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { deploymentDefines } from '../scripts/deployment.mjs';
import { sampleFiles } from './bench/sample-files.mjs';

export const MAX_BLOCK_MS = 50;

const root = fileURLToPath(new URL('..', import.meta.url));
const logo = join(root, 'platform/paxlin/fixtures/logo.png');

/** @type {{ op: string, params: object, also?: string[], password?: string }[]} */
const OPERATIONS = [
  { op: 'rotate', params: { pageIndex: -1, amount: 90 } },
  { op: 'delete', params: { pageIndices: [0] } },
  { op: 'split', params: { groups: [[0], [1]] } },
  { op: 'merge', params: {}, also: [join(root, 'platform/paxlin/fixtures/form.pdf')] },
  { op: 'flatten', params: {} },
  { op: 'watermark', params: { centerOnPage: true }, also: [logo] },
  { op: 'protect', params: { userPassword: 'user', ownerPassword: 'owner' }, password: 'user' },
];

/**
 * @param {number} count
 * @param {string[]} inputs sound documents of two pages or more, used in turn
 * @returns {Promise<{ done: number, hostile: number, stopped: number, longestBlockMs: number }>}
 */
export async function endure(count, inputs) {
  mkdirSync(join(root, '.local'), { recursive: true });
  const folder = mkdtempSync(join(root, '.local/endurance-'));
  const { LocalPdfEngine, HOSTILE } = await bundleEngine(folder);
  const hostileFile = join(folder, 'hostile.pdf');
  const engine = new LocalPdfEngine({ allows: () => true });
  const total = { done: 0, hostile: 0, stopped: 0, longestBlockMs: 0 };
  try {
    for (let turn = 1; turn <= count; turn++) {
      const { op, params, also = [], password = '' } = pick(OPERATIONS, turn);
      const isHostile = turn % 10 === 0;
      const isStopped = turn % 20 === 5;
      if (isHostile) writeFileSync(hostileFile, pick(Object.values(HOSTILE), turn / 10)());
      const input = isHostile ? hostileFile : pick(inputs, turn);
      const outputDir = join(folder, String(turn));
      mkdirSync(outputDir);

      const loop = monitorEventLoopDelay({ resolution: 1 });
      loop.enable();
      const running = engine.run({ requestId: String(turn), op, inputPaths: [input, ...also], outputDir, params });
      if (isStopped) void wait(turn % 7).then(() => engine.cancel(String(turn)));
      const outcome = await running.catch((/** @type {unknown} */ error) => error);
      loop.disable();
      total.longestBlockMs = Math.max(total.longestBlockMs, loop.max / 1e6);

      if (isHostile) total.hostile++;
      else if (isStopped && outcome.code === 'LOCAL_CANCELLED') total.stopped++;
      else if (outcome instanceof Error) throw new Error(`Operation ${turn} (${op}) failed`, { cause: outcome });
      else total.done++;
      if (!isHostile && !isStopped) {
        for (const { path } of outcome.outputs) {
          await promisify(execFile)('qpdf', ['--check', `--password=${password}`, path]);
        }
      }
      rmSync(outputDir, { recursive: true });
    }
    return total;
  } finally {
    await engine.dispose();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The engine as the application builds it, and the files that are meant to break it.
 * @param {string} folder
 */
async function bundleEngine(folder) {
  await import('../platform/paxlin/build.mjs');
  await build({
    entryPoints: {
      engine: join(root, 'host/local-engine/index.ts'),
      'local-engine.worker': join(root, 'host/local-engine/local-engine.worker.ts'),
      hostile: join(root, 'platform/paxlin/fixtures/hostile.ts'),
    },
    outdir: folder,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    define: deploymentDefines('test'),
    logLevel: 'warning',
  });
  const load = (/** @type {string} */ name) => import(pathToFileURL(join(folder, name)).href);
  return { ...(await load('engine.js')), ...(await load('hostile.js')) };
}

/** @template T @param {T[]} list @param {number} turn @returns {T} */
function pick(list, turn) {
  const picked = list[turn % list.length];
  if (picked === undefined) throw new Error('There is nothing to pick from');
  return picked;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { text, photos } = sampleFiles(join(root, '.local/bench'));
  const result = await endure(Number(process.argv[2] ?? 200), [photos, ...Array(7).fill(text)]);
  console.log(
    `${result.done} operations worked beside ${result.hostile} on hostile files and ${result.stopped} stopped ones; ` +
      `the main loop never stood still for more than ${result.longestBlockMs.toFixed(0)} ms.`,
  );
  if (result.longestBlockMs > MAX_BLOCK_MS) process.exitCode = 1;
}
