/*
 * Sets up workflow steps through their forms, as a person would, and checks what is stored, what
 * the forms show after a restart and what the steps then do to documents. Each case has a workflow
 * and two folders of its own, but all share one application, one display and one home. The order
 * of the blocks matters: the first stores the steps, and the later ones open them again. `page` is
 * replaced at the restart, and the helpers read it when they are called.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { PersistedStep } from '@orvend/core-utils';
import { TOOL_CATALOG, isStepOffered } from '@orvend/core-utils';
import { version } from '../../package.json';
import type { SettingsWindow } from '../steps/forms/choices';
import type { FormCase } from '../steps/forms/form-case';
import { FORM_CASES } from '../steps/forms/form-cases';
import { writeStamps } from '../steps/forms/watermark-cases';
import { Application } from './application';
import { Screen } from './screen';
import { useServices } from './use-services';

/** Whether to try all cases, as `e2e/steps/forms` does. That takes some minutes. */
const all = process.env['ORVEND_ALL_CASES'] !== undefined;
const cases = FORM_CASES.filter(({ isQuick }) => all || isQuick);
const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };

const home = mkdtempSync(join(tmpdir(), 'step-forms-'));
const foldersOf = ({ name }: FormCase) => {
  // The position in the full list names the folder, so the third case works in `2/Documents` and
  // `2/Results`. Case names have to be unique, since the first match is taken.
  const place = String(FORM_CASES.findIndex((entry) => entry.name === name));
  return { sourceFolder: join(home, place, 'Documents'), destFolder: join(home, place, 'Results') };
};

useServices();
let screen: Screen;
let application: Application;
let page: Page;
beforeAll(async () => {
  await writeStamps();
  screen = await Screen.open();
  application = new Application(home, { env: { ...screen.env, ORVEND_HEADLESS: '' } });
  // The workflows start without steps, and are all written before the application first opens.
  const savedWorkflows = cases.map((entry) => {
    const folders = foldersOf(entry);
    for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true });
    return { id: entry.name, name: entry.name, stepCount: 0, lastSavedAt: '', mode: 'manual', ...folders };
  });
  mkdirSync(application.dataFolder, { recursive: true });
  const settings = { schemaVersion: 12, lastAppVersion: version, onboardingCompleted: true, savedWorkflows };
  writeFileSync(join(application.dataFolder, 'settings.json'), JSON.stringify(settings));
  await openApplication();
  await button('Sign in').click();
  await application.signInWithBrowser(ana);
  await button('Sign in').waitFor({ state: 'detached' });
});
afterAll(async () => {
  await application.quit();
  screen.close();
  // Tries again for a while if a folder is still busy or gets a new file during the removal.
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
});

async function openApplication(): Promise<void> {
  page = await application.open();
}

const button = (name: string) => page.getByRole('button', { name, exact: true });

async function openWorkflow({ name }: FormCase): Promise<void> {
  // A previous case that failed may have left a dialog open.
  while (await page.getByRole('dialog').isVisible()) await page.keyboard.press('Escape');
  await page.getByRole('link', { name: 'Workflows', exact: true }).click();
  // The list first draws only its beginning, so the workflow is searched.
  await page.getByRole('textbox', { name: 'Search your workflows' }).fill(name);
  await button(name).click();
}

/**
 * Made anew for each use, so that it refers to the current page also after the restart.
 */
const settingsWindow = (): SettingsWindow => ({
  window: page.getByRole('dialog'),
  pickFile: (path) => screen.pick('Open', path),
});

