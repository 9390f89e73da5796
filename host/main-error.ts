import { AnalyticsEventName, analytics } from './analytics';
import { logger } from './logger';
import { buildErrorContext } from './redact';

/** What analytics groups errors by: never the name of a class, which a build may shorten differently each time. */
export const errorTypeOf = (error: unknown): string => (error instanceof Error ? error.name || 'Error' : typeof error);

/** The one road for an error that nothing else handled; its message and stack go to the log alone. */
export function reportMainError(source: string, error: unknown, headline: string, version: string): void {
  logger.error(headline, buildErrorContext(error, { source, version, platform: process.platform }));
  void analytics().track(AnalyticsEventName.MainProcessErrored, { source, error_type: errorTypeOf(error) });
}
