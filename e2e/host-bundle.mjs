import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { deploymentDefines } from '../scripts/deployment.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Bundles modules of the main process for a script that runs them alone. Packages stay outside, so the file belongs
 * somewhere below the repository.
 * @param {string[]} modules paths in `host/`
 * @param {string} outfile
 */
export async function bundleHost(modules, outfile) {
  await build({
    stdin: {
      contents: modules.map((name) => `export * from './${name}';`).join('\n'),
      resolveDir: join(root, 'host'),
      loader: 'ts',
    },
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    tsconfig: join(root, 'tsconfig.node.json'),
    define: deploymentDefines('test'),
    logLevel: 'warning',
  });
}
