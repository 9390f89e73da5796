import { defineConfig, mergeConfig } from 'vitest/config';
import shared from '../../vitest.config';

/** Settings for drawing the pictures; see `sheets.spec.ts`. */
export default mergeConfig(
  { resolve: shared.resolve ?? {}, define: shared.define ?? {} },
  defineConfig({
    test: {
      include: ['e2e/sheets/**/*.spec.ts'],
      globalSetup: 'e2e/sheets/build.ts',
      testTimeout: 60_000,
      hookTimeout: 60_000,
    },
  }),
);
