import { DEPLOYMENT } from './deployment';
import { logger } from './logger';
import { isRecord } from './shapes';

/** The page starts from the same number; the two must agree. */
export const CURRENT_SETTINGS_SCHEMA_VERSION = 12;

/** How many file names a run's unfinished set may hold; the page holds the same number. */
export const UNFINISHED_FILE_LIMIT = 500;

export type SettingsContent = Readonly<Record<string, unknown>>;

/** Takes content of version `from` to the next one. It accepts any content: a failing step would spoil the load. */
export interface SettingsMigration {
  from: number;
  migrate(content: SettingsContent): SettingsContent;
}

export const SETTINGS_MIGRATIONS: readonly SettingsMigration[] = [
  // Versions 1 and 2 describe the same content.
  step(1, (content) => content),
  step(2, (content) => ({ ...content, watchFolders: [] })),
  step(3, (content) => ({ ...content, backgroundMode: true, theme: 'system' })),
  step(4, (content) => ({ ...content, executionMode: 'cloud' })),
  step(5, (content) => ({ ...content, executionMode: content['executionMode'] === 'local' ? 'local' : 'hybrid' })),
  // Signing in replaced the stored credential profiles, so every install goes through the setup again.
  step(6, (content) => ({
    ...without(content, 'profiles', 'activeProfileId'),
    authEnvironment: 'production',
    onboardingCompleted: false,
  })),
  // Nothing checks the address later, and the access token goes to it.
  step(7, (content) => ({
    ...without(content, 'authEnvironment', 'prodApiBaseUrl', 'devApiBaseUrl'),
    apiBaseUrl: isCleanHttpsUrl(content['prodApiBaseUrl']) ? content['prodApiBaseUrl'] : DEPLOYMENT.apiBaseUrl,
  })),
  step(8, (content) => ({ ...content, executionMode: 'hybrid' })),
  step(9, (content) => ({ ...content, notifyOnAutomaticRuns: content['notifyOnAutomaticRuns'] !== false })),
  step(10, (content) => withRunHistory(content, backfillRunReasons)),
  step(11, (content) => withRunHistory(content, boundUnfinishedFiles)),
];

/** A missing or invalid version reads as the oldest, so that the whole chain runs. */
export function getSettingsFileVersion(content: SettingsContent): number {
  const version = content['schemaVersion'];
  return typeof version === 'number' && Number.isInteger(version) && version >= 1 ? version : 1;
}

/** Without a step that applies, the very same content comes back. */
export function runSettingsMigrations(
  content: SettingsContent,
  chain: readonly SettingsMigration[] = SETTINGS_MIGRATIONS,
): { content: SettingsContent; migrated: boolean } {
  let current = content;
  let migrated = false;
  for (const { from, migrate } of chain) {
    if (getSettingsFileVersion(current) !== from) continue;
    current = migrate(current);
    migrated = true;
  }
  const reached = getSettingsFileVersion(current);
  if (migrated && reached !== CURRENT_SETTINGS_SCHEMA_VERSION) {
    logger.warn('settings migration chain stalled before the current version', {
      reached,
      expected: CURRENT_SETTINGS_SCHEMA_VERSION,
    });
  }
  return { content: current, migrated };
}

/** An absolute https address without user name and password. */
export function isCleanHttpsUrl(text: unknown): boolean {
  if (typeof text !== 'string' || !URL.canParse(text)) return false;
  const { protocol, username, password } = new URL(text);
  return protocol === 'https:' && !username && !password;
}

function step(from: number, change: (content: SettingsContent) => SettingsContent): SettingsMigration {
  return { from, migrate: (content) => ({ ...change(content), schemaVersion: from + 1 }) };
}

function without(content: SettingsContent, ...keys: string[]): SettingsContent {
  return Object.fromEntries(Object.entries(content).filter(([key]) => !keys.includes(key)));
}

function withRunHistory(
  content: SettingsContent,
  change: (entry: Record<string, unknown>) => unknown,
): SettingsContent {
  const { runHistory } = content;
  if (!Array.isArray(runHistory)) return content;
  return { ...content, runHistory: runHistory.map((entry: unknown) => (isRecord(entry) ? change(entry) : entry)) };
}

/** The failure kinds from which alone the reason follows; any other failure stays without one. */
const UNAMBIGUOUS_FAILURE_REASONS = new Map<unknown, string>([['local_timeout', 'ostrel-timeout']]);
const SKIP_REASON = 'format-not-supported';

function backfillRunReasons(entry: Record<string, unknown>): unknown {
  const { fileResults } = entry;
  if (!Array.isArray(fileResults)) return entry;
  return {
    ...entry,
    fileResults: fileResults.map((result: unknown) => (isRecord(result) ? backfillFileResult(result) : result)),
  };
}

function backfillFileResult(result: Record<string, unknown>): unknown {
  const { skip, failure } = result;
  if (isRecord(skip) && !('reasonId' in skip)) return { ...result, skip: { ...skip, reasonId: SKIP_REASON } };
  if (!isRecord(failure) || 'reasonId' in failure) return result;
  const reasonId = UNAMBIGUOUS_FAILURE_REASONS.get(failure['kind']);
  return reasonId ? { ...result, failure: { ...failure, reasonId } } : result;
}

function boundUnfinishedFiles(entry: Record<string, unknown>): unknown {
  if (!('unfinishedFiles' in entry)) return entry;
  const { unfinishedFiles, ...rest } = entry;
  const bounded = boundUnfinishedRecord(unfinishedFiles);
  return bounded ? { ...entry, unfinishedFiles: bounded } : rest;
}

function boundUnfinishedRecord(value: unknown): { fileNames: string[]; count: number } | null {
  if (!isRecord(value) || !Array.isArray(value['fileNames'])) return null;
  const fileNames = value['fileNames']
    .filter((name: unknown): name is string => typeof name === 'string')
    .slice(0, UNFINISHED_FILE_LIMIT);
  if (fileNames.length === 0) return null;
  const { count } = value;
  const stored = typeof count === 'number' && Number.isFinite(count) ? Math.floor(count) : 0;
  return { fileNames, count: Math.max(stored, fileNames.length) };
}
