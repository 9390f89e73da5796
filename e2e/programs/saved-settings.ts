import { SettingsStore } from '../../host/settings-store';

export const TEXT_KEYS = ['sourceFolder', 'destFolder', 'lastAppVersion'] as const;

/** Stands in for the system's key store, which would have to be unlocked again after each kill. */
const cipher = {
  open: () => Promise.resolve(true),
  opened: Promise.resolve(),
  problem: null,
  encrypt: (text: string) => Buffer.from(text).reverse(),
  decrypt: (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString(),
};

export async function openStore(folder: string): Promise<SettingsStore> {
  const store = new SettingsStore(folder, cipher);
  await store.init();
  await store.opened();
  return store;
}

/** All saved texts, by name. */
export function readBack(store: SettingsStore): Record<string, string> {
  const [workflow] = store.get('savedWorkflows') as { document: { steps: { parameterValues: object }[] } }[];
  const password = String(Object.values(workflow?.document.steps[0]?.parameterValues ?? {})[0] ?? '');
  const texts = TEXT_KEYS.map((key) => [key, store.get(key)]);
  return { ...Object.fromEntries(texts), password: password.replace('password-', '') };
}