async function saveSettings(): Promise<void> {
  await button('Save').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

/** The stored settings of the workflow's steps, by the steps' names. */
async function storedSteps({ name }: FormCase): Promise<unknown> {
  // The function runs inside the page and can't see variables of the test, so the name is passed
  // as its argument. A workflow without a document gives an empty object in the end.
  const steps = await page.evaluate(async (id) => {
    type Stored = { id: string; document?: { steps: PersistedStep[] } }[];
    const { orvendAPI } = window as unknown as { orvendAPI: { invoke(kind: string, key: string): Promise<Stored> } };
    return (await orvendAPI.invoke('settings:get', 'savedWorkflows')).find((entry) => entry.id === id)?.document?.steps;
  }, name);
  // Steps of the same name would fall together here, and the last would win.
  return Object.fromEntries((steps ?? []).map(({ blockName, parameterValues }) => [blockName, parameterValues]));
}

it('the cases leave out no step on offer, nor a choice that it has', () => {
  // Compares the catalog with all cases, also when just the quick ones are run. A step without a
  // case is reported by its name, and a parameter that no case sets as "step: parameter". If the
  // options are a, b and c, and the cases store "a,b", the report is "step: c".
  const missing = TOOL_CATALOG.filter(({ id }) => isStepOffered(id)).flatMap(({ name, parameters }) => {
    const stored = FORM_CASES.map((entry) => entry.stored[name]).filter((values) => values !== undefined);
    if (stored.length === 0) return [name];
    return parameters.flatMap(({ name: parameter, options, piiGroups }) => {
      // A parameter with several choices stores them in one string, separated by commas.
      const chosen = stored.flatMap((values) => values[parameter]?.split(',') ?? []);
      // A parameter without a list of choices just needs a value in some case.
      const choices = options ?? piiGroups?.flatMap(({ types }) => types) ?? [];
      if (chosen.length === 0) return [`${name}: ${parameter}`];
      return choices.filter((choice) => !chosen.includes(choice)).map((choice) => `${name}: ${choice}`);
    });
  });
  expect(missing).toEqual([]);
});

describe('a step is found, set and stored', () => {
  it.for(cases)('$name', async (entry) => {
    await openWorkflow(entry);
    await button('Add step').click();
    await page.getByRole('textbox', { name: 'Search steps' }).pressSequentially(entry.search);
    await button(`Add ${entry.offer}`).click();
    for (const choice of entry.choices) await choice.make(settingsWindow());
    // A step without choices has nothing to save here, and is expected in the store right after it
    // was added.
    if (entry.choices.length > 0) await saveSettings();
    // Polled, since the settings may be stored a moment after the window has closed.
    await expect.poll(() => storedSteps(entry)).toEqual(entry.stored);
  });
});

it('a press beside an open drop-down list does what it says', async () => {
  // Uses the step that the block above has stored for this case.
  const merge = cases.find(({ stored }) => 'Merge PDFs' in stored);
  if (merge) await openWorkflow(merge);
  await button('Edit step 1: Merge PDFs').click();
  await page.getByRole('combobox').click();
  await page.getByRole('option').first().waitFor();
  // The list is still open here. This one click has to close the whole dialog, not merely the
  // list.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

describe('the next day it shows how it was set, and does that', () => {
  beforeAll(async () => {
    // After quitting, the forms can show just what was stored, not what the old page still held.
    await application.quit();
    await openApplication();
  });

  it.for(cases)('$name', async (entry) => {
    const { sourceFolder, destFolder } = foldersOf(entry);
    // The documents are made once and kept, so that `judge` compares the results with the very
    // bytes that were written.
    const sources = new Map<string, Buffer>();
    for (const [name, document] of Object.entries(entry.documents)) sources.set(name, await document());
    for (const [name, content] of sources) writeFileSync(join(sourceFolder, name), content);

    await openWorkflow(entry);
    // A case has a single step, so the first stored name is its name.
    await button(`Edit step 1: ${Object.keys(entry.stored)[0]}`).click();
    const form = settingsWindow();
    for (const { name, shown, read } of entry.choices)
      await expect.poll(() => read(form), { message: name }).toBe(shown);
    if (entry.choices.length === 0) await form.window.getByText('This step has no settings.').waitFor();
    // Saved without a change on purpose. The last check of the test shows that this altered
    // nothing.
    await saveSettings();

    await button('Run workflow').click();
    // Matches a good outcome as well as a bad one, so a failed run ends the test with its own
    // message instead of a timeout.
    const outcome = page.getByText(/^(?:Nothing was saved|\d+ (?:of \d+ )?documents? )/).first();
    expect(await outcome.innerText()).toMatch(/ · Saved to Results$/);
    // Numbers are compared by value, so "2.pdf" comes before "10.pdf" and `judge` gets the results
    // in a steady order.
    const names = readdirSync(destFolder).sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
    const results = names.map((name) => {
      const path = join(destFolder, name);
      return { name, path, bytes: readFileSync(path) };
    });
    await entry.judge(results, sources);
    expect(await storedSteps(entry), 'nothing was changed').toEqual(entry.stored);
  });
});
