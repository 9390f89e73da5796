/*
 * Puts one workflow at a time through failures of the service, the documents, the folders, the
 * data and the session, and checks both the message shown and the way out that it offers. Tests go
 * through open, which fills Incoming, stores the workflow, signs in and stops at the workflow's
 * page. The cloud control then makes single services misbehave until behave is called, which has
 * to come before a retry that should succeed. Where copies or gaps matter, the files in Processed
 * are compared as well.
 */
import { copyFileSync, mkdirSync, readdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import type { PersistedStep } from '@orvend/core-utils';
import type { Page } from 'playwright-core';
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import type { CloudControl } from '../../platform/cloud';
import { connectControl } from '../../platform/cloud';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { readDeployment } from '../../scripts/deployment.mjs';
import { letter } from '../runs/documents';
import type { Application } from './application';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, signIn } from './ready-application';
import { useServices } from './use-services';

const { issuer } = readDeployment('local') as { issuer: string };
const ANA = { name: 'Ana Costa', email: 'ana.costa@example.com' };

const inHome = useTempFolder();
useServices('--control');
let cloud: CloudControl;
let pdf: Buffer;
beforeAll(async () => {
  cloud = connectControl(issuer);
  pdf = await letter('a');
});

/**
 * Undefined until open has made the first one, so afterEach has to allow for a test that fails
 * before that.
 */
let application: Application | undefined;
// Without the recursive option mkdirSync throws where a folder exists, so inHome has to lead to a
// fresh place for each test.
beforeEach(() => ['Incoming', 'Processed'].forEach((folder) => mkdirSync(inHome(folder))));
// Runs after failed tests too, so that a misbehaviour set in one test doesn't reach the next.
afterEach(async () => {
  await application?.quit();
  await cloud.behave();
});

const step = (blockMethod: string, blockName: string, parameterValues = {}): PersistedStep => ({
  blockMethod,
  blockName,
  parameterValues,
});
const OPTIMIZE = step('optimize', 'Optimize PDF');
/**
 * Lists whatever lies in Processed, including files that a test has put there itself.
 */
const results = () => readdirSync(inHome('Processed')).sort();

/** Opens a workflow for documents in "Incoming". */
async function open(
  only: PersistedStep | readonly PersistedStep[],
  documents: Readonly<Record<string, Buffer | string>>,
  automatic = false,
) {
  // The documents are in place before the application starts, so a run by hand finds them at once.
  for (const [name, content] of Object.entries(documents)) writeFileSync(inHome('Incoming', name), content);
  // Takes one step or a list of them: flat turns [step] into itself and [[first, second]] into
  // [first, second].
  const steps = [only].flat();
  const workflow = {
    ...{ id: 'letters', name: 'Letters', stepCount: steps.length, lastSavedAt: '2026-01-01T00:00:00.000Z' },
    ...{ sourceFolder: inHome('Incoming'), destFolder: inHome('Processed'), mode: automatic ? 'auto' : 'manual' },
    document: { id: 'letters', name: 'Letters', steps, schemaVersion: 3 },
  };
  // Kept in the shared variable before anything else can fail, so that afterEach can quit it.
  application = afterSetup(inHome('home'), {}, { savedWorkflows: [workflow] });
  const page = await application.open();
  await signIn(application, page, mouse);
  await page.getByRole('link', { name: 'Workflows' }).click();
  await press(page, 'Letters');
  return { application, page };
}

/**
 * A name can stand on the page more than once, and Playwright refuses to click when a locator
 * matches several elements; hence the first one.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click();
const see = (page: Page, text: string) => page.getByText(text, { exact: true }).first().waitFor();

/** Lets the session end while the cloud works on documents. */
async function signOutDuringJobs(): Promise<void> {
  // Once a job has been polled, the cloud has documents of this run in hand, so the session ends
  // in the middle of the work and not before it.
  await eventuallySubmitted();
  // Renewal is refused before the access tokens expire. The other way round, the application could
  // fetch a new token in between and stay signed in.
  await cloud.misbehave('identity.token', { kind: 'answer', status: 400, body: { error: 'invalid_grant' } });
  await cloud.expireAccessTokens();
}

async function eventuallySubmitted(): Promise<void> {
  // Asks the control every 50 ms whether a poll has been recorded. It has no limit of its own, so
  // without a submitted job only the test's timeout ends it.
  while ((await cloud.requests('documents.poll')).length === 0) await new Promise((resolve) => setTimeout(resolve, 50));
}

