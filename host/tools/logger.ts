import { appendFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';

const LEVEL_ORDER: Record<LogLevel, number> = { debug: 10, info: 20, warn: 30, error: 40 };
const LOG_FILE = 'orvend.log';
const MAX_LOG_SIZE = 5 * 1024 * 1024;
const FLUSH_INTERVAL_MS = 1000;
const FLUSH_THRESHOLD_BYTES = 64 * 1024;

/** Never waits for the disk and never fails its caller. It redacts nothing: callers pass free text through `redact`. */
export class Log {
  #minLevel: LogLevel;
  #file: string | null = null;
  #lines: string[] = [];
  #bufferedBytes = 0;
  #fileBytes: number | null = null;
  #timer: NodeJS.Timeout | null = null;
  #flushing = false;

  constructor(environment: NodeJS.ProcessEnv) {
    this.#minLevel = resolveMinLevel(environment);
  }

  /** Says where the log belongs; lines logged before are kept until then. */
  open(dataFolder: string): void {
    this.#file = join(dataFolder, LOG_FILE);
    if (this.#lines.length > 0) this.#armTimer();
  }

  debug(message: string, data?: unknown): void {
    this.#write('debug', message, data);
  }

  info(message: string, data?: unknown): void {
    this.#write('info', message, data);
  }

  warn(message: string, data?: unknown): void {
    this.#write('warn', message, data);
  }

  error(message: string, data?: unknown): void {
    this.#write('error', message, data);
  }

  getLogPath(): string {
    return this.#file ?? LOG_FILE;
  }

  getMinLevel(): LogLevel {
    return this.#minLevel;
  }

  setMinLevel(level: LogLevel): void {
    this.#minLevel = level;
  }

  /** What was logged until now stays beside the new file, in place of what stood there. */
  beginAnew(): void {
    if (this.#file) this.#rotateAbove(0, this.#file);
  }

  async flush(): Promise<void> {
    if (!this.#file || this.#flushing || this.#lines.length === 0) return;
    this.#flushing = true;
    this.#rotateAbove(MAX_LOG_SIZE, this.#file);
    const file = await open(this.#file, 'a').catch(ignore);
    // Taken only now, so that a quit while the file was being opened still finds the lines in the buffer.
    const chunk = this.#takeBuffer();
    await file
      ?.appendFile(chunk)
      .then(() => this.#countWritten(chunk))
      .catch(ignore);
    await file?.close().catch(ignore);
    this.#flushing = false;
    if (this.#lines.length > 0) this.#armTimer();
  }

  /** For the quit: writes before it returns. */
  flushSync(): void {
    if (!this.#file || this.#lines.length === 0) return;
    this.#rotateAbove(MAX_LOG_SIZE, this.#file);
    const chunk = this.#takeBuffer();
    try {
      appendFileSync(this.#file, chunk);
      this.#countWritten(chunk);
    } catch {
      // As in `ignore`.
    }
  }

  #write(level: LogLevel, message: string, data: unknown): void {
    if (LEVEL_ORDER[level] < LEVEL_ORDER[this.#minLevel]) return;
    const line = `${serialise({ timestamp: new Date().toISOString(), level, message }, data)}\n`;
    this.#lines.push(line);
    this.#bufferedBytes += Buffer.byteLength(line);
    if (this.#bufferedBytes >= FLUSH_THRESHOLD_BYTES) void this.flush();
    else this.#armTimer();
  }

  #armTimer(): void {
    if (this.#timer || !this.#file) return;
    this.#timer = setTimeout(() => {
      this.#timer = null;
      void this.flush();
    }, FLUSH_INTERVAL_MS).unref();
  }

  #takeBuffer(): string {
    const chunk = this.#lines.join('');
    this.#lines = [];
    this.#bufferedBytes = 0;
    return chunk;
  }

  #countWritten(chunk: string): void {
    this.#fileBytes = (this.#fileBytes ?? 0) + Buffer.byteLength(chunk);
  }

  #rotateAbove(limit: number, file: string): void {
    try {
      // The size is asked once and then counted along.
      this.#fileBytes ??= statSync(file, { throwIfNoEntry: false })?.size ?? 0;
      if (this.#fileBytes <= limit) return;
      rmSync(`${file}.old`, { force: true });
      renameSync(file, `${file}.old`);
      this.#fileBytes = 0;
    } catch {
      // Tried again before the next append.
    }
  }
}

/** A full or missing disk costs lines, not memory and not the application. */
const ignore = (): undefined => undefined;

function serialise(line: { timestamp: string; level: LogLevel; message: string }, data: unknown): string {
  if (data === undefined) return JSON.stringify(line);
  try {
    return JSON.stringify({ ...line, data });
  } catch (error) {
    return JSON.stringify({ ...line, data: `(not serialisable: ${String(error)})` });
  }
}

function resolveMinLevel(environment: NodeJS.ProcessEnv): LogLevel {
  const wanted = environment['OSTREL_LOG_LEVEL']?.toLowerCase();
  if (isLogLevel(wanted)) return wanted;
  return environment['NODE_ENV'] === 'development' ? 'debug' : 'info';
}

const isLogLevel = (text: string | undefined): text is LogLevel =>
  text !== undefined && Object.hasOwn(LEVEL_ORDER, text);

export const logger = new Log(process.env);
