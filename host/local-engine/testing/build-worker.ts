import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const fromHere = (path: string): string => fileURLToPath(new URL(path, import.meta.url));

/**
 * The worker as the application's build makes it, in a folder that finds the installed packages, with the scripted
 * library beside it.
 */
export async function buildWorker(): Promise<{ folder: string; remove: () => void }> {
  const parent = fromHere('../../../.local');
  mkdirSync(parent, { recursive: true });
  const folder = mkdtempSync(`${parent}/worker-`);
  await build({
    entryPoints: {
      'local-engine.worker': fromHere('../local-engine.worker.ts'),
      'paxlin.es': fromHere('scripted-library.ts'),
    },
    outdir: folder,
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    logLevel: 'warning',
  });
  writeFileSync(`${folder}/paxlin_engine.wasm`, '');
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}
