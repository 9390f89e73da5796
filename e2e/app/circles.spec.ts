import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { letter } from '../runs/documents';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, automatic, DEBOUNCE_MS, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

it('processes a document once where workflows feed each other', async () => {
  for (const folder of ['Inbox', 'Flat', 'Signed']) mkdirSync(inHome(folder));
  symlinkSync('Signed', inHome('To sign'));
  const workflows = automatic(
    ['Flatten', inHome('Inbox'), inHome('Flat')],
    ['Sign', inHome('Flat'), inHome('To sign')],
    ['Return', inHome('Signed'), inHome('Inbox')],
  );
  const application = afterSetup(inHome('home'), {}, workflows);
  try {
    const page = await application.open();
    await signIn(application, page, mouse);
    await page.getByRole('link', { name: 'Workflows' }).click();
    const row = page.getByRole('listitem').filter({ hasText: 'Return' });
    await row.getByText('Stopped', { exact: true }).waitFor();
    writeFileSync(inHome('Inbox/Letter.pdf'), await letter('a'));
    await eventually(() => existsSync(inHome('Signed/Letter.pdf')), 'the signed letter');

    await row.getByRole('switch').click();
    // Screen readers have the message in a place of its own.
    const message = page.locator('.message', { hasText: /^Return stopped running automatically. Other automatic/ });
    await message.waitFor();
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

it('stops a workflow whose results come back through another account', async () => {
  for (const folder of ['Inbox', 'Signed']) mkdirSync(inHome(folder));
  const accounts = [
    afterSetup(inHome('ana'), {}, automatic(['Sign', inHome('Inbox'), inHome('Signed')])),
    afterSetup(inHome('ben'), {}, automatic(['Return', inHome('Signed'), inHome('Inbox')])),
  ];
  try {
    const pages = [];
    for (const account of accounts) {
      const page = await account.open();
      await signIn(account, page, mouse);
      pages.push(page);
    }
    writeFileSync(inHome('Inbox/Letter.pdf'), await letter('a'));
    const [page] = pages as [Page];
    await page.getByRole('link', { name: 'Workflows' }).click();
    await page.getByText('Stopped', { exact: true }).waitFor();
    await page.getByRole('button', { name: 'Sign', exact: true }).click();
    await page.getByText(/^Other automatic workflows would bring its results back to Inbox/).waitFor();
    await wait(10 * DEBOUNCE_MS);
    const names = ['Letter (2) (2).pdf', 'Letter (2).pdf', 'Letter.pdf'];
    expect(readdirSync(inHome('Signed')).sort()).toEqual(names);
  } finally {
    for (const account of accounts) await account.quit();
  }
});
