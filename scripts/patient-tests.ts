import { vi } from 'vitest';

/**
 * Tests wait this long for a condition, and go on as soon as it holds. A machine on which everything else runs at the
 * same time is no fault, so no test has a shorter limit of its own.
 */
const PATIENCE_MS = 120_000;
/** Ends a test that hangs. */
const LIMIT_MS = 900_000;

vi.setConfig({ testTimeout: LIMIT_MS, hookTimeout: LIMIT_MS, expect: { poll: { timeout: PATIENCE_MS } } });
const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: PATIENCE_MS, ...(typeof options === 'number' ? { timeout: options } : options) });
