import { readFileSync, writeFileSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SettingsStore } from './index';

const at = useTempFolder();

const chat = (id: string, text = `the password is ${id}-tulip`, workflowId = 'w') => ({
  id,
  workflowId,
  title: text,
  messages: [{ role: 'user', parts: [{ type: 'text', text }] }],
});
const inFile = (): string => readFileSync(at('settings.json'), 'utf8');
const everywhere = (): string => inFile() + readFileSync(at('settings.json.bak'), 'utf8');

async function start(keyStore = new FakeKeyStore()): Promise<SettingsStore> {
  const store = new SettingsStore(at(), keyStore);
  await store.init();
  if (keyStore.available) await store.opened();
  return store;
}

/** Somebody unlocks the key store. */
async function open(keyStore: FakeKeyStore): Promise<void> {
  keyStore.available = true;
  await keyStore.open();
}

it('seals the chats in the file, and those that an earlier version wrote with the next save, in the backup too', async () => {
  writeFileSync(at('settings.json'), JSON.stringify({ schemaVersion: 12, assistantConversations: [chat('a')] }));
  const store = await start();
  expect(await store.chatsForPage()).toEqual([chat('a')]);
  await store.set('theme', 'dark');
  expect(everywhere()).not.toContain('tulip');
  await store.setAll({ assistantConversations: [chat('b'), chat('a')] });
  expect(inFile()).not.toContain('tulip');
  expect(await (await start()).chatsForPage()).toEqual([chat('b'), chat('a')]);
});

it('neither loses a chat nor writes one open while the key store is locked', async () => {
  vi.spyOn(logger, 'warn').mockReturnValue();
  await (await start()).setAll({ assistantConversations: [chat('a'), chat('b'), chat('gone', 'x', 'deleted')] });
  const keyStore = new FakeKeyStore(false);
  const store = await start(keyStore);
  await store.setAll({ savedWorkflows: [{ id: 'w' }, { id: 'deleted' }] });
  vi.useFakeTimers();
  const shown = store.chatsForPage();
  await vi.advanceTimersByTimeAsync(3_000);
  vi.useRealTimers();
  expect(await shown).toEqual([]);
  const late = store.lateChats();
  await store.setAll({ assistantConversations: [chat('new')], savedWorkflows: [{ id: 'w' }] });
  expect(inFile()).not.toMatch(/tulip|"gone"/);
  expect(await (await start()).chatsForPage()).toEqual([chat('new'), chat('a'), chat('b')]);

  await open(keyStore);
  expect(await late).toEqual([chat('a'), chat('b')]);
  // The page may write its list before it has heard of the others.
  await store.setAll({ assistantConversations: [chat('new')] });
  await store.setAll({ assistantConversations: [chat('new'), chat('a'), chat('b')] });
  await store.setAll({ assistantConversations: [chat('new'), chat('b')] });
  expect(await store.lateChats()).toBeNull();
  expect(everywhere()).not.toContain('tulip');
  expect(await (await start()).chatsForPage()).toEqual([chat('new'), chat('b')]);
});

it('leaves in the file what it can’t seal yet, as it was there, before the key store has ever opened', async () => {
  writeFileSync(at('settings.json'), JSON.stringify({ schemaVersion: 12, assistantConversations: [chat('a', 'old')] }));
  const keyStore = new FakeKeyStore(false);
  const store = await start(keyStore);
  await store.setAll({ assistantConversations: [chat('a', 'tulip')] });
  expect(JSON.parse(inFile())).toMatchObject({ assistantConversations: [chat('a', 'old')] });
  await open(keyStore);
  await vi.waitFor(() => expect(everywhere()).not.toMatch(/"old"|tulip/));
  expect(await (await start()).chatsForPage()).toEqual([chat('a', 'tulip')]);
});

it('tries no more than once for a save while an open key store refuses', async () => {
  const keyStore = new FakeKeyStore();
  const encrypt = vi.spyOn(keyStore, 'encrypt').mockImplementation(() => {
    throw new Error('refused');
  });
  const store = await start(keyStore);
  await store.setAll({ assistantConversations: [chat('a')] });
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(encrypt.mock.calls.length).toBeLessThan(9);
  expect(inFile()).not.toContain('tulip');
  encrypt.mockRestore();
  await store.set('theme', 'dark');
  expect(await (await start()).chatsForPage()).toEqual([chat('a')]);
});

it('keeps chats that another key sealed', async () => {
  vi.spyOn(logger, 'warn').mockReturnValue();
  await (await start()).setAll({ assistantConversations: [chat('a')] });
  const other = await start(new FakeKeyStore(true, 'another key'));
  expect(await other.chatsForPage()).toEqual([]);
  await other.setAll({ assistantConversations: [chat('b')] });
  expect(await (await start()).chatsForPage()).toEqual([chat('a')]);
});

it('keeps those of locked times when the file of their key is damaged', async () => {
  await start();
  await (await start(new FakeKeyStore(false))).setAll({ assistantConversations: [chat('a')] });
  expect(inFile()).not.toContain('tulip');
  writeFileSync(at('letter-box.json'), '[{"publicKey":"MC');
  await (await start()).setAll({ assistantConversations: [chat('b'), chat('a')] });
  expect(await (await start()).chatsForPage()).toEqual([chat('b'), chat('a')]);
});

it('opens those of locked times after the key was lost, or belongs to another desktop', async () => {
  for (const key of ['one', 'two', 'one']) await start(new FakeKeyStore(true, key));
  await (await start(new FakeKeyStore(false))).setAll({ assistantConversations: [chat('a')] });
  expect(await (await start(new FakeKeyStore(true, 'one'))).chatsForPage()).toEqual([chat('a')]);
});
