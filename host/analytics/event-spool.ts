import { appendFileSync, closeSync, fstatSync, openSync, readFileSync, readSync, rmSync } from 'node:fs';
import { writeFileAtomic } from '../tools/atomic-file';
import { errorCode } from '../tools/error-message';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import { parseRecords, serialiseRecords } from './spool-records';
import type { SpoolRecord } from './spool-records';

export const SPOOL_FILE = 'analytics-spool';

/** No operation throws. */
export interface EventQueue {
  append(records: readonly SpoolRecord[]): void;
  /** The records, oldest first; null when they can't be read at present, which doesn't mean that there are none. */
  readAll(): SpoolRecord[] | null;
  /** Answers whether the queue holds exactly these records afterwards. */
  replaceAll(records: readonly SpoolRecord[]): boolean;
}

/**
 * Events on disk, one a line, until they are delivered. Everything is synchronous: no append can fall between a read
 * and the rewrite that follows it, and a quit has nothing to wait for.
 */
export class EventSpool implements EventQueue {
  /** Takes the place of the file once the disk has refused a write; lost when the process ends. */
  #memory: SpoolRecord[] | null = null;
  #endsWithLine = false;

  constructor(private readonly file: string) {}

  get inMemoryOnly(): boolean {
    return this.#memory !== null;
  }

  append(records: readonly SpoolRecord[]): void {
    if (records.length === 0) return;
    if (this.#memory) {
      this.#memory.push(...records);
      return;
    }
    try {
      const lines = serialiseRecords(records);
      appendFileSync(this.file, this.#endsWithLine || endsWithLine(this.file) ? lines : `\n${lines}`);
      this.#endsWithLine = true;
    } catch (error) {
      this.#memory = [...records];
      logger.warn('Analytics spool is not writable; queueing in memory for this session only', describe(error));
    }
  }

  readAll(): SpoolRecord[] | null {
    if (this.#memory) return [...this.#memory];
    try {
      return parseRecords(readFileSync(this.file, 'utf8'));
    } catch (error) {
      if (isMissing(error)) return [];
      logger.debug('Analytics spool could not be read', describe(error));
      return null;
    }
  }

  replaceAll(records: readonly SpoolRecord[]): boolean {
    if (this.#memory) {
      this.#memory = [...records];
      return true;
    }
    try {
      if (records.length === 0) rmSync(this.file, { force: true });
      else writeFileAtomic(this.file, serialiseRecords(records), { backup: false });
      return true;
    } catch (error) {
      logger.debug('Analytics spool could not be rewritten', describe(error));
      return false;
    }
  }
}

/** A process that was killed while it wrote leaves half a line, which would swallow the next record. */
function endsWithLine(path: string): boolean {
  try {
    const file = openSync(path, 'r');
    try {
      const { size } = fstatSync(file);
      const last = Buffer.alloc(1);
      return size === 0 || (readSync(file, last, 0, 1, size - 1) === 1 && last.toString() === '\n');
    } finally {
      closeSync(file);
    }
  } catch (error) {
    return isMissing(error);
  }
}

const isMissing = (error: unknown): boolean => errorCode(error) === 'ENOENT';

const describe = (error: unknown): { error: string } => ({ error: redactedMessage(error) });
