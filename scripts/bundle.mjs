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
  // Imported here, since the packages may not be installed yet when this file is loaded.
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
    loader: { '.py': 'copy', '.bin': 'copy' },
    sourcemap: true,
    logLevel: 'warning',
    ...options,
  });
}

/** Threads and helper processes of the main process, which loads their built files from its own folder. */
export const hostWorkers = () =>
  readdirSync(join(root, 'host'), { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.worker.ts'))
    .map((file) => join('host', file));

/**
 * Builds programs for tests that start processes or threads, in a new folder from which Node.js finds the packages.
 * @param {string[] | Record<string, string>} entryPoints
 * @param {{ splitting?: boolean }} [options]
 */
export async function bundleForTest(entryPoints, options = {}) {
  const folder = mkdtempSync(join(localFolder('programs'), 'test-'));
  // These scripts find the project's folder through their own location, so they can't be moved into a bundle.
  const external = [join(root, 'scripts/*')];
  await bundle(entryPoints, folder, deploymentDefines('test'), { ...options, external });
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}
