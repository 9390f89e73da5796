import type { RequestRegistry } from '../request-registry';

export function registerAppHandlers(registry: RequestRegistry, appVersion: string): void {
  registry.handle('app:version', () => appVersion);
}
