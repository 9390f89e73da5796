import { analytics, parseRendererEvent } from '../analytics';
import { logger } from '../logger';
import { redact } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { isRecord } from '../shapes';

const MAX_LOGGED_NAME = 64;

export function registerAnalyticsHandlers(
  registry: RequestRegistry,
  onboardingStepShown: (stepIndex: number) => void,
): void {
  registry.on('analytics:event', (message) => {
    const event = parseRendererEvent(message);
    if (!event) {
      const name = isRecord(message) ? message.name : undefined;
      logger.warn('Renderer analytics event rejected', {
        name: typeof name === 'string' ? redact(name.slice(0, MAX_LOGGED_NAME)) : typeof name,
      });
      return;
    }
    void analytics().track(event.name, event.properties, event.state);
  });

  registry.handle('analytics:session', () => analytics().session);

  registry.on('onboarding:step', (stepIndex) => {
    if (typeof stepIndex === 'number' && Number.isInteger(stepIndex) && stepIndex >= 0) onboardingStepShown(stepIndex);
  });
}
