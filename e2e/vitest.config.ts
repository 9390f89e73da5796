import { defineConfig, mergeConfig } from 'vitest/config';
import TestProgress from '../scripts/test-progress.mjs';
import shared from '../vitest.config';

/** Runs the tests of the whole application one by one, since the local services have fixed ports. */
export default mergeConfig(
  { resolve: shared.resolve ?? {}, define: shared.define ?? {} },
  defineConfig({
    test: {
      include: ['e2e/app/**/*.spec.ts'],
      fileParallelism: false,
      globalSetup: ['e2e/session.ts'],
      setupFiles: ['scripts/patient-tests.ts'],
      reporters: ['default', new TestProgress()],
    },
  }),
);
