import { execFileSync } from 'node:child_process';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';

/** The application's page, and the pages that show its components. */
const ENTRIES = {
  application: 'apps/orvend-wizard/src/testing/sheets.ts',
  kit: 'libs/shared/ui/kit/main.ts',
  builder: 'libs/workflow/ui/kit/main.ts',
};

declare module 'vitest' {
  export interface ProvidedContext {
    sheets: string;
  }
}

/** Builds these pages in the folder of the pictures, and not in `dist/`, which others may be using. */
export default function build(project: TestProject): void {
  const folder = process.env['SHEETS'] ?? join(tmpdir(), 'orvend-sheets');
  project.provide('sheets', folder);
  for (const [name, entry] of Object.entries(ENTRIES)) {
    // Type-checks only the files for the pictures, so that unfinished changes elsewhere don't matter.
    const options = ['--no-progress', '--ts-config', 'e2e/sheets/tsconfig.json', '--browser', entry];
    const command = ['ng', 'build', ...options, '--output-path', join(folder, name)];
    execFileSync('npx', command, { stdio: ['ignore', 'ignore', 'inherit'] });
  }
}
