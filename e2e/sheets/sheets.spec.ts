import { mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { AxeResults } from 'axe-core';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser, openState } from './open-state';
import { STATES } from './states';

/**
 * Draws every state of `states.ts` in a window of usual size, in the smallest and in a large one, in light and dark colours and
 * in those of a system in high contrast, and checks its accessibility.
 *
 *   npx vitest run --config e2e/sheets/vitest.config.ts [-t settings]
 *
 * The pictures are in /tmp/orvend-sheets, or in the folder that the variable SHEETS names.
 */
const SIZES = [
  { width: 1280, height: 800 },
  { width: 1024, height: 680 },
  { width: 1920, height: 1080 },
];
const THEMES = ['light', 'dark', 'contrast'] as const;
const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

const folder = inject('sheets');
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
let browser: Browser;

beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  browser = await launchBrowser();
});
afterAll(() => browser.close());

it.each(Object.entries(STATES))('%s', async (name, state) => {
  const page = await openState(browser, folder, state, SIZES[0]);
  await page.evaluate(axe);
  // Waits until the page has drawn the last answers of the main process.
  await page.waitForTimeout(300);
  const findings: string[] = [];
  for (const theme of THEMES) {
    await page.evaluate((value) => (document.documentElement.dataset['theme'] = value), theme);
    await page.emulateMedia({ forcedColors: theme === 'contrast' ? 'active' : 'none' });
    const pictures: Buffer[] = [];
    for (const size of SIZES) {
      await page.setViewportSize(size);
      pictures.push(await page.screenshot({ animations: 'disabled', fullPage: true }));
      findings.push(...(await audit(page)).map((finding) => `${theme}, ${size.width} px: ${finding}`));
    }
    await saveSheet(theme === 'light' ? name : `${name}-${theme}`, pictures);
  }
  await page.close();
  expect(findings).toEqual([]);
});

async function audit(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(
    (rules) =>
      (window as unknown as { axe: { run: (options: object) => Promise<AxeResults> } }).axe.run({ runOnly: rules }),
    RULES,
  );
  return violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id} at ${target.join(' ')}`));
}

/** Saves the pictures of all window sizes side by side as one file. */
async function saveSheet(name: string, pictures: readonly Buffer[]): Promise<void> {
  const page = await browser.newPage({ viewport: { width: 2400, height: 800 } });
  const images = pictures.map((picture) => `<img src="data:image/png;base64,${picture.toString('base64')}">`);
  await page.setContent(
    `<div style="display: inline-flex; align-items: flex-start; gap: 24px">${images.join('')}</div>`,
  );
  await page.locator('div').screenshot({ path: join(folder, `${name}.png`) });
  await page.close();
}
