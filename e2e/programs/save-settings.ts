// Saves settings from several places at once, like the application, until it is killed. Each value is one higher than
// the last one found in the file.
import { writeSync } from 'node:fs';
import { TEXT_KEYS, openStore, readBack } from './saved-settings';

const store = await openStore(process.argv[2] ?? '');
const start = Math.max(0, ...Object.values(readBack(store)).map((value) => Number(value) || 0));
const runHistory = Array.from({ length: 200 }, (_, id) => ({ id, log: 'x'.repeat(1000) }));

async function repeat(key: string, save: (value: number) => Promise<void>): Promise<void> {
  for (let value = start + 1; ; value++) {
    await save(value);
    writeSync(1, `${key} ${value}\n`);
  }
}

const workflow = (value: number) => ({
  id: 'a',
  document: { steps: [{ blockMethod: 'protect', parameterValues: { userPassword: `password-${value}` } }] },
});

process.once('SIGTERM', () => {
  store.flushSync();
  writeSync(
    1,
    Object.entries(readBack(store))
      .map(([key, value]) => `${key} ${value}\n`)
      .join(''),
  );
  process.exit(0);
});
await Promise.all([
  ...TEXT_KEYS.map((key) => repeat(key, (value) => store.set(key, String(value)))),
  repeat('password', (value) => store.setAll({ runHistory, savedWorkflows: [workflow(value)] })),
]);
