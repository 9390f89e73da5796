/*
 * Tests the cleaning of passwords from History, logs and damaged settings, with real files in a
 * temporary folder. Each test first fills a store whose keys are available, then makes a second
 * one over the same folder to play the next launch. The key store may be locked at that point,
 * which separates the part of the cleaning that happens at once from the part that waits.
 */
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { expect, it, vi } from 'vitest';
import { cleanOldLogs } from './old-logs';
import { SettingsStore } from './settings-store';
import { FakeKeyStore } from './testing/fake-key-store';
import { useTempFolder } from './testing/temp-folder';
import { logger } from './tools/logger';

// Keeps the real functions but records their calls, so that one listing can be made to fail.
vi.mock('node:fs/promises', { spy: true });

const at = useTempFolder();

const time = '2026-11-17T10:00:00.000Z';
const failed = (stepName: string, said: string) => ({
  fileName: 'a.pdf',
  outcome: 'failed',
  failure: { stepName, error: said, serviceSentence: said },
});
/**
 * No saved workflow has the id `gone`, so the password in that run can't be looked up. The OCR
 * failure and the run without files must come through unchanged.
 */
const runs = (said: string) => [
  { id: 'old', mood: 'sunny' },
  { id: 'deleted', workflowId: 'gone', fileResults: [failed('OCR', 'No text'), failed('Protect PDF', said)] },
];

const steps = [{ blockMethod: 'protect', parameterValues: { userPassword: 'rose&dorn' } }];
const savedWorkflows = [{ id: 'w', document: { steps } }];

it('what services say from now on stays in History, though the key store is locked at each launch', async () => {
  const earlier = new SettingsStore(at(), new FakeKeyStore());
  await earlier.init();
  await earlier.setAll({ savedWorkflows });
  const settings = new SettingsStore(at(), new FakeKeyStore(false));
  await settings.init();
  // Not awaited, since the cleaning goes on to wait for `settings.opened()`. The first call marks
  // History as done, so the second must leave the new sentence alone.
  void cleanOldLogs(settings, at());
  await settings.set('runHistory', runs('It is too weak.'));
  void cleanOldLogs(settings, at());
  expect(settings.get('runHistory')).toEqual(runs('It is too weak.'));
});

it('logs that can’t be listed are cleaned at the next launch', async () => {
  const settings = new SettingsStore(at(), new FakeKeyStore());
  await settings.init();
  const listing = vi.mocked(readdir).mockRejectedValueOnce(Object.assign(new Error(), { code: 'EIO' }));
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  const looks: number[] = [];
  for (let launch = 0; launch < 3; launch++) {
    // Forgets the calls but keeps the queued rejection, which the first launch uses up.
    listing.mockClear();
    await cleanOldLogs(settings, at());
    looks.push(listing.mock.calls.length);
  }
  // The first launch stops at the failed listing, the second lists again and finishes, and the
  // third returns before any listing.
  expect([looks[0], looks[2]]).toEqual([1, 0]);
  expect(looks[1]).toBeGreaterThan(1);
  warn.mockRestore();
});

it('an update takes passwords out of what earlier versions wrote beside the settings, once', async () => {
  const earlier = new SettingsStore(at(), new FakeKeyStore());
  await earlier.init();
  await earlier.setAll({ savedWorkflows, runHistory: runs('Nobody knows: L&ouml;we&amp;B… is weak.') });

  mkdirSync(at('run-logs'));
  const said = 'API call failed: rose&amp;dorn is weak.';
  const [log, runLog, damaged] = ['orvend.log', 'run-logs/a.log', 'settings.corrupt-1.json'] as const;
  for (const file of [log, runLog]) writeFileSync(at(file), `${said}\n`);
  const logOfDeleted = (sentence: string) =>
    `${time}  Step 1: OCR failed - No text\n${time}  Step 2: Protect PDF failed - ${sentence}\n${time}  Run failed\n`;
  // The quoted password spans lines, so the redaction has to run up to the next line that starts
  // with a time.
  writeFileSync(at('run-logs/b.log'), logOfDeleted('"Löwe\n\n& B" is weak.'));
  // Without its last brace the text is no longer JSON, yet its passwords must still be found.
  writeFileSync(at(damaged), JSON.stringify({ savedWorkflows }).slice(0, -1));
  logger.open(at());

  const keyStore = new FakeKeyStore(false);
  const settings = new SettingsStore(at(), keyStore);
  await settings.init();
  const cleaned = cleanOldLogs(settings, at());
  // Checked before the key store opens: History has to be clean without waiting for it.
  expect(settings.get('runHistory')).toEqual(runs(''));
  keyStore.available = true;
  await keyStore.open();
  await cleaned;
  const files = readdirSync(at(), { recursive: true, encoding: 'utf8' }).filter((name) => /log$|old$|json/.test(name));
  const texts = new Map(
    files.filter((name) => name !== 'run-logs').map((name) => [name, readFileSync(at(name), 'utf8')]),
  );
  expect([...texts].filter(([, text]) => /rose|L.*we|B…/.test(text))).toEqual([]);
  expect(texts.get('run-logs/b.log')).toBe(logOfDeleted('[REDACTED]'));
  for (const file of [`${log}.old`, runLog]) expect(texts.get(file)).toBe('API call failed: [REDACTED] is weak.\n');
  expect(texts.get(damaged)).toContain('protect');

  // Puts a password back to show that a finished cleaning isn't repeated.
  writeFileSync(at(runLog), said);
  await cleanOldLogs(settings, at());
  expect(readFileSync(at(runLog), 'utf8')).toBe(said);
});
