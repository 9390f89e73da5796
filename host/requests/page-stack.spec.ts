/*
 * Builds a small module with a source map, lets it fail in a separate process and checks that its
 * stack is translated back to the source.
 */
import { build } from 'esbuild';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { withSourceFiles } from './page-stack';

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'orvend-stack-'))));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('names the source files of a page that was built with maps, and leaves other stacks alone', async () => {
  // Makes Node load the built `main.js` as an ES module.
  writeFileSync(join(folder, 'package.json'), '{"type":"module"}');
  const source = join(folder, 'fails.ts');
  writeFileSync(source, 'interface Unused {}\n\nexport function fails(): never {\n  throw new Error("Sorry");\n}\n');
  await build({
    entryPoints: [source],
    outfile: join(folder, 'main.js'),
    sourcemap: true,
    minify: true,
    format: 'esm',
  });
  // Runs in another process, since the test runner already puts source files into stacks.
  const script = `import('./main.js').then(({ fails }) => fails()).catch(({ stack }) => console.log(stack))`;
  const stack = execFileSync(process.execPath, ['-e', script], { cwd: folder, encoding: 'utf8' });
  const built = /main\.js:\d+:\d+/.exec(stack)?.[0] ?? '';
  // The built position is put behind a web address, as in a page. `other.js` has no map in the
  // folder, so its line must stay.
  const inPage = `Error: Sorry\n    at e (https://page.example/${built})\n    at https://page.example/other.js:1:2`;

  expect(withSourceFiles(inPage, folder)).toBe(
    'Error: Sorry\n    at e (fails.ts:4:9)\n    at https://page.example/other.js:1:2',
  );
});
