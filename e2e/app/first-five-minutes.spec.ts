/*
 * Leads a newcomer through the setup to Home, restarts the application and checks that the sign-in
 * has lasted, and separately starts it on damaged settings. On the way, barriers runs axe-core
 * inside the page and returns what it finds as texts, so an empty list is a pass. Both tests share
 * the services, which start once, but each has an application of its own.
 */
import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type AxeCore from 'axe-core';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { Application, startServices } from './application';

/**
 * Read as text because it has to run in the page, not here. An ES module has no require of its
 * own, so one is made to find the file in the package.
 */
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };

const inHome = useTempFolder();
let services: Awaited<ReturnType<typeof startServices>>;
beforeAll(async () => {
  services = await startServices();
});
afterAll(() => services.stop());

/** What stands in the way of people who see, hear or move differently. */
async function barriers(page: Page): Promise<string[]> {
  // While a colour fades in, its contrast is nobody's.
  await page.waitForFunction(() =>
    document.getAnimations().every(({ playState, effect }) => {
      // An animation that repeats for ever never stops running; without this exception the wait
      // would not end.
      return playState !== 'running' || effect?.getComputedTiming().iterations === Infinity;
    }),
  );
  // Defines axe as a global of the page, which the next call relies on. A page that was loaded
  // anew needs it again, so it is done at each check.
  await page.evaluate(axe);
  return page.evaluate(async () => {
    // This function runs in the page and can't see the constant of the same name above, which
    // holds only the source text.
    const { axe } = globalThis as unknown as { axe: typeof AxeCore };
    const { violations } = await axe.run({ runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'] });
    // Each text names the rule and the elements that break it, so a failed comparison with the
    // empty list tells what to look for.
    return violations.map(({ id, nodes }) => `${id}: ${nodes.map((node) => node.html).join(' ')}`);
  });
}

it('leads a newcomer from nothing to a signed-in Home, which is still there the next day', async () => {
  const application = new Application(inHome());
  try {
    let page = await application.open();
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

    expect(await barriers(page)).toEqual([]);
    await press('Get Started');
    await press('Sign in with Ostrel');
    await application.signInWithBrowser(ana);
    await page.getByText('Connection confirmed.').waitFor();
    expect(await barriers(page)).toEqual([]);
    await press('Continue');
    // Chosen by its place as the last button on the page, so another button after it would be
    // pressed instead.
    await page.getByRole('button').last().click();
    await page.waitForURL(/#\/home$/);
    expect(await barriers(page)).toEqual([]);

    await application.quit();
    // The restart gives a new page. press reads the variable and not the old page, so it would
    // follow.
    page = await application.open();
    await page.waitForURL(/#\/home$/);
    for (const name of ['Workflows', 'History', 'Settings']) {
      await page.getByRole('link', { name, exact: true }).click();
      await page.getByRole('heading', { level: 1 }).waitFor();
      expect(await barriers(page)).toEqual([]);
    }
    // The loop ends on Settings, which is where the name of the account is looked for.
    await page.getByText(ana.name).waitFor();
  } finally {
    await application.quit();
  }

  const files = readdirSync(application.dataFolder, { withFileTypes: true }).filter((entry) => entry.isFile());
  // Makes sure that the search below has at least one file to look into.
  expect(files.map((entry) => entry.name)).toContain('settings.json');
  for (const { name } of files) {
    expect(readFileSync(join(application.dataFolder, name), 'utf8')).not.toMatch(/refresh_token|access_token|eyJ/);
  }
});

it('tells of damaged settings in a toast that moves nothing', async () => {
  const application = new Application(inHome());
  mkdirSync(application.dataFolder, { recursive: true });
  // The JSON ends inside a string, so parsing it fails.
  writeFileSync(join(application.dataFolder, 'settings.json'), '{ "theme": "da');
  try {
    const page = await application.open();
    await page.locator('.toast').waitFor();
    expect(await barriers(page)).toEqual([]);
    // The words for screen readers stand in the page as well, and must take no room there.
    expect(await page.evaluate(() => document.documentElement.scrollHeight - window.innerHeight)).toBe(0);
  } finally {
    await application.quit();
  }
});
