import { readFileSync, writeFileSync } from 'node:fs';
import { afterEach, expect, it, vi } from 'vitest';
import { logger } from '../logger';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SettingsStore } from './index';

const at = useTempFolder();
afterEach(() => void vi.useRealTimers());

type Values = Record<string, string>;
const step = (parameterValues: Values, blockMethod = 'protect'): object => ({ blockMethod, parameterValues });
const workflow = (...steps: object[]): object => ({ id: 'a', name: 'A', document: { id: 'a', steps } });

const text = (name = 'settings.json'): string => readFileSync(at(name), 'utf8');
const writeClear = (...steps: object[]): void =>
  writeFileSync(at('settings.json'), JSON.stringify({ schemaVersion: 12, savedWorkflows: [workflow(...steps)] }));

async function start(keyStore = new FakeKeyStore()): Promise<SettingsStore> {
  const store = new SettingsStore(at(), keyStore);
  await store.init();
  await store.passwordsReady();
  return store;
}

it('seals them in the file and shows them to readers', async () => {
  const list = [
    workflow(step({ userPassword: 'open me', OWNERPASSWORD: 'own me', permissions: 'print' })),
    { id: 'b' },
    null,
  ];
  const store = await start();
  await store.setAll({ savedWorkflows: list });
  expect(store.get('savedWorkflows')).toBe(list);
  expect(text()).not.toMatch(/open me|own me/);
  expect(text()).toContain('"permissions": "print"');
  expect((await start()).get('savedWorkflows')).toEqual(list);
});

it('seals what an earlier version wrote with the first save, in the backup too', async () => {
  writeClear(step({ password: 'old secret' }));
  const store = await start();
  expect(store.get('savedWorkflows')).toEqual([workflow(step({ password: 'old secret' }))]);
  expect(text()).toContain('old secret');
  await store.set('theme', 'dark');
  expect(text() + text('settings.json.bak')).not.toContain('old secret');
  expect((await start()).get('savedWorkflows')).toEqual([workflow(step({ password: 'old secret' }))]);
});

it('leaves the file’s clear ones while the key store is away, and writes new ones once it answers', async () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  writeClear(step({ password: 'old secret' }));
  const keyStore = new FakeKeyStore(false);
  const store = await start(keyStore);
  const list = [workflow(step({ password: 'old secret' }), step({ password: 'new secret' }))];
  await store.setAll({ savedWorkflows: list });
  await store.setAll({ theme: 'dark' });
  expect(store.get('savedWorkflows')).toBe(list);
  expect(text()).toContain('old secret');
  expect(text()).not.toContain('new secret');
  expect(warn).toHaveBeenCalledTimes(1);

  keyStore.available = true;
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(text() + text('settings.json.bak')).not.toMatch(/old secret/));
  expect((await start()).get('savedWorkflows')).toEqual(list);
});

it('keeps in the file what it can’t open, until its step gets another', async () => {
  const merge = step({ name: 'x' }, 'merge');
  const first = await start();
  await first.setAll({ savedWorkflows: [workflow(step({ userPassword: 'one', ownerPassword: 'two' }))] });

  const locked = await start(new FakeKeyStore(false));
  expect(locked.get('savedWorkflows')).toEqual([workflow(step({}))]);
  await locked.setAll({ savedWorkflows: [workflow(merge, step({ userPassword: '' }))] });

  const other = await start(new FakeKeyStore(true, 'another key'));
  expect(other.get('savedWorkflows')).toEqual([workflow(merge, step({}))]);
  await other.setAll({ savedWorkflows: [workflow(merge, step({ ownerPassword: 'three' }))] });

  expect((await start()).get('savedWorkflows')).toEqual([workflow(merge, step({ userPassword: 'one' }))]);
});

it('doesn’t bring back a password that was taken out', async () => {
  await (await start()).setAll({ savedWorkflows: [workflow(step({ userPassword: 'one' }))] });
  const store = await start();
  await store.setAll({ savedWorkflows: [workflow(step({}))] });
  expect((await start()).get('savedWorkflows')).toEqual([workflow(step({}))]);
});

it('starts without waiting for a slow key store; only the page’s list does', async () => {
  await (await start()).setAll({ savedWorkflows: [workflow(step({ userPassword: 'one' }))] });
  const keyStore = new FakeKeyStore();
  let answer = (): void => undefined;
  const asked = new Promise<void>((resolve) => (answer = resolve));
  const open = keyStore.open.bind(keyStore);
  keyStore.open = () => asked.then(open);

  const store = new SettingsStore(at(), keyStore);
  await store.init();
  expect(store.get('savedWorkflows')).toEqual([workflow(step({}))]);
  answer();
  await store.passwordsReady();
  expect(store.get('savedWorkflows')).toEqual([workflow(step({ userPassword: 'one' }))]);
});
