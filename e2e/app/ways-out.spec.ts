/*
 * Interrupts a manual run of many documents and checks the ways the page offers to finish it:
 * another folder, the rest after a stop, and the rest after a kill. The last test checks that a
 * dismissed outcome stays away. `openInvoices` gives each test a signed-in application at the
 * workflow, and `runUntil` returns while the run is still going. Results have the names of their
 * documents, so comparing folder listings shows what is missing or was saved twice.
 */
import { chmodSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { delimiter } from 'node:path';
import type { PersistedStep } from '@orvend/core-utils';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { manyPages } from '../runs/documents';
import type { Application } from './application';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

/**
 * The message in the test with the kill repeats this number as text, so the two have to change
 * together.
 */
const DOCUMENTS = 24;
const STEPS: readonly PersistedStep[] = [
  { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} },
  { blockMethod: 'rotate', blockName: 'Rotate pages', parameterValues: { page_index: '-1', amount: '90' } },
];

/**
 * Hidden files don't count as results.
 */
const results = (folder: string) => readdirSync(inHome(folder)).filter((name) => !name.startsWith('.'));
/**
 * `exact` has no effect on a regular expression, so the patterns passed here carry their own `^`
 * and `$`.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();

/** A folder of documents that take a moment, and a workflow for them. The system's file dialog answers "Rescued". */
async function openInvoices(): Promise<{ application: Application; page: Page }> {
  for (const folder of ['Incoming', 'Processed', 'Rescued', 'programs']) mkdirSync(inHome(folder));
  // All documents have the same 60 pages and differ just in name. Their length keeps the run going
  // long enough to be interrupted.
  const document = await manyPages(60);
  for (let i = 1; i <= DOCUMENTS; i++) writeFileSync(inHome('Incoming', `Invoice ${i}.pdf`), document);
  // Prints the folder's path and exits, which is how zenity reports a choice, so no dialog has to
  // be operated.
  writeFileSync(inHome('programs/zenity'), `#!/bin/sh\necho '${inHome('Rescued')}'\n`);
  chmodSync(inHome('programs/zenity'), 0o755);
  const workflow = {
    ...{ id: 'invoices', name: 'Invoices', stepCount: STEPS.length, lastSavedAt: '2026-01-01T00:00:00.000Z' },
    ...{ sourceFolder: inHome('Incoming'), destFolder: inHome('Processed'), mode: 'manual' },
    document: { id: 'invoices', name: 'Invoices', steps: STEPS, schemaVersion: 3 },
  };
  const PATH = [inHome('programs'), process.env['PATH']].join(delimiter);
  const application = afterSetup(inHome('home'), { PATH }, { executionMode: 'local', savedWorkflows: [workflow] });
  const page = await application.open();
  await signIn(application, page, mouse);
  await openWorkflow(page);
  return { application, page };
}

async function openWorkflow(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Workflows' }).click();
  await press(page, 'Invoices');
}

async function runUntil(page: Page, count: number): Promise<void> {
  await press(page, 'Run workflow');
  // More results than asked for may be there by the time this returns, so callers can't rely on
  // the exact number.
  await eventually(() => results('Processed').length >= count, 'the first results');
}

it('saves the rest in another folder when the results folder is lost, and nothing twice', async () => {
  const { application, page } = await openInvoices();
  try {
    await page.setViewportSize({ width: 1024, height: 680 });
    await runUntil(page, 3);
    // Moved in the middle of the run, so the documents that are left have nowhere to go.
    renameSync(inHome('Processed'), inHome('Moved'));
    await page.getByText('Processed may have been moved or renamed, or its drive is disconnected.').waitFor();
    // Counted after the message, since results could still arrive until then. With 5 saved, 19 are
    // left, and the texts below have to name these numbers.
    const saved = results('Moved').length;
    const left = DOCUMENTS - saved;
    await page.getByText(`${saved} of ${DOCUMENTS} documents processed. ${left} failed.`).waitFor();
    const card = page.locator('orvend-folder-card').last();
    await card.getByText("Can't find Processed.").waitFor();
    await press(page, 'Choose again');
    const offer = page.getByText('Results now go to Rescued.');
    await offer.waitFor();
    // It has to be in sight, since "Run workflow" would save everything once more.
    await expect.poll(async () => (await offer.boundingBox())?.y).toBeGreaterThan(0);
    // The card now stands for Rescued, which has no results yet, so the count of the lost folder
    // mustn't show.
    expect(await card.innerText()).not.toContain('saved');
    await press(page, `Retry the ${left} files`);
    await page.getByText(`${left} documents processed · Saved to Rescued`).waitFor();
    await card.getByText(`${left} files saved`).waitFor();
    // A missing document would make the joined list shorter, and one saved in both folders would
    // appear twice.
    expect([...results('Moved'), ...results('Rescued')].sort()).toEqual(results('Incoming').sort());
  } finally {
    await application.quit();
  }
});

it('runs the rest right after Stop', async () => {
  const { application, page } = await openInvoices();
  try {
    await runUntil(page, 3);
    await press(page, 'Stop');
    // How many are left depends on how far the run got, hence a pattern instead of a number.
    await press(page, /^Run the other \d+$/);
    await page.getByText(/ documents processed · Saved to Processed$/).waitFor();
    expect(results('Processed').sort()).toEqual(results('Incoming').sort());
  } finally {
    await application.quit();
  }
});

it('offers the rest where the application ended in the middle of a run', async () => {
  const { application, page } = await openInvoices();
  try {
    await runUntil(page, 3);
    // Killed instead of quit, so the application has no chance to record the end of its run.
    await application.kill();
    const again = await application.open();
    await openWorkflow(again);
    await again.getByText(/^The run stopped unexpectedly after \d+ of 24 documents\.$/).waitFor();
    await press(again, /^Run the other \d+$/);
    await again.getByText(/ documents? processed · Saved to Processed$/).waitFor();
    expect(results('Processed').sort()).toEqual(results('Incoming').sort());
  } finally {
    await application.quit();
  }
});

it('keeps a closed banner closed, also after a restart', async () => {
  const { application, page } = await openInvoices();
  try {
    // Added to the 24 good documents, so the outcome reads "24 of 25 documents processed. 1
    // failed."
    writeFileSync(inHome('Incoming/Broken.pdf'), 'no PDF');
    await press(page, 'Run workflow');
    const outcome = `${DOCUMENTS} of ${DOCUMENTS + 1} documents processed. 1 failed.`;
    await page.getByText(outcome).waitFor();
    await press(page, 'Dismiss');
    await page.getByRole('group', { name: 'Step 2' }).hover();
    // Changes the workflow after the banner was closed, which mustn't bring it back.
    await press(page, 'Delete step');
    await page.getByText('Removed ').first().waitFor();
    expect(await page.getByText(outcome).count()).toBe(0);
    await application.quit();
    const again = await application.open();
    await openWorkflow(again);
    // `count` doesn't wait. Without this line it could be 0 because the workflow isn't drawn yet.
    await again.getByRole('group', { name: 'Step 1' }).waitFor();
    expect(await again.getByText(outcome).count()).toBe(0);
  } finally {
    await application.quit();
  }
});
