import { afterEach, describe, expect, it, vi } from 'vitest';
import { DEPLOYMENT } from '../tools/deployment';
import { logger } from '../tools/logger';
import {
  CURRENT_SETTINGS_SCHEMA_VERSION,
  SETTINGS_MIGRATIONS,
  getSettingsFileVersion,
  runSettingsMigrations,
} from './settings-migrations';

afterEach(() => vi.restoreAllMocks());

const step = (from: number, content: Record<string, unknown>): Record<string, unknown> => {
  const migration = SETTINGS_MIGRATIONS.find((candidate) => candidate.from === from);
  const { schemaVersion, ...result } = { ...migration?.migrate({ schemaVersion: from, ...content }) };
  expect(schemaVersion).toBe(from + 1);
  return result;
};

it('reads a missing or invalid version as the oldest', () => {
  const versions = [2, 99, undefined, 'two', 1.5, 0, -3].map((schemaVersion) =>
    getSettingsFileVersion({ schemaVersion }),
  );
  expect(versions).toEqual([2, 99, 1, 1, 1, 1, 1]);
});

it('takes every version to the current one, without a stall and without changing what it was given', () => {
  const warn = vi.spyOn(logger, 'warn');
  for (let version = 1; version < CURRENT_SETTINGS_SCHEMA_VERSION; version++) {
    const content = Object.freeze({ schemaVersion: version, sourceFolder: '/in', profiles: [], other: 1 });
    const { content: result, migrated } = runSettingsMigrations(content);
    expect(migrated).toBe(true);
    expect(result).toMatchObject({ schemaVersion: 12, sourceFolder: '/in', other: 1 });
    expect('profiles' in result).toBe(version > 6);
  }
  expect(warn).not.toHaveBeenCalled();
});

it('hands back the very same content when no step applies', () => {
  for (const content of [{ schemaVersion: 12 }, { schemaVersion: 109, nested: { unknown: true } }]) {
    const result = runSettingsMigrations(content);
    expect(result.content).toBe(content);
    expect(result.migrated).toBe(false);
  }
});

it('reports a chain that stalls', () => {
  const warn = vi.spyOn(logger, 'warn').mockImplementation(() => undefined);
  const result = runSettingsMigrations({ schemaVersion: 1 }, [
    { from: 1, migrate: (content) => ({ ...content, a: 1 }) },
  ]);
  expect(result).toEqual({ content: { schemaVersion: 1, a: 1 }, migrated: true });
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('stalled'), { reached: 1, expected: 12 });
});

describe('the steps', () => {
  const address = 'https://api.example.com/idp/platform';
  it.each<[number, Record<string, unknown>, Record<string, unknown>]>([
    [2, { watchFolders: 'x' }, { watchFolders: [] }],
    [3, { theme: 'dark' }, { theme: 'system', backgroundMode: true }],
    [4, { theme: 'dark' }, { theme: 'dark', executionMode: 'cloud' }],
    [5, { executionMode: 'cloud' }, { executionMode: 'hybrid' }],
    [5, { executionMode: 'local' }, { executionMode: 'local' }],
    [5, {}, { executionMode: 'hybrid' }],
    [
      6,
      { profiles: [{}], activeProfileId: 'a', onboardingCompleted: true, executionMode: 'local' },
      { authEnvironment: 'production', onboardingCompleted: false, executionMode: 'local' },
    ],
    [
      7,
      { authEnvironment: 'development', prodApiBaseUrl: address, devApiBaseUrl: 'https://dev.example.com' },
      { apiBaseUrl: address },
    ],
    ...['', 'http://api.example.com', 'https://user:pass@api.example.com', 'not a url', 7].map(
      (prodApiBaseUrl): [number, Record<string, unknown>, Record<string, unknown>] => [
        7,
        { prodApiBaseUrl },
        { apiBaseUrl: DEPLOYMENT.apiBaseUrl },
      ],
    ),
    [8, { executionMode: 'local' }, { executionMode: 'hybrid' }],
    [9, {}, { notifyOnAutomaticRuns: true }],
    [9, { notifyOnAutomaticRuns: false }, { notifyOnAutomaticRuns: false }],
    [9, { notifyOnAutomaticRuns: 'yes' }, { notifyOnAutomaticRuns: true }],
  ])('from %i: %j', (from, content, expected) => {
    expect(step(from, content)).toEqual(expected);
  });

  it('give stored failures and skips the reason that follows from them', () => {
    const reasonsOf = (result: unknown): unknown => {
      const { runHistory } = step(10, { runHistory: [{ id: 'a', fileResults: [result] }] });
      return runHistory;
    };
    const entry = (result: unknown): unknown => [{ id: 'a', fileResults: [result] }];
    const timeout = { kind: 'local_timeout' };
    for (const [before, after] of [
      [{ skip: {} }, { skip: { reasonId: 'format-not-supported' } }],
      [{ skip: { reasonId: null } }, { skip: { reasonId: null } }],
      [{ failure: timeout }, { failure: { ...timeout, reasonId: 'ostrel-timeout' } }],
      [
        { failure: { ...timeout, reasonId: 'wrong-password' } },
        { failure: { ...timeout, reasonId: 'wrong-password' } },
      ],
      [{ failure: { kind: 'cloud_api' } }, { failure: { kind: 'cloud_api' } }],
      [{ saved: true }, { saved: true }],
    ]) {
      expect(reasonsOf(before)).toEqual(entry(after));
    }
  });

  it('count the unfinished files of a run', () => {
    const names = (count: number): string[] => Array.from({ length: count }, (_, n) => `${n}.pdf`);
    const cases: [unknown, unknown][] = [
      [{ fileNames: names(640) }, { fileNames: names(640), count: 640 }],
      [
        { fileNames: names(500), count: 640.7 },
        { fileNames: names(500), count: 640 },
      ],
      [
        { fileNames: ['a', 7, 'b'], count: 1, more: 1 },
        { fileNames: ['a', 'b'], count: 2 },
      ],
      ['nonsense', undefined],
      [{ count: 3 }, undefined],
      [{ fileNames: [], count: 0 }, undefined],
    ];
    const { runHistory } = step(11, {
      runHistory: [{ id: 0 }, ...cases.map(([unfinishedFiles]) => ({ unfinishedFiles }))],
    });
    expect(runHistory).toStrictEqual([
      { id: 0 },
      ...cases.map(([, counted]) => (counted ? { unfinishedFiles: counted } : {})),
    ]);
  });

  it('let malformed history pass', () => {
    for (const runHistory of ['nonsense', [null, 7, { fileResults: [null, 'x'] }, { fileResults: 'x' }]]) {
      expect(runSettingsMigrations({ schemaVersion: 10, runHistory }).content).toEqual({
        schemaVersion: 12,
        runHistory,
      });
    }
  });
});
