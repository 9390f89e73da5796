import { randomUUID } from 'node:crypto';
import { arch, platform, release } from 'node:os';
import type { AnalyticsSessionInfo } from '@orvend/bridge-contract';
import type { BatchSender } from './batch-sender';
import { AnalyticsEventName } from './event-names';
import type { AuthTransitionSink } from './event-sink';
import type { EventQueue } from './event-spool';
import { installedAtFrom } from './install-id';
import { ANALYTICS_FLUSH_INTERVAL_MS, ANALYTICS_MAX_BATCH_SIZE } from './settings';
import { SpoolDelivery } from './spool-delivery';
import type { SpoolRecord } from './spool-records';
import { AnalyticsEventState, toEventContext, toEventTime } from './wire-format';
import type { AnalyticsPrincipal, AnalyticsSource, EventProperties } from './wire-format';

const ANALYTICS_MAX_SPOOL_EVENTS = 1000;
const ANALYTICS_MAX_SPOOL_BYTES = 1024 * 1024;
const ANALYTICS_SPOOL_TTL_MS = 7 * 24 * 60 * 60 * 1000;
/** Node.js fires a timer with a longer delay at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export interface AnalyticsClientDeps {
  /** When false, no event is recorded, but events that wait in the spool are still delivered. */
  enabled: boolean;
  source: AnalyticsSource;
  sessionId: string;
  spool: EventQueue;
  send: BatchSender;
  maxBatchSize?: number;
  /** 0: events wait until the buffer is full. */
  flushIntervalMs?: number;
  maxSpoolEvents?: number;
  maxSpoolBytes?: number;
  spoolTtlMs?: number;
  random?: () => number;
}

/** Records usage events: they wait in memory for a moment, then on disk, and are sent without the caller waiting. */
export class AnalyticsClient implements AuthTransitionSink {
  readonly #maxBatchSize: number;
  readonly #flushIntervalMs: number;
  readonly #delivery: SpoolDelivery;
  #principal: AnalyticsPrincipal | null = null;
  #buffer: SpoolRecord[] = [];
  #flushTimer: NodeJS.Timeout | null = null;

  constructor(private readonly deps: AnalyticsClientDeps) {
    this.#maxBatchSize = Math.max(1, deps.maxBatchSize ?? ANALYTICS_MAX_BATCH_SIZE);
    this.#flushIntervalMs = Math.min(deps.flushIntervalMs ?? ANALYTICS_FLUSH_INTERVAL_MS, LONGEST_TIMER_MS);
    this.#delivery = new SpoolDelivery(deps.spool, deps.send, {
      environmentName: deps.source.environmentName,
      maxBatchSize: this.#maxBatchSize,
      maxEvents: deps.maxSpoolEvents ?? ANALYTICS_MAX_SPOOL_EVENTS,
      maxBytes: deps.maxSpoolBytes ?? ANALYTICS_MAX_SPOOL_BYTES,
      ttlMs: deps.spoolTtlMs ?? ANALYTICS_SPOOL_TTL_MS,
      random: deps.random ?? Math.random,
    });
  }

  get session(): AnalyticsSessionInfo {
    return { sessionId: this.deps.sessionId, installedAt: installedAtFrom(this.deps.source.device) };
  }

  appLaunched(sinceLaunchMs: number): Promise<void> {
    return this.track(AnalyticsEventName.ApplicationLaunched, {
      since_launch_ms: sinceLaunchMs,
      cold_start: true,
      platform: platform(),
      arch: arch(),
      os_release: release(),
    });
  }

  /** Resolves once the event is kept, or, when it fills the buffer, once the delivery it starts has ended. */
  track(
    eventName: AnalyticsEventName,
    context?: string | EventProperties,
    eventState: AnalyticsEventState = AnalyticsEventState.Succeeded,
  ): Promise<void> {
    if (!this.deps.enabled) return Promise.resolve();
    const eventContext = toEventContext(context);
    this.#buffer.push({
      source: this.deps.source,
      event: {
        eventId: randomUUID(),
        eventName,
        eventState,
        eventTime: toEventTime(Date.now()),
        sessionId: this.deps.sessionId,
        ...(eventContext !== undefined && { eventContext }),
        ...(this.#principal && { principal: this.#principal }),
      },
    });
    if (this.#buffer.length >= this.#maxBatchSize) return this.flush();
    this.#scheduleFlush();
    return Promise.resolve();
  }

  setPrincipal(principal: AnalyticsPrincipal | null): void {
    this.#principal = principal;
  }

  /** Delivers everything that waits, on disk and in memory. */
  flush(): Promise<void> {
    this.flushToDiskSync();
    return this.#delivery.deliver();
  }

  /** At quit, events are only written to disk, without a request; the next launch delivers them. */
  flushToDiskSync(): void {
    if (this.#flushTimer) clearTimeout(this.#flushTimer);
    this.#flushTimer = null;
    const records = this.#buffer;
    this.#buffer = [];
    this.deps.spool.append(records);
  }

  #scheduleFlush(): void {
    if (this.#flushTimer || this.#flushIntervalMs <= 0) return;
    this.#flushTimer = setTimeout(() => void this.flush(), this.#flushIntervalMs).unref();
  }
}
