/*
 * Connects the page's analytics and onboarding messages to the host. An event is tracked only when
 * it parses; otherwise it is logged and dropped, and the page hears nothing of it. A step index
 * goes on to the callback.
 */
import * as z from 'zod';
import { analytics, parseRendererEvent } from '../analytics';
import { logger } from '../tools/logger';
import { redact } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';

const MAX_LOGGED_NAME = 64;

const named = z.object({ name: z.unknown() });
const stepIndexOnScreen = z.int().min(0);

export function registerAnalyticsHandlers(
  registry: RequestRegistry,
  onboardingStepShown: (stepIndex: number) => void,
): void {
  registry.on('analytics:event', (message) => {
    const event = parseRendererEvent(message);
    if (!event) {
      // Anything but a text is logged by its type alone: a name of 42 gives "number", a message
      // without a name "undefined".
      const name = named.safeParse(message).data?.name;
      logger.warn('Renderer analytics event rejected', {
        name: typeof name === 'string' ? redact(name.slice(0, MAX_LOGGED_NAME)) : typeof name,
      });
      return;
    }
    void analytics().track(event.name, event.properties, event.state);
  });

  registry.handle('analytics:session', () => analytics().session);

  registry.on('onboarding:step', (argument) => {
    const { data: stepIndex } = stepIndexOnScreen.safeParse(argument);
    // Compared with undefined because 0, the first valid index, is falsy.
    if (stepIndex !== undefined) onboardingStepShown(stepIndex);
  });
}
