/*
 * Takes the application from sign-in and a template through a half-failed run, a repaired rerun
 * and an automatic run, then restarts it and lets one more document arrive. The test body runs
 * twice, once with the mouse and once with the keyboard, through the same press and type
 * functions. Both rounds share the services and the screen opened beforehand, but each needs fresh
 * folders, because creating one that exists would throw. Each stage builds on the state the one
 * before it left behind, so the steps can't be reordered.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { version } from '../../package.json';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { letter } from '../runs/documents';
import { Application, startServices } from './application';
import { keyboard, mouse } from './hands';
import { Screen } from './screen';

// Each road takes half a minute, and several times that on a busy machine.
vi.setConfig({ testTimeout: 300_000 });

const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };

const inHome = useTempFolder();
let services: Awaited<ReturnType<typeof startServices>>;
let screen: Screen;
beforeAll(async () => {
  services = await startServices();
  screen = await Screen.open();
});
afterAll(async () => {
  screen.close();
  await services.stop();
});

it.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
])('leads by %s alone from a template to results that are there again the next day', async (_, { press, type }) => {
  const [documents, results] = [inHome('Incoming'), inHome('Archive')];
  for (const folder of [documents, results]) mkdirSync(folder);
  // The document must be protected before it is written, so that a run without the right password
  // fails on it.
  const put = async (name: string) => {
    writeFileSync(join(documents, name), protectedDocument(await letter(name)));
  };
  writeFileSync(join(documents, 'Open.pdf'), await letter('Open'));
  await put('Locked.pdf');

  const application = new Application(inHome(), { env: { ...screen.env, ORVEND_HEADLESS: '' } });
  // The application hasn't run yet, so the test creates its data folder and puts the settings
  // there before the first start, which reads them as a completed onboarding.
  mkdirSync(application.dataFolder, { recursive: true });
  const settings = { schemaVersion: 12, lastAppVersion: version, onboardingCompleted: true };
  writeFileSync(join(application.dataFolder, 'settings.json'), JSON.stringify(settings));
  try {
    let page = await application.open();
    // These helpers read the variable page at the moment they are called, so they work on the new
    // page after the restart without being defined again.
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
    const link = (name: string) => page.getByRole('link', { name, exact: true });
    const oneSaved = () => page.getByText('1 document processed · Saved to Archive').waitFor();

    await press(button('Sign in'));
    await application.signInWithBrowser(ana);
    await button('Sign in').waitFor({ state: 'detached' });
    await press(link('Workflows'));
    await press(button('Browse templates'));
    await press(button(/^Archive invoices/));
    await press(button('Change documents folder'));
    await screen.pick('Choose the folder with your documents', documents);
    await press(button('Change results folder'));
    await screen.pick('Choose where to save results', results);

    // Greyed out, it says what is missing.
    await press(button('Run workflow'));
    await press(page.getByRole('menuitem', { name: 'Needs a password' }));
    await type(page.getByRole('textbox', { name: 'Owner Password' }), 'secret');
    await press(button('Save'));
    await press(button('Run workflow'));
    // Open.pdf succeeds and Locked.pdf fails, because the workflow has no step yet that removes a
    // password: 1 of 2.
    await page.getByText('1 of 2 documents processed. 1 failed.').waitFor();

    await press(button('See details'));
    await press(button('Add Unprotect PDF'));
    await press(button('Edit step 1: Unprotect PDF'));
    // This password opens the incoming documents, while "secret" above is the one the workflow
    // puts on its results.
    await type(page.getByRole('textbox', { name: 'Password' }), 'owner');
    await press(button('Save'));
    await press(link('History'));
    await press(button('Open run of Archive invoices'));
    await press(button('Run again for the failed file'));
    await oneSaved();

    await press(button('Automatic'));
    await press(page.getByRole('switch', { name: 'Turn on automatic runs' }));
    // The next document may arrive only once the folder is watched, so that it counts as a new
    // arrival.
    await page.getByText('Watching', { exact: true }).waitFor();
    await put('Dropped.pdf');
    // Open.pdf, Locked.pdf and Dropped.pdf make three files, of which only the last is processed
    // now.
    await page.getByText('Incoming · 3 files').waitFor();
    await oneSaved();

    await application.quit();
    page = await application.open();
    await press(link('History'));
    // Three runs: the first with its failure, the rerun of Locked.pdf, and the automatic one for
    // Dropped.pdf.
    await expect.poll(() => button('Open run of Archive invoices').count()).toBe(3);
    await press(link('Workflows'));
    await press(button('Archive invoices'));
    await page.getByText('Watching', { exact: true }).waitFor();
    // Without the two passwords there would be no further result.
    await put('Next day.pdf');
    await oneSaved();
    expect(readdirSync(results).sort()).toEqual(['Dropped.pdf', 'Locked.pdf', 'Next day.pdf', 'Open.pdf']);
  } finally {
    await application.quit();
  }
});
