import { afterAll, beforeAll } from 'vitest';
import { startServices } from './application';

/** Keeps the cloud services running for all tests of a file. Comes first, so that they end last. */
export function useServices(...extra: string[]): void {
  let services: Awaited<ReturnType<typeof startServices>>;
  beforeAll(async () => {
    services = await startServices(...extra);
  });
  afterAll(() => services.stop());
}
