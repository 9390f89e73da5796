import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { logger } from '../logger';
import { redact, redactedMessage } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { isRecord } from '../shapes';

const MAX_MESSAGE_LENGTH = 2000;
/** Counted in characters of the text. */
export const MAX_RUN_LOG_BYTES = 5 * 1024 * 1024;

export function registerLogHandlers(registry: RequestRegistry, dataFolder: string): void {
  registry.handle('log:line', (line) => {
    const { level, message, data } = isRecord(line) ? line : {};
    logger[levelOf(level)](`[renderer] ${cleanMessage(message)}`, scrubLogData(data));
  });

  registry.handle('log:write-run', async (run) => {
    const { id, content } = isRecord(run) ? run : {};
    const safeId = textOf(id).replace(/[^A-Za-z0-9-]/g, '');
    if (!safeId) return '';
    const folder = join(dataFolder, 'run-logs');
    const file = join(folder, `${safeId}.log`);
    try {
      await mkdir(folder, { recursive: true });
      await writeFile(file, textOf(content).slice(0, MAX_RUN_LOG_BYTES));
      return file;
    } catch (error) {
      // A run is recorded with or without its log.
      logger.warn('log:write-run failed', { error: redactedMessage(error) });
      return '';
    }
  });
}

const levelOf = (level: unknown): 'debug' | 'info' | 'warn' | 'error' =>
  level === 'debug' || level === 'warn' || level === 'error' ? level : 'info';

const textOf = (value: unknown): string =>
  value === undefined || value === null ? '' : typeof value === 'string' ? value : JSON.stringify(value);

/** Cut before it is redacted: a huge message costs no more than a long one. */
function cleanMessage(message: unknown): string {
  // eslint-disable-next-line no-control-regex
  const oneLine = textOf(message).replace(/[\x00-\x1f\x7f]/g, ' ');
  return redact(oneLine.slice(0, MAX_MESSAGE_LENGTH));
}

const scrubLogData = (data: unknown): unknown =>
  isRecord(data) && typeof data.stack === 'string' ? { ...data, stack: redact(data.stack) } : data;
