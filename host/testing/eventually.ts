import { vi } from 'vitest';

/** Waits until a check passes; far longer than it should take, since the machine may be busy with other tests. */
export const eventually = (check: () => void): Promise<void> => vi.waitFor(check, { interval: 20 });
