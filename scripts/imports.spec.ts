/*
 * Writes a small project into a temporary folder, with just the files and imports that the table
 * names, and runs dependency-cruiser over it with the real configuration. The table is first
 * gathered into one text per file, then written to disk, then checked in a single run. The
 * report's invalid dependencies are turned into the same "file import" strings as the table's
 * rows, so that the two can be compared directly.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, mkdirSync, writeFileSync } from 'fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import * as z from 'zod';
import { useTempFolder } from '../host/testing/temp-folder';
import tsconfig from '../tsconfig.base.json' with { type: 'json' };

/**
 * Import names with the paths they stand for; the test creates a file at the first path of each
 * alias it uses.
 */
const aliases: Record<string, string[]> = tsconfig.compilerOptions.paths;
const inProject = (path: string): string => fileURLToPath(new URL(`../${path}`, import.meta.url));

/** One example for each import that ARCHITECTURE.md forbids: the importing file, and what it may not import. */
const forbidden = [
  ['libs/workflow/utils/index.ts', '@orvend/shared-utils', 'a rule that uses the framework'],
  ['libs/workflow/utils/index.ts', 'fs', 'a rule that reads files'],
  ['libs/workflow/utils/index.ts', '../../core/utils/tool-catalog/tool-catalog', "past a neighbour's index.ts"],
  ['libs/core/utils/index.ts', '@orvend/workflow-utils', 'a circle of rules'],
  ['libs/settings/data-access/index.ts', '@orvend/history-data-access', 'a circle of stores'],
  ['libs/history/data-access/index.ts', '../../history/feature/index', 'a store that knows its page'],
  ['libs/history/feature/index.ts', '@orvend/workflow-feature', 'a page of another area'],
  ['libs/workflow/ui/index.ts', '@orvend/workflow-data-access', 'a component that knows a store'],
  ['libs/shared/ui/index.ts', '@orvend/workflow-ui', 'shared components that know an area'],
  ['apps/orvend-wizard/src/main.ts', '../../../libs/settings/feature/account/initials', "past a page's index.ts"],
  ['apps/orvend-wizard/src/main.ts', '../../../host/tools/logger', 'a page that runs code of the main process'],
  ['host/app.ts', '@orvend/core-utils', 'a main process that runs code of the page'],
  ['host/app.ts', '@orvend/bridge-contract', 'running code between the two processes'],
  ['host/app.ts', '@orvend/platform-desktop-chromium', 'the desktop adapter outside of main.ts'],
  ['host/app.ts', './auth/auth-manager', "past a module's index.ts"],
  ['host/app.ts', './requests/app-requests', 'request handlers outside of the registry'],
  ['host/auth/index.ts', '../cloud/index', "a circle of the main process's modules"],
  ['host/tools/logger.ts', '../files/path-guard', 'a tool that knows the rooms that use it'],
  ['platform/cloud/documents/reading/letters/words.ts', '../tables/tables', 'letters that know of tables'],
  ['platform/cloud/documents/redaction/left-words.ts', '../methods/redact', "a room that knows the steps' methods"],
  ['platform/desktop/index.ts', '../../host/tools/logger', 'a platform that knows the application'],
  ['platform/paxlin/src/index.ts', '@orvend/platform-tools', 'the PDF library, a package of its own'],
  ['platform/cloud/main.ts', '../../host/tools/logger', 'services that share code with the application'],
  ['platform/tools/one.ts', './other', 'a circle'],
  ['platform/tools/other.ts', './one', 'a circle'],
] as const;

/**
 * Parsing throws when the report has another shape, so a changed output format can't pass for a
 * result.
 */
const report = z.object({
  modules: z.array(
    z.object({ source: z.string(), dependencies: z.array(z.object({ module: z.string(), valid: z.boolean() })) }),
  ),
});
const inFolder = useTempFolder();

it('refuses every import that the map forbids', () => {
  copyFileSync(inProject('tsconfig.base.json'), inFolder('tsconfig.base.json'));
  // Keyed by path, since a file may stand in several rows: host/app.ts collects five imports in
  // one text.
  const texts = new Map<string, string>();
  for (const [file, source] of forbidden) {
    // A relative import is resolved from its importer: './auth/auth-manager' in host/app.ts gives
    // host/auth/auth-manager.ts. A name without an alias gives undefined, and no file is made for
    // it.
    const imported = source.startsWith('.') ? join(dirname(file), `${source}.ts`) : aliases[source]?.[0];
    // Text gathered so far must survive: platform/tools/one.ts already imports './other' when the
    // next row names it as a target, and emptying it would break the circle. The join also
    // normalizes the path, so that a target and an importer share one key.
    if (imported) texts.set(join(imported), texts.get(join(imported)) ?? '');
    texts.set(file, `${texts.get(file) ?? ''}import '${source}';\n`);
  }
  for (const [file, text] of texts) {
    mkdirSync(dirname(inFolder(file)), { recursive: true });
    // The export gives even a file that is merely imported some content.
    writeFileSync(inFolder(file), `${text}export const name = 1;\n`);
  }

  const program = inProject('node_modules/.bin/depcruise');
  // The configuration comes from the project, but '.' is the temporary folder, so the reported
  // paths are relative to it and match the table's.
  const options = ['--config', inProject('.dependency-cruiser.mjs'), '--output-type', 'json', '.'];
  const { modules } = report.parse(
    JSON.parse(spawnSync(program, options, { cwd: inFolder(), encoding: 'utf8' }).stdout),
  );
  // Here module is the import as the file spells it, not the resolved path, which is why it can be
  // compared with the table's second column.
  const refused = modules.flatMap(({ source, dependencies }) =>
    dependencies.filter(({ valid }) => !valid).map(({ module }) => `${source} ${module}`),
  );
  // Order and further refusals don't matter; a row fails the test only when its own import was let
  // through.
  expect(refused).toEqual(expect.arrayContaining(forbidden.map(([file, source]) => `${file} ${source}`)));
});
