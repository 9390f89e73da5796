import * as z from 'zod';
import { readJson } from '../tools/read-json';
import type { AnalyticsEvent, AnalyticsSource } from './wire-format';

/** One event as it waits on disk, under the version and deployment it was raised in. */
export interface SpoolRecord {
  source: AnalyticsSource;
  event: AnalyticsEvent;
}

export interface SourceGroup {
  source: AnalyticsSource;
  records: SpoolRecord[];
}

export interface CapOptions {
  maxEvents: number;
  maxBytes: number;
  /** Events older than this many milliseconds are dropped. */
  ttlMs: number;
  now: number;
}

export interface CapResult {
  kept: SpoolRecord[];
  droppedExpired: number;
  droppedOverflow: number;
}

const Text = z.string();
/** Checks only what delivery needs: members that a later version has added are sent along. */
const UsableRecord = z.object({
  source: z.object({ environmentName: Text, productVersion: Text }),
  event: z.object({ eventId: Text, eventName: Text }),
});
const StoredRecord = z.custom<SpoolRecord>((value) => UsableRecord.safeParse(value).success);

export const serialiseRecord = (record: SpoolRecord): string => `${JSON.stringify(record)}\n`;

export const serialiseRecords = (records: readonly SpoolRecord[]): string => records.map(serialiseRecord).join('');

/** Skips what can't be used, such as the last line of a process that was killed while it wrote. */
export const parseRecords = (contents: string): SpoolRecord[] =>
  contents.split('\n').flatMap((line) => readJson(line, StoredRecord) ?? []);

export function partitionByEnvironment(
  records: readonly SpoolRecord[],
  environmentName: string,
): { current: SpoolRecord[]; foreign: SpoolRecord[] } {
  const isCurrent = ({ source }: SpoolRecord): boolean => source.environmentName === environmentName;
  return { current: records.filter(isCurrent), foreign: records.filter((record) => !isCurrent(record)) };
}

/** Where there are too many records, the oldest are dropped. */
export function applyCaps(records: readonly SpoolRecord[], caps: CapOptions): CapResult {
  // An event whose time can't be read is never dropped for its age.
  const fresh = records.filter(({ event }) => !(caps.now - Date.parse(event.eventTime) > caps.ttlMs));
  const kept: SpoolRecord[] = [];
  let bytes = 0;
  for (const record of fresh.toReversed()) {
    if (kept.length >= caps.maxEvents) break;
    const size = Buffer.byteLength(serialiseRecord(record));
    // A smaller record further back may still fit.
    if (bytes + size > caps.maxBytes) continue;
    bytes += size;
    kept.push(record);
  }
  return {
    kept: kept.reverse(),
    droppedExpired: records.length - fresh.length,
    droppedOverflow: fresh.length - kept.length,
  };
}

/** A batch has one source; batches come in the order in which their sources first appear. */
export function groupForSending(records: readonly SpoolRecord[], maxBatchSize: number): SourceGroup[] {
  const bySource = new Map<string, SourceGroup>();
  for (const record of records) {
    const { environmentName, product, productVersion, device } = record.source;
    const key = [environmentName, product, productVersion, device].join('\0');
    const group = bySource.get(key);
    if (group) group.records.push(record);
    else bySource.set(key, { source: record.source, records: [record] });
  }
  return [...bySource.values()].flatMap((group) => slices(group, Math.max(1, maxBatchSize)));
}

const slices = ({ source, records }: SourceGroup, size: number): SourceGroup[] =>
  Array.from({ length: Math.ceil(records.length / size) }, (_, index) => ({
    source,
    records: records.slice(index * size, (index + 1) * size),
  }));

export const recordIds = (records: readonly SpoolRecord[]): Set<string> =>
  new Set(records.map(({ event }) => event.eventId));

export const withoutIds = (records: readonly SpoolRecord[], ids: ReadonlySet<string>): SpoolRecord[] =>
  records.filter(({ event }) => !ids.has(event.eventId));
