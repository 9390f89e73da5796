/*
 * Checks that documents are processed without a question once somebody signs in, whether they have
 * waited for days or arrive during the sign-in. The first test writes a waiting run into the
 * history before the start, while the second lets the application run signed out and then drops
 * files into its folder. Both then sign in and wait for the results.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { manyPages } from '../runs/documents';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, automatic, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

it('runs what has waited for days until somebody signed in', async () => {
  const sourceFolder = inHome('Incoming');
  const destFolder = inHome('Archive');
  for (const folder of [sourceFolder, destFolder]) mkdirSync(folder);
  const results = () => readdirSync(destFolder).filter((name) => !name.startsWith('.'));
  const names = ['1.pdf', '2.pdf', '3.pdf'];
  const waitingFiles = names.map((name) => inHome('Incoming', name));
  const document = await manyPages(1);
  for (const path of waitingFiles) writeFileSync(path, document);
  // Three days of 86,400,000 milliseconds each before now.
  const before = new Date(Date.now() - 3 * 86_400_000).toISOString();
  // The entry describes a run that has done nothing yet: no successes, no failures, and an attempt
  // that waits because nobody was signed in. Its paths point at the files written above, and its
  // workflow id has to match the automatic workflow below.
  const row: RunHistoryEntry = {
    ...{ id: 'r', workflowId: 'Invoices', workflowName: 'Invoices', trigger: 'watch', logPath: '' },
    ...{ startedAt: before, completedAt: before, durationMs: 0, sourceFolder, destFolder },
    ...{ filesProcessed: names.length, succeeded: 0, failed: 0, creditsEstimate: 0 },
    attempt: {
      ...{ status: 'waiting', reason: 'signed-out', waitingSince: before, sourceFolder, destFolder },
      ...{ waitingFiles, waitingCount: names.length },
    },
  };
  const invoices = automatic(['Invoices', sourceFolder, destFolder]);
  const application = afterSetup(inHome('home'), {}, { ...invoices, runHistory: [row] });
  try {
    const page = await application.open();
    await page.getByText("3 new files are waiting and will run once you're back.").waitFor();
    await signIn(application, page, mouse);
    await eventually(() => results().length >= names.length, 'the results');
    // The names are already in sorted order, so they can be compared directly, and an extra result
    // would show up too.
    expect(results().sort()).toEqual(names);
  } finally {
    await application.quit();
  }
});

it('runs without a question what arrives while somebody signs in', async () => {
  const incoming = inHome('Incoming');
  const archive = inHome('Archive');
  for (const folder of [incoming, archive]) mkdirSync(folder);
  // The watched folders are taken out so that their delay can be lengthened and their list of seen
  // files emptied, while the other settings stay as they are.
  const { watchFolders, ...settings } = automatic(['Invoices', incoming, archive]);
  // Long enough that the person is signed in before the folder is looked at.
  const patient = watchFolders.map((watch) => ({ ...watch, debounceMs: 5_000, seenFiles: [] }));
  const application = afterSetup(inHome('home'), {}, { ...settings, watchFolders: patient });
  try {
    const page = await application.open();
    await page.getByRole('button', { name: 'Sign in', exact: true }).first().waitFor();
    const document = await manyPages(1);
    // Twenty-four is more than the 20 that full-disk.spec.ts gives as the limit for files that
    // arrived while the application was closed, so counting these as such would show.
    for (let number = 1; number <= 24; number++) writeFileSync(inHome('Incoming', `${number}.pdf`), document);
    await signIn(application, page, mouse);
    await eventually(() => readdirSync(archive).filter((name) => name.endsWith('.pdf')).length === 24, 'the results');
  } finally {
    await application.quit();
  }
});
