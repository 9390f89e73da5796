/*
 * Types passwords into a workflow's step in a real window and checks that they stay out of the
 * browser's prompts, a second workflow's fields and the files on disk. Pointer and keys go through
 * xdotool to a virtual display, so they reach the browser as a person's input would. Afterwards
 * the assistant is told two more passwords, one in a message and one in a draft. The files are
 * searched once the application has quit.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { version } from '../../package.json';
import { SecretSearch } from '../secrets/search';
import { Application } from './application';
import { Screen } from './screen';

const inHome = useTempFolder();
const PASSWORDS = ['Sommer2026!', 'Winter2027!'];
const SAID = ['Herbst2028!', 'Ostern2029!'];

const workflow = (name: string) => {
  const steps = [{ blockMethod: 'protect', blockName: 'Protect PDF', parameterValues: {} }];
  const document = { id: name, name, description: '', steps, schemaVersion: 3, createdAt: '', updatedAt: '' };
  return { id: name, name, stepCount: 1, lastSavedAt: '', mode: 'manual', sourceFolder: '', destFolder: '', document };
};

/** Counts the positions in the window that receive no pointer events, since a prompt of the browser covers them. */
async function coveredPlaces(page: Page, env: NodeJS.ProcessEnv): Promise<number> {
  // The listener is added in the capture phase, so no handler further down in the page can keep a
  // movement from it. The set counts a position once, however many events it gets.
  await page.evaluate(() => {
    const felt = new Set<string>();
    Object.assign(globalThis, { felt });
    addEventListener('pointermove', ({ clientX, clientY }) => felt.add(`${clientX} ${clientY}`), true);
  });
  // Four rows of five make 20 places. If the page felt 18 of them, 2 are covered.
  const places = [100, 300, 500, 700].flatMap((y) => [200, 700, 1050, 1200, 1350].map((x) => [x, y]));
  for (const place of places) {
    execFileSync('xdotool', ['mousemove', ...place.map(String)], { env });
    // Gives the movement time to arrive before the pointer jumps on.
    await wait(50);
  }
  return places.length - (await page.evaluate(() => (globalThis as unknown as { felt: Set<string> }).felt.size));
}

it('keeps passwords to itself: the browser neither asks for them nor fills them in, and no file has them', async () => {
  const screen = await Screen.open();
  const env = { ...process.env, ...screen.env };
  const application = new Application(inHome(), { env: { ...screen.env, ORVEND_HEADLESS: '' } });
  const atFirst = { schemaVersion: 12, lastAppVersion: version, onboardingCompleted: true };
  mkdirSync(application.dataFolder, { recursive: true });
  // Written before the first start, so that the application opens with its setup done and both
  // workflows in its list.
  writeFileSync(
    join(application.dataFolder, 'settings.json'),
    JSON.stringify({ ...atFirst, savedWorkflows: [workflow('First'), workflow('Second')] }),
  );
  try {
    const page = await application.open();
    const fields = page.getByRole('dialog').locator('input[type=password]');
    const openStep = async (name: string) => {
      await page.getByRole('link', { name: 'Workflows', exact: true }).click();
      await page.getByRole('button', { name, exact: true }).click();
      await page.locator('orvend-workflow-step-card').click();
      await fields.first().waitFor();
    };
    await openStep('First');
    for (const [index, password] of PASSWORDS.entries()) {
      await fields.nth(index).click();
      execFileSync('xdotool', ['type', '--delay', '20', password], { env });
    }
    await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
    // Without this wait, `openStep` could take the fields of the closing dialog for those of the
    // second workflow.
    await fields.first().waitFor({ state: 'detached' });
    await openStep('Second');
    // Time for the browser to offer saving the passwords, or to fill them in.
    await wait(2000);
    expect([await fields.nth(0).inputValue(), await fields.nth(1).inputValue()]).toEqual(['', '']);
    expect(await coveredPlaces(page, env)).toBe(0);

    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: 'Ostrel Assistant' }).click();
    const box = page.getByPlaceholder('Describe a workflow or ask for a change...');
    await box.fill(`Their password is ${SAID[0]}`);
    await box.press('Enter');
    await page.getByText("You're signed out.").waitFor();
    // This text is filled in but never sent, and then the page is left, so a stored draft would be
    // found as well.
    await box.fill(`Not sent: ${SAID[1]}`);
    await page.getByRole('link', { name: 'History', exact: true }).click();
    await wait(2000);
  } finally {
    // The application quits first, since its window needs the display, and since the checks below
    // read what it has left on disk.
    await application.quit();
    screen.close();
  }
  const settings = JSON.parse(readFileSync(join(application.dataFolder, 'settings.json'), 'utf8')) as object;
  expect(settings).toMatchObject({ assistantConversations: [{ sealed: expect.any(String) }] });
  // The opening words of the message are searched too, so a conversation in plain text is found
  // even if just the password was cut from it.
  expect(new SecretSearch([...PASSWORDS, ...SAID, 'Their password is ']).inFolder(inHome())).toEqual([]);
});
