import { AnalyticsEventName, analytics } from './analytics';
import { logger } from './tools/logger';
import { buildErrorContext } from './secrets/redact';

/** The type of an error for analytics. The class's own name won't do, since each build may shorten it differently. */
export const errorTypeOf = (error: unknown): string => (error instanceof Error ? error.name || 'Error' : typeof error);

/** Reports an error that nothing else has handled; its message and stack go only to the log. */
export function reportMainError(source: string, error: unknown, headline: string, version: string): void {
  logger.error(headline, buildErrorContext(error, { source, version, platform: process.platform }));
  void analytics().track(AnalyticsEventName.MainProcessErrored, { source, error_type: errorTypeOf(error) });
}
