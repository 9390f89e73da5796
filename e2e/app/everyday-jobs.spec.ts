/*
 * Does two everyday jobs in an application that already holds thirty workflows, once by mouse and
 * once by keyboard. The first job repairs a workflow that fails on protected invoices, and counts
 * the presses and texts this takes. The second finds a workflow by search, renames it, and follows
 * its run from the list to the history. The workflows are stored before the application opens, and
 * the cloud control slows the second run down so that its progress can be seen.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PersistedStep } from '@orvend/core-utils';
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { connectControl } from '../../platform/cloud';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { readDeployment } from '../../scripts/deployment.mjs';
import { letter } from '../runs/documents';
import { Application } from './application';
import { counting, keyboard, mouse } from './hands';
import { useServices } from './use-services';

const { issuer } = readDeployment('local') as { issuer: string };

const inHome = useTempFolder();
useServices('--control');

const OPTIMIZE: PersistedStep = { blockMethod: 'optimize', blockName: 'Optimize PDF', parameterValues: {} };
const OCR: PersistedStep = { blockMethod: 'ocr', blockName: 'OCR', parameterValues: { language: 'english' } };

/** A stored workflow between folders of its own, which hold these documents. */
function workflow(name: string, step: PersistedStep, documents: Readonly<Record<string, Buffer>> = {}) {
  // Folders are named after the workflow as it is stored, so they keep that name when the workflow
  // is renamed in the application.
  const sourceFolder = inHome(name, 'Incoming');
  const destFolder = inHome(name, 'Archive');
  for (const folder of [sourceFolder, destFolder]) mkdirSync(folder, { recursive: true });
  for (const [file, content] of Object.entries(documents)) writeFileSync(join(sourceFolder, file), content);
  return {
    ...{ id: name, name, sourceFolder, destFolder, mode: 'manual', stepCount: 1 },
    lastSavedAt: '2026-01-01T00:00:00.000Z',
    document: { id: name, name, steps: [step], schemaVersion: 3 },
  };
}

/** What opens takes the focus by itself, a moment after it shows. */
async function focused(target: Locator): Promise<Locator> {
  // Polls until the element has the focus, because keys pressed earlier would go to whatever had
  // it before.
  await expect.poll(() => target.evaluate((element) => element === document.activeElement)).toBe(true);
  return target;
}

it.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
])('gets locked invoices done, and finds one workflow among thirty, by %s alone', async (_, hands) => {
  const pdf = await letter('a');
  const locked = protectedDocument(pdf);
  // Two of the four are protected and Optimize PDF can't change those, which gives the "2 of 4"
  // below and leaves two files to retry.
  const invoices = { 'March.pdf': pdf, 'April.pdf': locked, 'May.pdf': pdf, 'June.pdf': locked };
  const application = new Application(inHome('home'));
  // One workflow for the invoices, 28 fillers and one for the leases make thirty, so the second
  // job has something to search through.
  application.furnish({
    savedWorkflows: [
      workflow('Invoices', OPTIMIZE, invoices),
      ...Array.from({ length: 28 }, (__, i) => workflow(`Project ${i + 1}`, OPTIMIZE)),
      workflow('Old leases', OCR, { 'Harbour Street.pdf': pdf, 'Mill Lane.pdf': pdf }),
    ],
  });
  try {
    const page = await application.open();
    // Only what goes through these wrapped hands is counted. Signing in uses plain clicks and
    // stays out of the numbers.
    const { press, type, done } = counting(hands);
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    const link = (name: string) => page.getByRole('link', { name, exact: true });
    const see = (text: string) => page.getByText(text, { exact: true }).waitFor();
    await button('Sign in').first().click();
    await application.signInWithBrowser({ name: 'Ana Costa', email: 'ana.costa@example.com' });
    await button('Sign in').first().waitFor({ state: 'detached' });

    await press(link('Workflows'));
    await press(button('Invoices'));
    await press(button('Run workflow'));
    await see('2 of 4 documents processed. 2 failed.');
    await see("Step 1 can't change protected files. Add Unprotect PDF first, with their password.");
    await press(button('Add Unprotect PDF'));
    await type(page.getByRole('textbox', { name: 'Current password' }), 'owner');
    await press(button('Save'));
    await press(button('Retry the 2 files'));
    await see('2 documents processed · Saved to Archive');
    // The results carry the names of their sources, so equal lists mean that all four invoices are
    // done and that the retry added no copies.
    expect(readdirSync(inHome('Invoices', 'Archive')).sort()).toEqual(Object.keys(invoices).sort());
    // The six presses are Workflows, Invoices, Run workflow, Add Unprotect PDF, Save and Retry;
    // the one text is the password.
    expect(done).toEqual({ presses: 6, texts: 1 });

    await press(link('Workflows'));
    await type(page.getByRole('textbox', { name: 'Search your workflows' }), 'lease');
    await press(button('Actions for Old leases'));
    await press(await focused(page.getByRole('menuitem', { name: 'Rename' })));
    await type(await focused(page.getByRole('textbox', { name: 'Rename workflow' })), 'Leases 2027');
    await page.keyboard.press('Enter');
    await press(button('Leases 2027'));
    // Long enough to be seen in the list, however quick the services are and slow the window.
    await connectControl(issuer).misbehave('documents.submit', { kind: 'job', takesMs: 5_000 });
    await press(button('Run workflow'));
    await press(link('Workflows'));
    const row = page.getByRole('listitem').filter({ hasText: 'Leases 2027' });
    // The order matters: "Running" shows only while the slowed job lasts, so it has to be awaited
    // before the finished state.
    await row.getByText('Running', { exact: true }).waitFor();
    await row.getByText('Last run just now', { exact: true }).waitFor();
    await press(link('History'));
    await button('Open run of Leases 2027').waitFor();
    // The workflow is now called "Leases 2027", but its results still go to the folder made for
    // "Old leases", one for each of its two documents.
    expect(readdirSync(inHome('Old leases', 'Archive'))).toHaveLength(2);
  } finally {
    // Ends the slowed jobs even when the test has failed halfway.
    await connectControl(issuer).behave();
    await application.quit();
  }
});