it('leads from a missing password to the right one', async () => {
  // The sample has two passwords: "open" only lets one read it, while "owner" also allows the
  // changes that unlocking needs. The test tries none, then the weaker, then the right one.
  const { page } = await open(step('unprotect', 'Unprotect PDF'), { 'a.pdf': protectedDocument(pdf, 'open') });
  // Expects the password field to be on the page already, so the button that leads to it has to be
  // pressed first.
  const type = async (password: string) => {
    await page.getByRole('textbox', { name: 'Current password' }).fill(password);
    await press(page, 'Save');
    await press(page, 'Retry this file');
  };
  await press(page, 'Run workflow');
  await see(page, 'Unprotect PDF has no password to unlock this file with.');
  await press(page, 'Add the password');
  await type('open');
  await see(
    page,
    'The password in Unprotect PDF only opens this file. Unlocking it takes the one that allows changes.',
  );
  await press(page, 'Change the password');
  await type('owner');
  await see(page, '1 document processed · Saved to Processed');
});

it('blames the service for its own failures, and a document for what is wrong with it', async () => {
  const { page } = await open(OPTIMIZE, { 'a.pdf': pdf, 'b.pdf': pdf });
  const failure = { title: 'Internal server error', detail: 'NullReferenceException' };
  await cloud.misbehave('documents.submit', { kind: 'answer', status: 500, body: failure });
  await press(page, 'Run workflow');
  await see(page, "Something went wrong on Ostrel's side. This is usually temporary.");
  await cloud.behave();
  // Nobody may be led from there into this computer's own network.
  const headers = { location: 'https://localhost/result.pdf' };
  await cloud.misbehave('documents.download', { kind: 'answer', status: 302, headers });
  await press(page, 'Retry the 2 files');
  // The message awaited next is the same as the one from the first failure. Waiting until the
  // retry has removed this button keeps the old text from passing for the new one.
  await page.getByRole('button', { name: 'Retry the 2 files' }).first().waitFor({ state: 'detached' });
  await see(page, "Something went wrong on Ostrel's side. This is usually temporary.");
  await cloud.behave();
  await press(page, 'Retry the 2 files');
  await see(page, '2 documents processed · Saved to Processed');

  // Links out of the folder, which the application may not follow, are no lost connection.
  mkdirSync(inHome('Private'));
  writeFileSync(inHome('Private/c.pdf'), pdf);
  // Three links join the two real files, which makes five documents: a and b succeed, while c, d
  // and e lead out of the folder and fail.
  for (const name of ['c', 'd', 'e']) symlinkSync(inHome('Private/c.pdf'), inHome('Incoming', `${name}.pdf`));
  await press(page, 'Run workflow');
  await see(page, '2 of 5 documents processed. 3 failed.');
  // count looks only once and doesn't wait, so the failure has to be on the page before the
  // absence of the offline message means anything.
  await page.getByRole('button', { name: 'Show in folder', exact: true }).waitFor();
  expect(await page.getByText("You're offline.").count()).toBe(0);
});

it('offers the folder of a damaged document where the step has no settings', async () => {
  // Plain text under a Word file's name, so the content doesn't fit the extension.
  const { page } = await open(step('convert', 'Word, Excel or PowerPoint to PDF'), { 'a.docx': 'Dear Ms Costa' });
  await press(page, 'Run workflow');
  await see(page, '“a.docx” is damaged, or not of the kind that its name says.');
  await page.getByRole('button', { name: 'Show in folder', exact: true }).waitFor();
});

it("asks for the watermark's picture before the run", async () => {
  // In a folder that the application may read, as if it had been picked.
  const logo = inHome('Processed/logo.png');
  // The stored path leads to no file yet, so the question has to appear before any run is started.
  const { page } = await open(step('watermark', 'Watermark PDF', { secondFilePath: logo }), { 'a.pdf': pdf });
  await see(page, "Ostrel Orvend can't read logo.png. Choose the picture again.");
  copyFileSync('host/assets/icon.png', logo);
  // Stands for coming back to the window after the picture was put in place, upon which the
  // application looks for it again.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.getByText("can't read logo.png").waitFor({ state: 'detached' });
  await press(page, 'Run workflow');
  await see(page, '1 document processed · Saved to Processed');
});

