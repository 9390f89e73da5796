import { readFileSync, writeFileSync } from 'node:fs';
import { describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SettingsStore } from './index';

const at = useTempFolder();

type Values = Record<string, string>;
const step = (parameterValues: Values, blockMethod = 'protect'): object => ({ blockMethod, parameterValues });
const workflow = (...steps: object[]): object => ({ id: 'a', name: 'A', document: { id: 'a', steps } });

const text = (name = 'settings.json'): string => readFileSync(at(name), 'utf8');
const writeClear = (...steps: object[]): void =>
  writeFileSync(at('settings.json'), JSON.stringify({ schemaVersion: 12, savedWorkflows: [workflow(...steps)] }));

async function start(keyStore = new FakeKeyStore()): Promise<SettingsStore> {
  const store = new SettingsStore(at(), keyStore);
  await store.init();
  if (keyStore.available) await store.opened();
  return store;
}

/** The key store opens at another caller's request, such as that of a sign-in. */
async function open(keyStore: FakeKeyStore): Promise<void> {
  keyStore.available = true;
  await keyStore.open();
}

it('seals them in the file and shows them to readers', async () => {
  const list = [
    workflow(step({ userPassword: 'open me', OWNERPASSWORD: 'own me', permissions: 'print' })),
    { id: 'b' },
    null,
  ];
  const store = await start();
  await store.setAll({ savedWorkflows: list });
  expect(store.get('savedWorkflows')).toEqual(list);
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

it('leaves the file’s clear ones while the key store is away, and writes new ones once it opens', async () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  writeClear(step({ password: 'old secret' }));
  const keyStore = new FakeKeyStore(false);
  const store = await start(keyStore);
  const list = [workflow(step({ password: 'old secret' }), step({ password: 'new secret' }))];
  await store.setAll({ savedWorkflows: list });
  await store.setAll({ theme: 'dark' });
  expect(store.get('savedWorkflows')).toEqual(list);
  expect(text()).toContain('old secret');
  expect(text()).not.toContain('new secret');
  expect(warn).toHaveBeenCalledTimes(1);

  await open(keyStore);
  await vi.waitFor(() => expect(text() + text('settings.json.bak')).not.toMatch(/old secret/));
  expect((await start()).get('savedWorkflows')).toEqual(list);
});

it('doesn’t bring back a password that was taken out', async () => {
  await (await start()).setAll({ savedWorkflows: [workflow(step({ userPassword: 'one' }))] });
  const store = await start();
  store.workflowsForPage();
  await store.setAll({ savedWorkflows: [workflow(step({}))] });
  expect((await start()).get('savedWorkflows')).toEqual([workflow(step({}))]);
});

describe('while the key store is locked', () => {
  const one = { userPassword: 'one' };
  const two = { ownerPassword: 'two', permissions: 'print' };
  const print = { permissions: 'print' };
  const merge = step({ name: 'x' }, 'merge');

  // Steps have no ids, so the store has to find out which step is which.
  it.each<[what: string, before: object[], written: object[], after: object[]]>([
    [
      'is edited',
      [step(one), step(two)],
      [step({ permissions: 'copy' }), step(print)],
      [step({ ...one, permissions: 'copy' }), step(two)],
    ],
    ['gets another password', [step(one)], [step({ userPassword: 'new' })], [step({ userPassword: 'new' })]],
    ['is moved', [step(one), merge, step(two)], [step(print), step({}), merge], [step(two), step(one), merge]],
    ['is removed', [step(one), step(two)], [step(print)], [step(two)]],
    ['is added before it', [step(two)], [step({}), step(print)], [step({}), step(two)]],
    ['could be either of two', [step(one), step({ userPassword: 'other' })], [step({})], [step({})]],
    ['could be the new one', [step(one)], [step({}), step({})], [step({}), step({})]],
  ])('a password stays with its own step, or with none, when a step %s', async (_, before, written, after) => {
    await (await start()).setAll({ savedWorkflows: [workflow(...before)] });
    const locked = await start(new FakeKeyStore(false));
    expect(JSON.stringify(locked.workflowsForPage())).not.toMatch(/one|two|sealed/);
    await locked.setAll({ savedWorkflows: [workflow(...written)] });
    expect((await start()).get('savedWorkflows')).toEqual([workflow(...after)]);
  });

  it('the page has its list at once, and the passwords as soon as somebody unlocks it', async () => {
    const complete = [workflow(step(one), merge)];
    await (await start()).setAll({ savedWorkflows: complete });
    const keyStore = new FakeKeyStore(false);
    const store = await start(keyStore);
    expect(store.workflowsForPage()).toEqual([workflow(step({}), merge)]);
    const late = store.lateWorkflows();
    await open(keyStore);
    expect(await late).toEqual(complete);

    // The page may still write its list without the passwords. Once it has written them, leaving them out deletes them.
    await store.setAll({ savedWorkflows: [workflow(merge, step({}))] });
    expect(store.get('savedWorkflows')).toEqual([workflow(merge, step(one))]);
    await store.setAll({ savedWorkflows: [workflow(merge, step(one))] });
    await store.setAll({ savedWorkflows: [workflow(merge, step({}))] });
    expect(store.get('savedWorkflows')).toEqual([workflow(merge, step({}))]);
    expect(await store.lateWorkflows()).toBeNull();
  });

  it('a password that another key sealed stays in the file', async () => {
    await (await start()).setAll({ savedWorkflows: [workflow(step(one))] });
    const other = await start(new FakeKeyStore(true, 'another key'));
    expect(other.workflowsForPage()).toEqual([workflow(step({}))]);
    await other.setAll({ savedWorkflows: [workflow(merge, step({}))] });
    expect((await start()).get('savedWorkflows')).toEqual([workflow(merge, step(one))]);
  });
});
