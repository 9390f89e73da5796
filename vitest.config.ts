import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { BaseSequencer } from 'vitest/node';
import type { TestSpecification } from 'vitest/node';
// Threads and services load the built PDF library, so tests would otherwise prove an earlier one.
import './platform/paxlin/build.mjs';
import tsconfig from './tsconfig.base.json' with { type: 'json' };
import { deploymentDefines } from './scripts/deployment.mjs';
import TestProgress from './scripts/test-progress.mjs';

const alias = Object.fromEntries(
  Object.entries(tsconfig.compilerOptions.paths).map(([name, [file]]) => [
    name,
    fileURLToPath(new URL(file ?? '', import.meta.url)),
  ]),
);

/** The document steps' cases take minutes, so they begin first; what is left then fills the other cores. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification): boolean => moduleId.endsWith('-cases.spec.ts');
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

// Everything that runs without a page; components and stores are tested by `ng test`.
export default defineConfig({
  resolve: { alias },
  define: deploymentDefines('test'),
  test: {
    environment: 'node',
    include: [
      'host/**/*.spec.ts',
      'platform/**/*.spec.ts',
      'scripts/**/*.spec.ts',
      'e2e/contract/**/*.spec.ts',
      'libs/{core,workflow,history,settings,onboarding,assistant}/utils/**/*.spec.ts',
    ],
    sequence: { sequencer: LongestFirst },
    // Each of these cases may open an office program.
    maxConcurrency: 2,
    setupFiles: ['scripts/patient-tests.ts'],
    reporters: ['default', new TestProgress()],
  },
});
