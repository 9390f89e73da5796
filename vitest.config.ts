import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
// Threads and services load the built PDF library, so tests would otherwise prove an earlier one.
import './platform/paxlin/build.mjs';
import tsconfig from './tsconfig.base.json' with { type: 'json' };
import { deploymentDefines } from './scripts/deployment.mjs';
import failuresLast from './scripts/failures-last.mjs';

const alias = Object.fromEntries(
  Object.entries(tsconfig.compilerOptions.paths).map(([name, [file]]) => [
    name,
    fileURLToPath(new URL(file ?? '', import.meta.url)),
  ]),
);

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
    setupFiles: ['scripts/patient-tests.ts'],
    reporters: ['default', failuresLast],
  },
});
