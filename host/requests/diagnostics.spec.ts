/*
 * Tests the diagnostics report by writing it to a temporary folder and reading the file back. One
 * helper exports with given settings, the other cuts a section out of the text so that it can be
 * compared as data.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { beforeEach, expect, it } from 'vitest';
import { defaultDiagnosticsFileName, writeDiagnostics } from './diagnostics';
import { logger } from '../tools/logger';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
beforeEach(() => logger.open(at()));

async function exported(settings: Record<string, unknown>, engine: object | null = null): Promise<string> {
  const target = at('diagnostics.txt');
  expect(await writeDiagnostics({ getAll: () => settings }, target, engine)).toBe(target);
  return readFileSync(target, 'utf8');
}

/**
 * Takes what stands between the heading and the next blank line. This works because the indented
 * JSON has no blank lines of its own.
 */
const section = (text: string, heading: string): unknown =>
  JSON.parse(text.split(`--- ${heading} ---\n`)[1]?.split('\n\n')[0] ?? '');

it('summarises the settings without what they hold', async () => {
  const text = await exported({
    schemaVersion: 12,
    apiBaseUrl: 'https://me:pw@api.example.com/idp',
    onboardingCompleted: true,
    sourceFolder: `${homedir()}/in`,
    destFolder: 7,
    savedWorkflows: [{ name: 'Private workflow' }],
    runHistory: [{}, {}],
    assistantConversations: [{ text: 'private words' }],
    profiles: [],
    activeProfileId: 'a',
    assistant: { model: 'm-1', apiKey: 'x' },
  });
  // A folder that is the number 7 becomes an empty text, a missing execution mode becomes
  // "hybrid", and lists shrink to their lengths. A field added to the summary has to be added here
  // too, or the comparison fails.
  expect(section(text, 'Settings summary (secrets excluded)')).toEqual({
    schemaVersion: 12,
    apiBaseUrl: 'https://api.example.com/idp',
    onboardingCompleted: true,
    executionMode: 'hybrid',
    sourceFolder: '~/in',
    destFolder: '',
    assistantModel: 'm-1',
    counts: { savedWorkflows: 1, runHistory: 2, assistantConversations: 1 },
  });
  // Searches the whole report, not just the summary, so a leak into another section fails as well.
  expect(text).not.toMatch(/private|profile|pw@/i);
});

it('carries the environment, the engine and both logs, redacted', async () => {
  logger.warn(`could not open ${homedir()}/x with token=abc`);
  // The report reads the log from disk, so the warning must be written out first.
  logger.flushSync();
  const engine = { available: true, sdkVersion: '1.2.3', opsCompleted: 5, crashCount: 1, timeoutCount: 2 };
  const text = await exported({ executionMode: 'local' }, engine);
  expect(text.startsWith('=== Ostrel Orvend — Diagnostics ===\n\n--- Environment ---\n{\n  "appVersion": ')).toBe(true);
  expect(section(text, 'Local execution engine')).toMatchObject({ executionMode: 'local', engine });
  expect(text).toContain('could not open ~/x with token=[REDACTED]');
  expect(text).not.toContain(homedir());
  expect(text.endsWith('--- Previous log (.old) ---\n(none)\n')).toBe(true);
});

it('answers null when the file can’t be written', async () => {
  // The folder "missing" doesn't exist, so the write fails, and the failure arrives as null
  // instead of an exception.
  expect(await writeDiagnostics({ getAll: () => ({}) }, at('missing', 'x.txt'), null)).toBeNull();
});

it('suggests a name with the time', () => {
  // A fixed time makes the name predictable.
  const name = defaultDiagnosticsFileName(new Date('2026-01-01T00:00:00Z'));
  expect(name).toBe('ostrel-orvend-diagnostics-2026-01-01T00-00-00-000Z.txt');
});
