/*
 * Sets up three automatic workflows whose folders form a ring, from Inbox to Flat to Signed and
 * back to Inbox, and checks that one letter goes round once at most. The letter is followed to
 * Signed while Return is stopped, and then the test tries to switch Return on, which would close
 * the ring. It passes when Return is refused with a message and each folder still holds a single
 * file.
 */
import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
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
  // Sign writes to a link that leads to Signed, so the ring shows only once links are resolved;
  // the folder names alone form no circle.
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
    // Ten debounce periods leave time for an unwanted further run, whose extra file would show in
    // the lists below.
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
