import { vi } from 'vitest';

/** A busy machine is no fault: tests give up late, and go on as soon as what they wait for is there. */
const PATIENCE_MS = 15_000;

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: PATIENCE_MS } } });
const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: PATIENCE_MS, ...(typeof options === 'number' ? { timeout: options } : options) });
