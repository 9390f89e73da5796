/*
 * Runs a `SettingsStore` on a temporary folder with a `FakeKeyStore` and checks where step
 * passwords stand: in memory, in `settings.json`, in its backup and in the letter box. Each
 * further `start()` on the same folder plays a restart, and since a new `FakeKeyStore` has the
 * same default key, it can open what the one before has encrypted. Tests compare what `get` shows
 * to readers with the raw text of the file. `FakeKeyStore(false)` plays a locked time, which
 * `open` ends.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SettingsStore } from './index';
import { isSealed } from './letter-box';

const at = useTempFolder();

type Values = Record<string, string>;
/**
 * `mapSteps` takes no notice of `blockMethod`; a password is recognised by the name of its
 * parameter alone.
 */
const step = (parameterValues: Values, blockMethod = 'protect'): object => ({ blockMethod, parameterValues });
const workflow = (...steps: object[]): object => ({ id: 'a', name: 'A', document: { id: 'a', steps } });

const text = (name = 'settings.json'): string => readFileSync(at(name), 'utf8');
/**
 * Goes around the store, so the passwords stand in the file unencrypted.
 */
const writeClear = (...steps: object[]): void =>
  writeFileSync(at('settings.json'), JSON.stringify({ schemaVersion: 12, savedWorkflows: [workflow(...steps)] }));

async function start(keyStore = new FakeKeyStore()): Promise<SettingsStore> {
  const store = new SettingsStore(at(), keyStore);
  await store.init();
  // The fake's `opened` promise stays pending while it is unavailable, so a locked store is handed
  // back straight after `init`.
  if (keyStore.available) await store.opened();
  return store;
}

/** The key store opens at another caller's request, such as that of a sign-in. */
async function open(keyStore: FakeKeyStore): Promise<void> {
  // Must come before `open`, which copies `available`; the other way round the key store would
  // stay closed.
  keyStore.available = true;
  await keyStore.open();
}

it('seals them in the file and shows them to readers', async () => {
  // The name check ignores case, so both passwords are sealed while `permissions` stays readable.
  // The entry without a document and the null must come back as they were.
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
  // Changes nothing in the workflows, yet the save writes the whole list, now sealed.
  await store.set('theme', 'dark');
  expect(text() + text('settings.json.bak')).not.toContain('old secret');
  expect((await start()).get('savedWorkflows')).toEqual([workflow(step({ password: 'old secret' }))]);
});

it('leaves the file’s clear ones while the key store is away, and writes new ones once it opens', async () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  writeClear(step({ password: 'old secret' }));
  const keyStore = new FakeKeyStore(false);
  const store = await start(keyStore);
  // The first password is already clear in the file and may stay so. The second can't be encrypted
  // yet, so `#seal` leaves it out instead of writing it in the clear.
  const list = [workflow(step({ password: 'old secret' }), step({ password: 'new secret' }))];
  await store.setAll({ savedWorkflows: list });
  // A second save while locked must neither drop the old password nor warn again.
  await store.setAll({ theme: 'dark' });
  expect(store.get('savedWorkflows')).toEqual(list);
  expect(text()).toContain('old secret');
  expect(text()).not.toContain('new secret');
  expect(warn).toHaveBeenCalledTimes(1);

  await open(keyStore);
  // Nobody saves here: the opening itself leads to the write, which ends some time later, hence
  // the polling.
  await vi.waitFor(() => expect(text() + text('settings.json.bak')).not.toMatch(/old secret/));
  expect((await start()).get('savedWorkflows')).toEqual(list);
});

it('doesn’t bring back a password that was taken out', async () => {
  await (await start()).setAll({ savedWorkflows: [workflow(step({ userPassword: 'one' }))] });
  // A password missing from the list counts as removed. One that can't be opened is still there,
  // as its encrypted text.
  await (await start()).setAll({ savedWorkflows: [workflow(step({}))] });
  expect((await start()).get('savedWorkflows')).toEqual([workflow(step({}))]);
});

describe('a password that can’t be opened', () => {
  const protect = step({ userPassword: 'one', permissions: 'print' });
  const merge = step({ name: 'x' }, 'merge');
  // Answers an empty text when the step or its password is missing, so a lost password fails the
  // comparison.
  const ofStep = (store: SettingsStore, nth = 0): string => {
    const [{ document }] = store.get('savedWorkflows') as [{ document: { steps: { parameterValues: Values }[] } }];
    return document.steps[nth]?.parameterValues['userPassword'] ?? '';
  };

  it('stays in its step, wherever that goes, until somebody opens the key store', async () => {
    await (await start()).setAll({ savedWorkflows: [workflow(protect, merge)] });
    const keyStore = new FakeKeyStore(false);
    const store = await start(keyStore);
    const locked = ofStep(store);
    expect([isSealed(locked), locked]).toEqual([true, expect.not.stringContaining('one')]);
    // The encrypted text is the password's only link to its step, so it may move from place 0 to 1
    // beside changed settings.
    const moved = [workflow(merge, step({ userPassword: locked, permissions: 'copy' }), step({ userPassword: 'new' }))];
    await store.setAll({ savedWorkflows: moved });
    // Asked for while locked but awaited only after `open`, since the answer holds what the
    // opening decrypts. 'new' isn't in it, as it was never encrypted in memory.
    const late = store.latePasswords();
    await open(keyStore);
    expect(await late).toEqual({ [locked]: 'one' });
    // The page may still write its list as it was.
    await store.setAll({ savedWorkflows: moved });
    for (const each of [store, await start()]) expect([ofStep(each, 1), ofStep(each, 2)]).toEqual(['one', 'new']);
  });

  it('stays in the file when another key store has sealed it', async () => {
    await (await start()).setAll({ savedWorkflows: [workflow(protect)] });
    const other = await start(new FakeKeyStore(true, 'another key'));
    expect([isSealed(ofStep(other)), await other.latePasswords()]).toEqual([true, {}]);
    // `#seal` passes on a text that is already sealed, so the first key can still open it at its
    // new place.
    await other.setAll({ savedWorkflows: [workflow(merge, step({ userPassword: ofStep(other) }))] });
    expect(ofStep(await start(), 1)).toBe('one');
  });

  // It was typed in a locked time, so only the letter box can open it.
  it.each([
    ['damaged', () => writeFileSync(at('letter-box.json'), '[{'), 1],
    ['out of reach', () => mkdirSync(at('letter-box.json')), 1],
    ['lost', () => undefined, 0],
  ])('is no missing one, and its keys stay, when the letter box is %s', async (_, replace, warnings) => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    // An open start comes first so that the letter box has keys with which the locked start can
    // seal.
    await start();
    const typed = await start(new FakeKeyStore(false));
    await typed.setAll({ savedWorkflows: [workflow(protect)] });
    const keys = text('letter-box.json');
    // Without its backup the letter box can't be restored from there.
    rmSync(at('letter-box.json.bak'));
    warn.mockClear();
    rmSync(at('letter-box.json'));
    replace();
    expect(isSealed(ofStep(await start()))).toBe(true);
    const about = 'The keys for locked times could not be read';
    expect(warn.mock.calls.filter(([said]) => said === about)).toHaveLength(warnings);
    if (warnings === 0) return;
    // Recursive because a folder stands there in one case. With the old keys back, 'one' opens
    // again, which shows that the start in between kept the sealed text.
    rmSync(at('letter-box.json'), { recursive: true });
    writeFileSync(at('letter-box.json'), keys);
    expect(ofStep(await start())).toBe('one');
  });
});
