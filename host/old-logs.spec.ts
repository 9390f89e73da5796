import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { cleanOldLogs } from './old-logs';
import { SettingsStore } from './settings-store';
import { FakeKeyStore } from './testing/fake-key-store';
import { useTempFolder } from './testing/temp-folder';
import { logger } from './tools/logger';

const at = useTempFolder();

it('an update takes passwords out of what earlier versions wrote beside the settings, once', async () => {
  const steps = [{ blockMethod: 'protect', parameterValues: { userPassword: 'rose&dorn' } }];
  const savedWorkflows = [{ id: 'w', document: { steps } }];
  const earlier = new SettingsStore(at(), new FakeKeyStore());
  await earlier.init();
  await earlier.setAll({ savedWorkflows });

  mkdirSync(at('run-logs'));
  const said = 'API call failed: rose&amp;dorn is weak.';
  const [log, runLog, damaged] = ['orvend.log', 'run-logs/a.log', 'settings.corrupt-1.json'] as const;
  for (const file of [log, runLog]) writeFileSync(at(file), `${said}\n`);
  writeFileSync(at(damaged), JSON.stringify({ savedWorkflows }).slice(0, -1));
  logger.open(at());

  const keyStore = new FakeKeyStore(false);
  const settings = new SettingsStore(at(), keyStore);
  await settings.init();
  const cleaned = cleanOldLogs(settings, at());
  keyStore.available = true;
  await keyStore.open();
  await cleaned;
  const files = readdirSync(at(), { recursive: true, encoding: 'utf8' }).filter((name) => /log$|old$|json/.test(name));
  const texts = new Map(
    files.filter((name) => name !== 'run-logs').map((name) => [name, readFileSync(at(name), 'utf8')]),
  );
  expect([...texts].filter(([, text]) => /rose/.test(text))).toEqual([]);
  for (const file of [`${log}.old`, runLog]) expect(texts.get(file)).toBe('API call failed: [REDACTED] is weak.\n');
  expect(texts.get(damaged)).toContain('protect');

  writeFileSync(at(runLog), said);
  await cleanOldLogs(settings, at());
  expect(readFileSync(at(runLog), 'utf8')).toBe(said);
});
