import { readFileSync, writeFileSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SettingsStore } from './index';

const at = useTempFolder();
const everywhere = (): string => ['', '.bak'].map((end) => readFileSync(at(`settings.json${end}`), 'utf8')).join();

const workflow = (userPassword: string) => ({
  id: 'w',
  document: { steps: [{ blockMethod: 'protect', parameterValues: { userPassword } }] },
});
const runs = (...said: string[]) => [
  { startedAt: 'now', id: 'saved', fileResults: [{ fileName: 'a.pdf', outcome: 'saved' }] },
  {
    startedAt: 'now',
    id: 'failed',
    fileResults: [{ fileName: 'Rose&Dorn.pdf', failure: { error: said[0], serviceSentence: said[1] } }],
  },
];
const quoting = runs('API call failed: Rose&amp;Dorn is weak.', 'Rose%26Dorn is weak.');
const clean = runs('API call failed: [REDACTED] is weak.', '[REDACTED] is weak.');

it.each(['open', 'sealed'])(
  'History forgets a password that was %s in the file, whatever the page writes back',
  async (state) => {
    const keyStore = new FakeKeyStore();
    if (state === 'sealed') {
      const earlier = new SettingsStore(at(), keyStore);
      await earlier.init();
      await earlier.setAll({ savedWorkflows: [workflow('Rose&Dorn')] });
    } else
      writeFileSync(
        at('settings.json'),
        JSON.stringify({ schemaVersion: 12, savedWorkflows: [workflow('Rose&Dorn')] }),
      );
    const settings = JSON.parse(readFileSync(at('settings.json'), 'utf8')) as object;
    writeFileSync(at('settings.json'), JSON.stringify({ ...settings, runHistory: quoting }));

    // A new launch knows no passwords yet.
    vi.resetModules();
    const { SettingsStore: Later } = await import('./index');
    const store = new Later(at(), keyStore);
    await store.init();
    await store.opened();
    expect(store.get('runHistory')).toEqual(clean);
    await store.setAll({ runHistory: quoting });
    expect(store.get('runHistory')).toEqual(clean);
    expect(everywhere()).not.toMatch(/Dorn is weak/);
  },
);
