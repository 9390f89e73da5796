import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { withSourceFiles } from './page-stack';
import { redact, redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { ArgumentOf, SchemaOf } from './argument';
import { readFields } from './argument';

const MAX_MESSAGE_LENGTH = 2000;
/** Counted in characters, not in bytes. */
export const MAX_RUN_LOG_BYTES = 5 * 1024 * 1024;

/** The log accepts every value; those that are no text are written as JSON. */
const text = z.unknown().optional().transform(textOf);
const logLine = z.object({
  level: z.enum(['debug', 'info', 'warn', 'error']).catch('info'),
  message: text,
  data: z.unknown().optional(),
}) satisfies SchemaOf<ArgumentOf<'log:line'>>;
const runLog = z.object({
  id: text,
  content: text,
  from: z.number().catch(0),
}) satisfies SchemaOf<ArgumentOf<'log:write-run'>>;

export function registerLogHandlers(registry: RequestRegistry, dataFolder: string, pageFolder: string): void {
  registry.handle('log:line', (argument) => {
    const { level, message, data } = readFields(logLine, argument);
    logger[level](`[renderer] ${cleanMessage(message)}`, scrubLogData(data, pageFolder));
  });

  registry.handle('log:write-run', async (argument) => {
    const { id, content, from } = readFields(runLog, argument);
    const safeId = id.replace(/[^A-Za-z0-9-]/g, '');
    if (!safeId) return '';
    const folder = join(dataFolder, 'run-logs');
    const file = join(folder, `${safeId}.log`);
    try {
      await mkdir(folder, { recursive: true });
      await writeFile(file, content.slice(0, Math.max(0, MAX_RUN_LOG_BYTES - from)), { flag: from > 0 ? 'a' : 'w' });
      return file;
    } catch (error) {
      // The run still gets its entry in History, only without a log.
      logger.warn('log:write-run failed', { error: redactedMessage(error) });
      return '';
    }
  });
}

function textOf(value: unknown): string {
  if (value === undefined || value === null) return '';
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** Shortens a message before redacting it, so that a huge one doesn't take long. */
function cleanMessage(message: string): string {
  // eslint-disable-next-line no-control-regex
  const oneLine = message.replace(/[\x00-\x1f\x7f]/g, ' ');
  return redact(oneLine.slice(0, MAX_MESSAGE_LENGTH));
}

/** The data came from the page as JSON, so it can be turned into JSON again. */
function scrubLogData(data: unknown, pageFolder: string): unknown {
  if (data === undefined) return undefined;
  return JSON.parse(
    JSON.stringify(data, (name, member: unknown) => {
      if (typeof member !== 'string') return member;
      return redact(name === 'stack' ? withSourceFiles(member, pageFolder) : member);
    }),
  );
}
