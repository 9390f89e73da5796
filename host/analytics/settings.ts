import { DEPLOYMENT } from '../tools/deployment';
import type { AnalyticsEnvironment } from './wire-format';

export const ANALYTICS_PRODUCT = 'Orvend';
/** The most events in one request, and in memory before they are written to the spool. */
export const ANALYTICS_MAX_BATCH_SIZE = 50;
/** The longest that an event waits in memory. */
export const ANALYTICS_FLUSH_INTERVAL_MS = 10_000;

/** Switches off recording in this process; events that an earlier process has stored are still delivered. */
export function isAnalyticsDisabled(): boolean {
  const { OSTREL_ANALYTICS_DISABLED, OSTREL_ANALYTICS_FORCE, NODE_ENV } = process.env;
  return OSTREL_ANALYTICS_DISABLED === '1' || (NODE_ENV === 'test' && OSTREL_ANALYTICS_FORCE !== '1');
}

export function resolveEnvironment(packaged: boolean): AnalyticsEnvironment {
  const forced = process.env['OSTREL_ANALYTICS_ENV']?.trim();
  if (forced === 'dev' || forced === 'prod') return forced;
  return packaged && process.env.NODE_ENV !== 'development' ? 'prod' : 'dev';
}

export const resolveAnalyticsUrl = (environment: AnalyticsEnvironment): string =>
  process.env['OSTREL_ANALYTICS_URL']?.trim() || DEPLOYMENT.usageEvents[environment];

/** A mistyped value gives the fallback, so that only a plain "0" switches something off. */
export function positiveIntFromEnv(name: string, fallback: number): number {
  const text = process.env[name]?.trim() ?? '';
  return /^\d+$/.test(text) ? Number(text) : fallback;
}
