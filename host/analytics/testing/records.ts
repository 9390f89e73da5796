/*
 * Builds complete spool records for tests, so that a test names only the members it depends on.
 */
import type { SpoolRecord } from '../spool-records';
import type { AnalyticsEvent, AnalyticsSource } from '../wire-format';

const SOURCE: AnalyticsSource = {
  environmentName: 'dev',
  product: 'Orvend',
  productVersion: '0.1.9',
  device: '019e1234-5678-7abc-8def-0123456789ab',
};

export const source = (given: Partial<AnalyticsSource> = {}): AnalyticsSource => ({ ...SOURCE, ...given });

/**
 * The default time is the present, so a test of ages must pass its own `eventTime`.
 */
export const record = (
  eventId: string,
  from: Partial<AnalyticsSource> = {},
  event: Partial<AnalyticsEvent> = {},
): SpoolRecord => ({
  source: source(from),
  event: {
    eventId,
    eventName: 'Run',
    eventState: 2,
    eventTime: new Date().toISOString(),
    sessionId: 'an-earlier-launch',
    ...event,
  },
});
