/*
 * Runs SecretStore on a temporary folder with a fake key store and checks both the answers and the
 * names of the files left in its folder. The stores made within a test share nothing but that
 * folder, so a second one finds only what the first put on disk. Files under the name without a
 * digest are planted by hand, because the store itself no longer writes them.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { SecretStore } from './secret-store';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const SIGN_IN = 'dkynr-falkfbd-wvzug';

const files = (): string[] => readdirSync(at('secure-store')).sort();
const store = (available = true): SecretStore => new SecretStore(at(), new FakeKeyStore(available));

/** Stores a secret as earlier versions did. */
async function writeFormerFile(name: string, value: string): Promise<void> {
  const cipher = new FakeKeyStore();
  await cipher.open();
  // A test may call this before it has built a store, whose constructor otherwise makes the
  // folder; `recursive` also accepts a folder that exists.
  mkdirSync(at('secure-store'), { recursive: true });
  writeFileSync(at('secure-store', name), cipher.encrypt(value));
  writeFileSync(at('secure-store', `${name}.bak`), cipher.encrypt(value));
}

it('keeps one encrypted file for each key, without copies', async () => {
  const secrets = store();
  expect([await secrets.has(SIGN_IN), await secrets.get(SIGN_IN)]).toEqual([false, null]);
  await secrets.set(SIGN_IN, 'first');
  await secrets.set(SIGN_IN, 'second');
  expect([await secrets.has(SIGN_IN), await secrets.get(SIGN_IN)]).toEqual([true, 'second']);
  expect(files()).toEqual([expect.stringMatching(/^dkynr-falkfbd-wvzug-[0-9a-f]{16}$/)]);
});

it('keeps keys apart that are sanitised alike', async () => {
  const secrets = store();
  await secrets.set('a.b', 'dot');
  // Both keys sanitise to "a_b", so only the digest, taken from the unsanitised key, separates
  // their files. Deleting "a.b" also removes a plain "a_b" file, but not "a_b-" with the other
  // digest.
  await secrets.set('a_b', 'line');
  expect(await secrets.get('a.b')).toBe('dot');
  await secrets.delete('a.b');
  expect([await secrets.get('a.b'), await secrets.get('a_b')]).toEqual([null, 'line']);
});

it('deletes every copy there may be', async () => {
  const secrets = store();
  await secrets.set(SIGN_IN, 'token');
  const [name] = files();
  for (const copy of [`${name}.tmp`, `${name}.bak`, SIGN_IN, `${SIGN_IN}.bak`, `${SIGN_IN}.tmp`]) {
    writeFileSync(at('secure-store', copy), 'copy');
  }
  await secrets.delete(SIGN_IN);
  expect(files()).toEqual([]);
});

it('moves a file of an earlier version on the first read', async () => {
  await writeFormerFile('profile-secret-abc_123', 'old');
  expect(await store().get('profile-secret-abc.123')).toBe('old');
  // A single name also shows that the .bak file went after the rename. The next read finds the new
  // path at once.
  expect(files()).toEqual([expect.stringMatching(/^profile-secret-abc_123-[0-9a-f]{16}$/)]);
  expect(await store().get('profile-secret-abc.123')).toBe('old');
});

it('reads such a file where it is while it can’t be moved, and replaces it on a write', async () => {
  await writeFormerFile('key', 'old');
  const blocked = new SecretStore(at(), new FakeKeyStore(), () =>
    Promise.reject(Object.assign(new Error('held'), { code: 'EPERM' })),
  );
  expect(await blocked.get('key')).toBe('old');
  expect(files()).toContain('key');
  // The rejecting rename serves only the move of a former file. A write doesn't use it: it creates
  // the file with the digest, then removes "key" and "key.bak".
  await blocked.set('key', 'new');
  expect(files()).toEqual([expect.stringMatching(/^key-/)]);
  expect(await blocked.get('key')).toBe('new');
});

it('writes nothing and reads nothing while the key store is away', async () => {
  await store().set('kept', 'value');
  const keyStore = new FakeKeyStore(false);
  const locked = new SecretStore(at(), keyStore);
  // `has` looks only for the file, while `get` also needs the open key store, so a locked secret
  // exists but reads as null.
  expect([await locked.has('kept'), await locked.get('kept')]).toEqual([true, null]);
  await expect(locked.set('new', 'value')).rejects.toThrow('Encryption is not available on this system');
  keyStore.problem = 'nobody entered its password';
  await expect(locked.set('new', 'value')).rejects.toThrow('on this system: nobody entered its password');
  expect(await locked.has('new')).toBe(false);
});

it('does not wait for ever for a person who is not there', async () => {
  const keyStore = new FakeKeyStore();
  // This promise never settles, so the 10 ms limit wins the race with null, which selects the
  // message about the unanswered question instead of the key store's own problem.
  keyStore.open = () => new Promise(() => undefined);
  await expect(new SecretStore(at(), keyStore, undefined, 10).set('new', 'value')).rejects.toThrow('Answer there');
});

it('sweeps a prefix and nothing else', async () => {
  const secrets = store();
  await secrets.set('profile-secret-a', '1');
  await secrets.set('profile-secret-b.c', '2');
  await writeFormerFile('profile-secret-d', '3');
  await secrets.set(SIGN_IN, 'token');
  await secrets.deleteByPrefix('profile-secret-');
  // The second sweep finds no match and must pass quietly.
  await secrets.deleteByPrefix('profile-secret-');
  expect(files()).toEqual([expect.stringContaining(SIGN_IN)]);
});

it('holds nothing, and keeps nobody from starting, when its folder can’t be made', async () => {
  // A plain file takes the folder's place, so the constructor can't make the folder and only logs
  // that. Lookups then find no path, and the write alone fails.
  writeFileSync(at('secure-store'), '');
  const secrets = store();
  expect([await secrets.has(SIGN_IN), await secrets.get(SIGN_IN)]).toEqual([false, null]);
  await expect(secrets.set(SIGN_IN, 'token')).rejects.toMatchObject({ code: 'ENOTDIR' });
});
