import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { AnalyticsClient } from './analytics-client';
import { batchSender } from './batch-sender';
import { EventSpool, SPOOL_FILE } from './event-spool';
import { getInstallId } from './install-id';
import {
  ANALYTICS_FLUSH_INTERVAL_MS,
  ANALYTICS_MAX_BATCH_SIZE,
  ANALYTICS_PRODUCT,
  isAnalyticsDisabled,
  positiveIntFromEnv,
  resolveAnalyticsUrl,
  resolveEnvironment,
} from './settings';

export interface ApplicationFacts {
  dataFolder: string;
  version: string;
  packaged: boolean;
}

let application: ApplicationFacts | null = null;
let client: AnalyticsClient | null = null;

/** Must be called before the first event is raised. */
export function configureAnalytics(facts: ApplicationFacts): void {
  application = facts;
}

/** The one client of this process, built when it is first asked for. */
export const analytics = (): AnalyticsClient => (client ??= buildClient());

/** Delivers what earlier launches left behind, without waiting for it. */
export const drainAnalyticsSpool = (): void => void analytics().flush();

/** At quit, events are written to disk and not sent, so that the quit doesn't wait for the network. */
export const flushAnalyticsToDisk = (): void => analytics().flushToDiskSync();

function buildClient(): AnalyticsClient {
  const { dataFolder, version, packaged } = application ?? { dataFolder: null, version: '', packaged: false };
  const environmentName = resolveEnvironment(packaged);
  return new AnalyticsClient({
    // Without a data folder there is no installation that could be credited with an event.
    enabled: dataFolder !== null && !isAnalyticsDisabled(),
    source: {
      environmentName,
      product: ANALYTICS_PRODUCT,
      productVersion: version || '0.0.0-unknown',
      device: dataFolder === null ? 'unknown' : getInstallId(dataFolder),
    },
    sessionId: randomUUID(),
    spool: new EventSpool(dataFolder === null ? '' : join(dataFolder, SPOOL_FILE)),
    send: batchSender(resolveAnalyticsUrl(environmentName)),
    maxBatchSize: positiveIntFromEnv('OSTREL_ANALYTICS_BATCH_SIZE', ANALYTICS_MAX_BATCH_SIZE),
    flushIntervalMs: positiveIntFromEnv('OSTREL_ANALYTICS_FLUSH_MS', ANALYTICS_FLUSH_INTERVAL_MS),
  });
}
