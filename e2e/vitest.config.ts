import { defineConfig, mergeConfig } from 'vitest/config';
import shared from '../vitest.config';

/** The whole application, one window at a time: the local deployment has fixed ports. */
export default mergeConfig(
  { resolve: shared.resolve ?? {}, define: shared.define ?? {} },
  defineConfig({
    test: {
      include: ['e2e/app/**/*.spec.ts'],
      fileParallelism: false,
      testTimeout: 120_000,
      hookTimeout: 120_000,
      expect: { poll: { timeout: 20_000 } },
    },
  }),
);
