/*
 * Takes a newcomer through the whole first day with one kind of input: setup, a workflow from a
 * template, a failed document and its fix, a step from the assistant, automatic runs with the
 * window closed, and a restart. The parts build on each other in one application, so each needs
 * the workflow, the passwords and the documents that the earlier ones left. Screen answers the
 * folder dialogs and Notices the notifications, both of which lie outside the page. At the end the
 * stored files are searched for tokens that can be read.
 */
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { letter } from '../runs/documents';
import { Application } from './application';
import { barriers } from './barriers';
import { counting, keyboard, mouse } from './hands';
import { Notices } from './notices';
import { Screen } from './screen';
import { useServices } from './use-services';

const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };

const inHome = useTempFolder();
useServices();
let screen: Screen;
let notices: Notices;
// Both are opened once and serve the mouse's and the keyboard's case alike.
beforeAll(async () => {
  screen = await Screen.open();
  notices = await Notices.open();
});
afterAll(async () => {
  notices.close();
  screen.close();
});

it.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
])('leads a newcomer by %s alone through the first day, and knows all of it on the next', async (way, hands) => {
  const documents = inHome('Incoming');
  const results = inHome('Archive');
  for (const folder of [documents, results]) mkdirSync(folder);
  // Whatever is put in this way is protected, so it gets through only when the workflow unlocks it
  // with the right password.
  const put = async (name: string) => {
    writeFileSync(join(documents, name), protectedDocument(await letter(name)));
  };
  // The only unprotected document. It succeeds in the first run while Locked.pdf fails, hence "1
  // of 2".
  writeFileSync(join(documents, 'Open.pdf'), await letter('Open'));
  await put('Locked.pdf');

  // With the screen's environment the window opens where screen.pick can reach its folder dialogs.
  const application = new Application(inHome(), { env: { ...screen.env, ORVEND_HEADLESS: '' } });
  try {
    // The helpers below read this variable at each call, so after the restart they work on the new
    // page without being made again.
    let page = await application.open();
    const { press, type, done } = counting(hands);
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
    const link = (name: string) => page.getByRole('link', { name, exact: true });
    const field = (name: string) => page.getByRole('textbox', { name, exact: true });
    const see = (text: string) => page.getByText(text, { exact: true }).waitFor();
    const expectNoBarriers = async () => expect(await barriers(page)).toEqual([]);

    // The first-run setup.
    await expectNoBarriers();
    await press(button('Get Started'));
    await press(button('Sign in with Ostrel'));
    await application.signInWithBrowser(ana);
    await see('Connection confirmed.');
    await expectNoBarriers();
    await press(button('Continue'));
    await press(button('Get Started'));

    // A workflow from a template, up to its first result.
    await see('Popular templates');
    await expectNoBarriers();
    await press(button(/^Archive invoices/));
    await press(button('Change documents folder'));
    await screen.pick('Choose the folder with your documents', documents);
    await press(button('Change results folder'));
    await screen.pick('Choose where to save results', results);
    await press(button('Edit step 3: Protect PDF'));
    await type(field('Password for permissions'), 'secret');
    await press(button('Save'));
    await press(button('Run workflow'));
    await see('1 of 2 documents processed. 1 failed.');
    console.info(`To the first result by ${way}: ${done.presses} presses, ${done.texts} typed, 2 folders chosen`);
    expect(done).toEqual({ presses: 11, texts: 1 });
    await expectNoBarriers();

    // A document that failed, and its fix.
    await press(button('See details'));
    await see('Files are password protected');
    await expectNoBarriers();
    await press(button('Add Unprotect PDF'));
    await type(field('Current password'), 'owner');
    await press(button('Save'));

    // The assistant adds a step.
    await press(button('Ostrel Assistant'));
    await type(field('Message'), 'Make them smaller too');
    await page.keyboard.press('Enter');
    await see('ADDED 1 STEP');
    await button('Edit step 3: Optimize PDF').waitFor();
    await expectNoBarriers();

    await press(link('History'));
    await press(button('Open run of Archive invoices'));
    // Open.pdf is done already, so the run takes only Locked.pdf, now with the password and the
    // added step.
    await press(button('Run again for the failed file'));
    await see('1 document processed · Saved to Archive');

    // The workflow runs automatically, even while the window is closed.
    await press(button('Turn on'));
    await press(page.getByRole('switch', { name: 'Turn on automatic runs' }));
    await see('Watching');
    // Closes the window as a person would, with its handlers run. The same page is used again once
    // the notice is pressed, so it has to outlive the closing.
    await page.close({ runBeforeUnload: true });
    await put('Dropped.pdf');
    await notices.press('Archive invoices · 1 document processed');
    await page.getByText(/· Automatic run$/).waitFor();
    await press(link('History'));
    // The three are the first run, the one for the failed file and the automatic one. Polling
    // allows for a list that fills a moment later.
    await expect.poll(() => button('Open run of Archive invoices').count()).toBe(3);
    await expectNoBarriers();

    // The application is started again on the next day.
    await application.quit();
    page = await application.open();
    await press(link('Settings'));
    await see(ana.name);
    await expectNoBarriers();
    await press(link('Workflows'));
    await press(button('Archive invoices'));
    await see('Watching');
    // A result proves that both stored passwords are still there.
    await put('Next day.pdf');
    await see('1 document processed · Saved to Archive');
    // One result for each way of running: Open.pdf by hand, Locked.pdf by running again,
    // Dropped.pdf with the window closed and Next day.pdf after the restart.
    expect(readdirSync(results).sort()).toEqual(['Dropped.pdf', 'Locked.pdf', 'Next day.pdf', 'Open.pdf']);
  } finally {
    await application.quit();
  }

  // Read only after the application has quit, when it writes nothing more. Folders are left out,
  // and so is what they hold.
  const files = readdirSync(application.dataFolder, { withFileTypes: true }).filter((entry) => entry.isFile());
  // Shows that this is the folder in use; with an empty list the loop below would pass without
  // checking anything.
  expect(files.map((entry) => entry.name)).toContain('settings.json');
  // Sealed texts hold any three letters; tokens hold these after a dot, too.
  for (const { name } of files) {
    // In base64, eyJ is how a JSON object with a quoted first key begins, as both the header and
    // the payload of a JWT do.
    expect(readFileSync(join(application.dataFolder, name), 'utf8')).not.toMatch(
      /refresh_token|access_token|eyJ[\w-]+\.eyJ/,
    );
  }
});
