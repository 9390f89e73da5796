import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { letter } from '../runs/documents';
import { eventually, startServices } from './application';
import { mouse } from './hands';
import { afterSetup, signIn } from './ready-application';

const inHome = useTempFolder();
let services: Awaited<ReturnType<typeof startServices>>;
beforeAll(async () => {
  services = await startServices();
});
afterAll(() => services.stop());

const DEBOUNCE_MS = 200;

/** An automatic workflow and its watch, as earlier versions stored them. */
function automatic(name: string, from: string, to: string) {
  const folders = { sourceFolder: inHome(from), destFolder: inHome(to) };
  const steps = [{ blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} }];
  const createdAt = '2026-01-01T00:00:00.000Z';
  const watch: WatchFolderConfig = {
    ...{ id: name, workflowId: name, workflowName: name, enabled: true, debounceMs: DEBOUNCE_MS, createdAt },
    ...{ watchPath: folders.sourceFolder, destPath: folders.destFolder },
  };
  const workflow = {
    ...{ id: name, name, ...folders, stepCount: 1, lastSavedAt: createdAt, mode: 'auto', watchEnabled: true },
    document: { id: name, name, steps, schemaVersion: 3 },
  };
  return { workflow, watch };
}

it('processes a document once where workflows feed each other', async () => {
  for (const folder of ['Inbox', 'Flat', 'Signed']) mkdirSync(inHome(folder));
  symlinkSync('Signed', inHome('To sign'));
  const all = [automatic('Flatten', 'Inbox', 'Flat'), automatic('Sign', 'Flat', 'To sign')];
  const last = automatic('Return', 'Signed', 'Inbox');
  const application = afterSetup(
    inHome('home'),
    {},
    {
      executionMode: 'local',
      savedWorkflows: [...all, last].map(({ workflow }) => workflow),
      watchFolders: [...all, last].map(({ watch }) => watch),
    },
  );
  try {
    const page = await application.open();
    await signIn(application, page, mouse);
    await page.getByRole('link', { name: 'Workflows' }).click();
    const row = page.getByRole('listitem').filter({ hasText: 'Return' });
    await row.getByText('Stopped', { exact: true }).waitFor();
    writeFileSync(inHome('Inbox/Letter.pdf'), await letter('a'));
    await eventually(() => existsSync(inHome('Signed/Letter.pdf')), 'the signed letter');

    await row.getByRole('switch').click();
    await page.getByText(/^Return stopped running automatically. Other automatic workflows/).waitFor();
    await wait(10 * DEBOUNCE_MS);
    expect(['Inbox', 'Flat', 'Signed'].map((folder) => readdirSync(inHome(folder)))).toEqual([
      ['Letter.pdf'],
      ['Letter.pdf'],
      ['Letter.pdf'],
    ]);

    await page.getByRole('button', { name: 'Return', exact: true }).click();
    await page.getByText(/^Flatten and Sign would bring its results back to Signed/).waitFor();
  } finally {
    await application.quit();
  }
});