it('goes on after a sign-out during a run by hand', async () => {
  const { application, page } = await open(OPTIMIZE, { 'a.pdf': pdf, 'b.pdf': pdf });
  // Three seconds for each job leave time to end the session while the run is still going.
  await cloud.misbehave('documents.submit', { kind: 'job', takesMs: 3_000 });
  await press(page, 'Run workflow');
  await signOutDuringJobs();
  await see(page, 'You were signed out during the run.');
  // The identity service has to accept requests again before the browser sign-in, which would fail
  // otherwise.
  await cloud.behave();
  await press(page, 'Sign in and retry');
  await application.signInWithBrowser(ANA);
  await see(page, '2 documents processed · Saved to Processed');
  expect(results()).toEqual(['a.pdf', 'b.pdf']);
});

it('shows at once which folder an automatic run lacks', async () => {
  const { page } = await open(OPTIMIZE, {}, true);
  await page.getByRole('switch', { name: 'Turn on automatic runs' }).click();
  await see(page, 'Runs automatically');
  // The results folder disappears only after automatic runs are on, so the new file below starts a
  // run that has nowhere to save.
  renameSync(inHome('Processed'), inHome('Moved'));
  writeFileSync(inHome('Incoming/a.pdf'), pdf);
  await see(page, "Can't find Processed. It may have been moved or renamed, or its drive is disconnected.");
  await see(page, 'Needs setup');
});

it('makes the row that lacked a value once it has one, and no other again', async () => {
  // Lies in Processed, which the application may read, and therefore turns up in the results at
  // the end.
  const data = inHome('Processed/pupils.csv');
  // One document times three rows makes three results. Bob's row has no code, so Protect PDF gets
  // no password there and one of the three fails.
  writeFileSync(data, 'name,code\nAda,1\nBob,\nCyd,3\n');
  const { page } = await open(
    [
      step('import-data', 'Import data', { dataSourcePath: data, namingTemplate: '{{name}}' }),
      step('protect', 'Protect PDF', { ownerPassword: '{{code}}' }),
    ],
    { 'a.pdf': pdf },
  );
  await press(page, 'Run workflow');
  await see(page, '2 of 3 documents processed. 1 failed.');
  // Only Bob's missing code is filled in; Ada and Cyd stay as they were and must not be made
  // again.
  writeFileSync(data, 'name,code\nAda,1\nBob,2\nCyd,3\n');
  await press(page, 'See details');
  await press(page, 'Run again for the failed file');
  await page.getByText('The rows that were left now make “Bob”. Select to run them.').click();
  await see(page, '1 document processed · Saved to Processed');
  // The naming template takes each file's name from its row, so a second run for Ada or Cyd would
  // show here as an additional file.
  expect(results()).toEqual(['Ada.pdf', 'Bob.pdf', 'Cyd.pdf', 'pupils.csv']);
});

it('goes on with another account where the service refuses the first, and makes nothing twice', async () => {
  const { application, page } = await open(OPTIMIZE, { 'a.pdf': pdf, 'b.pdf': pdf });
  // The first submission passes and the later ones are refused, so one document is done and one is
  // left for the other account.
  await cloud.misbehave('documents.submit', { kind: 'answer', status: 403 }, { after: 1 });
  await press(page, 'Run workflow');
  await see(page, '1 of 2 documents processed. 1 failed.');
  await cloud.behave();
  await press(page, 'Change account and retry');
  await application.signInWithBrowser({ name: 'Ben Okri', email: 'ben.okri@example.com' });
  // One document, not two: what the first account finished isn't done again.
  await see(page, '1 document processed · Saved to Processed');
  expect(results()).toEqual(['a.pdf', 'b.pdf']);
});

it('says the same everywhere of documents that wait after a sign-out, and makes them once', async () => {
  // Starts without documents, so the two files written later are the only ones that an automatic
  // run can pick up.
  const { application, page } = await open(OPTIMIZE, {}, true);
  await page.getByRole('switch', { name: 'Turn on automatic runs' }).click();
  await see(page, 'Runs automatically');
  await cloud.misbehave('documents.submit', { kind: 'job', takesMs: 3_000 });
  for (const name of ['a.pdf', 'b.pdf']) writeFileSync(inHome('Incoming', name), pdf);
  await signOutDuringJobs();
  await see(page, "Sign in to run workflows. 2 new files are waiting and will run once you're back.");
  await see(page, "2 files are waiting and will run once you're signed back in.");
  // Waiting files run by themselves after the sign-in, so no button may offer to run them. Both
  // messages are awaited first because count doesn't wait.
  expect(await page.getByRole('button', { name: /retry|run the/i }).count()).toBe(0);
  await cloud.behave();
  await press(page, 'Sign in');
  await application.signInWithBrowser(ANA);
  // No button starts this run, so the folder is watched until both results are there.
  await eventually(() => results().length === 2, 'both results');
  await see(page, '2 documents processed · Saved to Processed');
});
