/*
 * Puts older settings back under an application that has since processed another document, and
 * checks that it asks before running that document again. Before each test, an automatic workflow
 * from Drive to Results has already done 1.pdf. The tests then run 2.pdf, return to settings that
 * don't know it, and expect a question about one file. The application is quit before its settings
 * are touched.
 */
import { mkdirSync, readFileSync, readdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { letter } from '../runs/documents';
import type { Application } from './application';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, automatic, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

let application: Application;
const start = async (): Promise<void> => {
  application = afterSetup(inHome('home'), {}, automatic(['Invoices', inHome('Drive'), inHome('Results')]));
  await signIn(application, await application.open(), mouse);
};
const results = (): string[] => readdirSync(inHome('Results')).sort();
/**
 * A result has its document's name, so the run is over for this file once that name appears in
 * Results.
 */
const runNew = async (name: string): Promise<void> => {
  writeFileSync(inHome('Drive', name), await letter(name));
  await eventually(() => results().includes(name), name);
};
const isAskedAbout = async (page: Page, files: string): Promise<void> => {
  await page.getByText(`${files} in Drive may have run already.`).first().waitFor();
  await page.getByRole('button', { name: 'Run them', exact: true }).waitFor();
  // Both documents had their results before, so a further name here would mean that something ran
  // without an answer.
  expect(results()).toEqual(['1.pdf', '2.pdf']);
};

beforeEach(async () => {
  for (const folder of ['Drive', 'Results']) mkdirSync(inHome(folder));
  await start();
  await runNew('1.pdf');
});
afterEach(() => application.quit());

it('asks before it runs what the settings from a backup call new, though an empty folder stands in for its drive', async () => {
  await application.quit();
  const settings = join(application.dataFolder, 'settings.json');
  // Taken between the two runs, so it knows 1.pdf but not 2.pdf. That is the one file asked about
  // later.
  const backup = readFileSync(settings);
  await application.open();
  await runNew('2.pdf');
  await application.quit();

  writeFileSync(settings, backup);
  renameSync(inHome('Drive'), inHome('Unplugged'));
  mkdirSync(inHome('Drive'));
  await application.open();
  // The page has asked once what arrived, which it does as soon as it is signed in.
  const hasAsked = () => !/mayBeOutdated/.test(readFileSync(settings, 'utf8'));
  await eventually(hasAsked, 'the end of the catch-up');
  await application.quit();

  rmdirSync(inHome('Drive'));
  renameSync(inHome('Unplugged'), inHome('Drive'));
  await isAskedAbout(await application.open(), '1 file');
});

it('asks also when the folder of the settings was set aside and put back', async () => {
  await application.quit();
  // The folder set aside knows 1.pdf alone. `start` then makes new settings in the same home, and
  // 2.pdf runs under those.
  renameSync(application.dataFolder, inHome('aside'));
  await start();
  await runNew('2.pdf');
  await application.quit();
  // The newer folder has to go first, since a folder can't be renamed onto one that has content.
  rmSync(application.dataFolder, { recursive: true });
  renameSync(inHome('aside'), application.dataFolder);
  await isAskedAbout(await application.open(), '1 file');
});
