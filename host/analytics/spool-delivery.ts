import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { BatchSender } from './batch-sender';
import type { EventQueue } from './event-spool';
import { applyCaps, groupForSending, partitionByEnvironment, recordIds, withoutIds } from './spool-records';
import type { CapOptions, SourceGroup, SpoolRecord } from './spool-records';

export interface DeliveryOptions extends Omit<CapOptions, 'now'> {
  environmentName: string;
  maxBatchSize: number;
  /** Spreads the retries of installations that failed at the same moment; in [0, 1). */
  random: () => number;
}

/** What an attempt means for its records: delivered, to be tried again later, or refused for good. */
type SendOutcome = 'ack' | 'transient' | 'permanent';

/** A steady stream of events must not keep one delivery going without end. */
const MAX_DELIVER_PASSES = 5;
const ANALYTICS_RETRY_BASE_MS = 1000;
const ANALYTICS_RETRY_MAX_MS = 5 * 60_000;

/** Sends the spool's events, one batch at a time; a record is removed only after the ingress has answered for it. */
export class SpoolDelivery {
  #running = false;
  #retryTimer: NodeJS.Timeout | null = null;
  /** Counts the retries since the last delivery without a temporary failure. */
  #retryAttempt = 0;

  constructor(
    private readonly spool: EventQueue,
    private readonly send: BatchSender,
    private readonly options: DeliveryOptions,
  ) {}

  /** Returns at once while another delivery runs: that one finds the new records in its next pass. */
  async deliver(): Promise<void> {
    if (this.#running) return;
    this.#running = true;
    try {
      let pass = 1;
      while ((await this.#deliverOnce()) && pass < MAX_DELIVER_PASSES) pass++;
    } finally {
      this.#running = false;
    }
  }

  /** Answers whether another pass may find more. */
  async #deliverOnce(): Promise<boolean> {
    const records = this.#pruneSpool();
    if (records.length === 0) return false;
    const settled = new Set<string>();
    let outcome: SendOutcome = 'ack';
    for (const group of groupForSending(records, this.options.maxBatchSize)) {
      outcome = await this.#post(group);
      if (outcome === 'transient') break;
      for (const id of recordIds(group.records)) settled.add(id);
    }
    const removed = this.#remove(settled);
    if (outcome === 'transient') {
      this.#scheduleRetry();
      return false;
    }
    this.#retryAttempt = 0;
    return removed;
  }

  #pruneSpool(): SpoolRecord[] {
    const records = this.spool.readAll();
    if (!records) return [];
    const { current, foreign } = partitionByEnvironment(records, this.options.environmentName);
    if (foreign.length > 0) {
      logger.debug('Discarding spooled analytics events from another environment', { count: foreign.length });
    }
    const { kept, droppedExpired, droppedOverflow } = applyCaps(current, { ...this.options, now: Date.now() });
    if (droppedExpired + droppedOverflow > 0) {
      logger.warn('Dropped spooled analytics events', { expired: droppedExpired, overflow: droppedOverflow });
    }
    if (kept.length < records.length) this.spool.replaceAll(kept);
    return kept;
  }

  /** Reads the spool again, since events were added while the batches were being sent. */
  #remove(settled: ReadonlySet<string>): boolean {
    if (settled.size === 0) return true;
    const records = this.spool.readAll();
    return records !== null && this.spool.replaceAll(withoutIds(records, settled));
  }

  async #post({ source, records }: SourceGroup): Promise<SendOutcome> {
    const count = records.length;
    let status: number;
    try {
      status = await this.send({ source, events: records.map(({ event }) => event) });
    } catch (error) {
      logger.debug('Analytics batch failed to send', { count, error: redactedMessage(error) });
      return 'transient';
    }
    const outcome = classifyStatus(status);
    if (outcome === 'ack') logger.debug('Analytics batch sent', { count, status });
    else if (outcome === 'transient') logger.debug('Analytics batch deferred', { count, status });
    else logger.warn('Analytics batch rejected; dropping it', { count, status });
    return outcome;
  }

  #scheduleRetry(): void {
    if (this.#retryTimer) return;
    this.#retryAttempt++;
    this.#retryTimer = setTimeout(
      () => {
        this.#retryTimer = null;
        void this.deliver();
      },
      backoffMs(this.#retryAttempt, this.options.random),
    ).unref();
  }
}

/** A batch that is refused for good is dropped, or it would stand in the way of all others. */
function classifyStatus(status: number): SendOutcome {
  if (status >= 200 && status < 300) return 'ack';
  const askedToWait = status === 408 || status === 429;
  return status >= 400 && status < 500 && !askedToWait ? 'permanent' : 'transient';
}

/** At least half of the window, so that retries never come in a tight loop. */
function backoffMs(attempt: number, random: () => number): number {
  const window = Math.min(ANALYTICS_RETRY_MAX_MS, ANALYTICS_RETRY_BASE_MS * 2 ** (Math.max(1, attempt) - 1));
  return Math.round(window / 2 + random() * (window / 2));
}
