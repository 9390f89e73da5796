import { mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { AxeResults } from 'axe-core';
import { chromium } from 'playwright-core';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { PAGE_ORIGIN, PageFiles } from '../../platform/desktop/chromium/window/page-files';
import { CONTENT_SECURITY_POLICY } from '../../host/window-manager';
import { standIn } from './stand-in';
import type { State } from './states';
import { ORDINARY, STATES } from './states';

/**
 * Draws every state of `states.ts` at an ordinary size beside the smallest window, in light and dark colours, and
 * checks it for what keeps people out.
 *
 *   npx vitest run --config e2e/sheets/vitest.config.ts [-t settings]
 *
 * The pictures are in /tmp/orvend-sheets, or in the folder that the variable SHEETS names.
 */
const SIZES = [
  { width: 1280, height: 800 },
  { width: 1024, height: 680 },
];
const THEMES = ['light', 'dark'] as const;
const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

const folder = inject('sheets');
const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
let browser: Browser;

beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  browser = await chromium.launch({
    executablePath: '/usr/bin/chromium',
    ignoreDefaultArgs: ['--hide-scrollbars'],
  });
});
afterAll(() => browser.close());

it.each(Object.entries(STATES))('%s', async (name, state) => {
  const page = await open(state);
  const findings: string[] = [];
  for (const theme of THEMES) {
    await page.evaluate((value) => (document.documentElement.dataset['theme'] = value), theme);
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

/** Serves the built page as the desktop shell does, under its own rules. */
async function open(state: State): Promise<Page> {
  const page = await browser.newPage({ viewport: SIZES[0] ?? null, reducedMotion: 'reduce' });
  const files = new PageFiles({
    startPage: join(folder, entryOf(state), 'browser/index.html'),
    icon: '',
    headers: { 'Content-Security-Policy': CONTENT_SECURITY_POLICY },
  });
  await page.route(`${PAGE_ORIGIN}/**`, async (route, request) =>
    route.fulfill(await files.answer(request.url(), request.isNavigationRequest())),
  );
  await standIn(page, { ...ORDINARY, ...state.answers });
  await page.goto(`${PAGE_ORIGIN}/#${state.at ?? state.builder ?? ''}`);
  await page.locator('h1').first().waitFor();
  await state.then?.(page);
  await page.evaluate(() => document.fonts.ready);
  await page.evaluate(axe);
  // What the last answers changed is drawn with the next frame.
  await page.waitForTimeout(300);
  return page;
}

function entryOf({ at, builder }: State): string {
  if (at) return 'application';
  return builder ? 'builder' : 'kit';
}

async function audit(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(
    (rules) =>
      (window as unknown as { axe: { run: (options: object) => Promise<AxeResults> } }).axe.run({ runOnly: rules }),
    RULES,
  );
  return violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id} at ${target.join(' ')}`));
}

/** Both sizes beside each other in one picture. */
async function saveSheet(name: string, pictures: readonly Buffer[]): Promise<void> {
  const page = await browser.newPage({ viewport: { width: 2400, height: 800 } });
  const images = pictures.map((picture) => `<img src="data:image/png;base64,${picture.toString('base64')}">`);
  await page.setContent(
    `<div style="display: inline-flex; align-items: flex-start; gap: 24px">${images.join('')}</div>`,
  );
  await page.locator('div').screenshot({ path: join(folder, `${name}.png`) });
  await page.close();
}
