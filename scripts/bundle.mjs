import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { deploymentDefines } from './deployment.mjs';
import { localFolder, root } from './setup.mjs';

/**
 * Makes programs for Node.js of TypeScript files; packages stay outside.
 * @param {string[] | Record<string, string>} entryPoints paths below the project's folder, or such paths by name
 * @param {string} outdir
 * @param {Record<string, string>} define
 * @param {Omit<import('esbuild').BuildOptions, 'entryPoints'>} [options]
 */
export async function bundle(entryPoints, outdir, define, options = {}) {
  // A fresh machine gets the packages only after this file was loaded.
  const { build } = await import('esbuild');
  await build({
    absWorkingDir: root,
    entryPoints,
    outdir,
    define,
    entryNames: '[name]',
    bundle: true,
    platform: 'node',
    format: 'esm',
    target: 'node20',
    packages: 'external',
    tsconfig: 'tsconfig.node.json',
    sourcemap: true,
    logLevel: 'warning',
    ...options,
  });
}

/** What runs in threads and processes of its own looks for its file beside the main process's code. */
export const hostWorkers = () =>
  readdirSync(join(root, 'host'), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.worker.ts'))
    .map((file) => join('host', file));

/**
 * The same for tests that need processes or threads of their own. The folder is theirs, and lies where Node.js finds
 * the packages.
 * @param {string[] | Record<string, string>} entryPoints
 * @param {{ splitting?: boolean }} [options]
 */
export async function bundleForTest(entryPoints, options = {}) {
  const folder = mkdtempSync(join(localFolder('programs'), 'test-'));
  // These scripts know the project's folder by their own place.
  const external = [join(root, 'scripts/*')];
  await bundle(entryPoints, folder, deploymentDefines('test'), { ...options, external });
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}
