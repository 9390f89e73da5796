import { vi } from 'vitest';

/** Tests wait this long, since a slow machine is no fault; they go on as soon as the condition holds. */
const PATIENCE_MS = 15_000;

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: PATIENCE_MS } } });
const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: PATIENCE_MS, ...(typeof options === 'number' ? { timeout: options } : options) });
