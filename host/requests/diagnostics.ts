/*
 * Builds a plain-text diagnostics report and writes it to the chosen path. The report joins the
 * environment, a settings summary, the engine's state and two log files. Each part is reduced or
 * redacted on its own before the join, and nothing goes over the finished text again, so a new
 * part has to do this itself.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { arch, platform, release } from 'node:os';
import * as z from 'zod';
import { dependencies, version } from '../../package.json';
import { inSlices } from '../tools/in-slices';
import { logger } from '../tools/logger';
import { redact, redactHome, redactedMessage } from '../secrets/redact';

interface SettingsReader {
  getAll(): Readonly<Record<string, unknown>>;
}

/**
 * Colons aren't allowed in file names on every system, so they and the dot become hyphens:
 * 00:00:00.000Z turns into 00-00-00-000Z.
 */
export function defaultDiagnosticsFileName(now = new Date()): string {
  return `ostrel-orvend-diagnostics-${now.toISOString().replace(/[:.]/g, '-')}.txt`;
}

/** Answers the path, or null when nothing could be written. */
export async function writeDiagnostics(
  settings: SettingsReader,
  targetPath: string,
  engine: object | null,
  pageEngine: string | null = null,
): Promise<string | null> {
  try {
    // The report is complete before the target is opened, so a failure while collecting leaves an
    // existing file as it was. Such a failure is answered with null too.
    await writeFile(targetPath, await collectDiagnostics(settings, engine, pageEngine));
    return targetPath;
  } catch (error) {
    logger.error('diagnostics export failed', { error: redactedMessage(error) });
    return null;
  }
}

export async function collectDiagnostics(
  settings: SettingsReader,
  engine: object | null,
  pageEngine: string | null,
): Promise<string> {
  const logPath = logger.getLogPath();
  const [log, olderLog] = await Promise.all([readLogFile(logPath), readLogFile(`${logPath}.old`)]);
  const stored = settings.getAll();
  // The tests find a section by its heading and the blank line after it, so both belong to the
  // format.
  return [
    '=== Ostrel Orvend — Diagnostics ===',
    '',
    '--- Environment ---',
    toText(describeEnvironment(pageEngine)),
    '',
    '--- Settings summary (secrets excluded) ---',
    toText(summarizeSettings(stored)),
    '',
    '--- Local execution engine ---',
    toText({
      executionMode: executionModeOf(stored),
      sdkPackageVersion: dependencies['@orvend/paxlin'],
      engine: engine ?? '(engine not initialised)',
    }),
    '',
    `--- Log (${redactHome(logPath)}) ---`,
    log,
    '',
    '--- Previous log (.old) ---',
    olderLog,
    '',
  ].join('\n');
}

/**
 * JSON leaves out undefined fields, so a setting that was never stored, such as schemaVersion, has
 * no line.
 */
const toText = (record: object): string => JSON.stringify(record, null, 2);

async function readLogFile(path: string): Promise<string> {
  // A log that doesn't exist yet or can't be read must not stop the report.
  const text = await readFile(path, 'utf8').catch(() => null);
  if (text === null) return '(none)';
  const redacted: string[] = [];
  // Slices end between lines, so nothing within a line is cut in two before it is redacted.
  for await (const lines of inSlices(text.split('\n'))) redacted.push(redact(lines.join('\n')));
  return redacted.join('\n');
}

const describeEnvironment = (pageEngine: string | null): object => ({
  appVersion: version,
  platform: platform(),
  arch: arch(),
  osRelease: release(),
  // The desktop layer is part of this application, so it has no version of its own.
  desktopShell: '(n/a)',
  node: process.versions.node,
  pageEngine: pageEngine ?? '(n/a)',
  generatedAt: new Date().toISOString(),
  logLevel: logger.getMinLevel(),
});

/** The assistant's settings of earlier versions, which named a model. */
const formerAssistant = z.object({ model: z.unknown() });

/**
 * Names each field it takes, so a setting that isn't listed stays out of the report. Of a list
 * only the length is shown, with 0 for a value that is no list.
 */
function summarizeSettings(stored: Readonly<Record<string, unknown>>): object {
  const folder = (value: unknown): string => (typeof value === 'string' ? redactHome(value) : '');
  const count = (value: unknown): number => (Array.isArray(value) ? value.length : 0);
  const { schemaVersion, apiBaseUrl, onboardingCompleted, sourceFolder, destFolder, assistant } = stored;
  return {
    schemaVersion,
    apiBaseUrl: typeof apiBaseUrl === 'string' ? redactUrlUserinfo(apiBaseUrl) : '',
    onboardingCompleted,
    executionMode: executionModeOf(stored),
    sourceFolder: folder(sourceFolder),
    destFolder: folder(destFolder),
    assistantModel: formerAssistant.safeParse(assistant).data?.model ?? null,
    counts: {
      savedWorkflows: count(stored['savedWorkflows']),
      runHistory: count(stored['runHistory']),
      assistantConversations: count(stored['assistantConversations']),
    },
  };
}

/**
 * Only a missing or null mode is replaced; another stored value is shown as it is.
 */
const executionModeOf = (stored: Readonly<Record<string, unknown>>): unknown => stored['executionMode'] ?? 'hybrid';

/**
 * Takes the "me:pw@" before the host out of a URL. A URL without it is returned as written, since
 * href could change its form, for instance by adding a slash.
 */
function redactUrlUserinfo(text: string): string {
  const url = URL.canParse(text) ? new URL(text) : null;
  if (!url || !(url.username || url.password)) return text;
  url.username = '';
  url.password = '';
  return url.href;
}
