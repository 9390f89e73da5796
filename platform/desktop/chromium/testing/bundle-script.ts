import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const folder = fileURLToPath(new URL('..', import.meta.url));

/** Makes a program of its own from TypeScript text that imports from this adapter, for tests that need processes. */
export async function bundleScript(contents: string, name: string): Promise<string> {
  // Inside of the project, so that Node.js finds its packages.
  const outfile = join(folder, '../../../node_modules/.cache/desktop-tests', `${name}-${process.pid}.mjs`);
  await build({
    stdin: { contents, resolveDir: folder, loader: 'ts' },
    outfile,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
  });
  return outfile;
}
