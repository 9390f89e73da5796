import * as z from 'zod';
import { DEFAULT_API_BASE_URL } from '../auth';
import { logger } from '../tools/logger';

/** The page has a copy of this number that must agree. */
export const CURRENT_SETTINGS_SCHEMA_VERSION = 12;

export type SettingsContent = Readonly<Record<string, unknown>>;

/** Turns settings of version `from` into the next version. Accepts any content, since an error ends the migration. */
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
  // The access token is sent to this address, and nothing checks it later.
  step(7, (content) => ({
    ...without(content, 'authEnvironment', 'prodApiBaseUrl', 'devApiBaseUrl'),
    apiBaseUrl: isCleanHttpsUrl(content['prodApiBaseUrl']) ? content['prodApiBaseUrl'] : DEFAULT_API_BASE_URL,
  })),
  step(8, (content) => ({ ...content, executionMode: 'hybrid' })),
  step(9, (content) => ({ ...content, notifyOnAutomaticRuns: content['notifyOnAutomaticRuns'] !== false })),
  step(10, (content) => withRunHistory(content, backfillRunReasons)),
  step(11, (content) => withRunHistory(content, countUnfinishedFiles)),
];

/** A missing or invalid version reads as the oldest, so that the whole chain runs. */
export function getSettingsFileVersion(content: SettingsContent): number {
  const version = content['schemaVersion'];
  return typeof version === 'number' && Number.isInteger(version) && version >= 1 ? version : 1;
}

/** Answers the same object when no migration applies. */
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

function withRunHistory(content: SettingsContent, change: (entry: unknown) => unknown): SettingsContent {
  const { runHistory } = content;
  return Array.isArray(runHistory) ? { ...content, runHistory: runHistory.map(change) } : content;
}

const runWithFiles = z.looseObject({ fileResults: z.array(z.unknown()) });
/** Matches only records without a reason, since an existing one is kept. */
const unexplained = z.looseObject({ reasonId: z.never().optional() });
const unexplainedSkip = z.looseObject({ skip: unexplained });
/** A time-out is the only kind of failure that tells the reason by itself. */
const unexplainedTimeout = z.looseObject({ failure: unexplained.extend({ kind: z.literal('local_timeout') }) });

function backfillRunReasons(entry: unknown): unknown {
  const { data: run } = runWithFiles.safeParse(entry);
  return run ? { ...run, fileResults: run.fileResults.map(backfillFileResult) } : entry;
}

function backfillFileResult(result: unknown): unknown {
  const { data: skipped } = unexplainedSkip.safeParse(result);
  if (skipped) return { ...skipped, skip: { ...skipped.skip, reasonId: 'format-not-supported' } };
  const { data: timedOut } = unexplainedTimeout.safeParse(result);
  return timedOut ? { ...timedOut, failure: { ...timedOut.failure, reasonId: 'ostrel-timeout' } } : result;
}

const runWithUnfinished = z.looseObject({ unfinishedFiles: z.unknown() });
const unfinishedSet = z.object({ fileNames: z.array(z.unknown()), count: z.number().catch(0) });

function countUnfinishedFiles(entry: unknown): unknown {
  const { data: run } = runWithUnfinished.safeParse(entry);
  if (!run) return entry;
  const { unfinishedFiles, ...rest } = run;
  const { fileNames = [], count = 0 } = unfinishedSet.safeParse(unfinishedFiles).data ?? {};
  const names = fileNames.filter((name) => typeof name === 'string');
  if (names.length === 0) return rest;
  return { ...rest, unfinishedFiles: { fileNames: names, count: Math.max(Math.floor(count), names.length) } };
}
