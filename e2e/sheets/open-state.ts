import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { Browser, Page } from 'playwright-core';
import { PAGE_ORIGIN, PageFiles } from '../../platform/desktop/chromium/window/page-files';
import { CONTENT_SECURITY_POLICY } from '../../host/window/window-manager';
import { standIn } from './stand-in';
import type { State } from './state';
import { ORDINARY } from './states';

export function launchBrowser(): Promise<Browser> {
  // Playwright hides scrollbars in a headless browser; without that argument they are drawn and
  // take up room.
  return chromium.launch({ executablePath: '/usr/bin/chromium', ignoreDefaultArgs: ['--hide-scrollbars'] });
}

/** Opens a state in the browser. The page is served with the same security rules as in the application. */
export async function openState(
  browser: Browser,
  folder: string,
  state: State,
  viewport = { width: 1280, height: 800 },
): Promise<Page> {
  const page = await browser.newPage({ viewport, reducedMotion: 'reduce' });
  const files = new PageFiles({
    startPage: join(folder, entryOf(state), 'browser/index.html'),
    icon: '',
    headers: { 'Content-Security-Policy': CONTENT_SECURITY_POLICY },
  });
  await page.route(`${PAGE_ORIGIN}/**`, async (route, request) =>
    route.fulfill(await files.answer(request.url(), request.isNavigationRequest())),
  );
  // The state's own answers come last and so replace the ordinary ones of the same kind.
  await standIn(page, { ...ORDINARY, ...state.answers });
  await page.goto(`${PAGE_ORIGIN}/#${state.at ?? state.builder ?? ''}`);
  // The heading is the sign that the page has been drawn, so that `then` finds its controls.
  await page.locator('h1').first().waitFor();
  await state.then?.(page);
  // Until the fonts are loaded, text can have other widths, and pictures and measurements would
  // vary.
  await page.evaluate(() => document.fonts.ready);
  return page;
}

/**
 * `at` wins over `builder`, in the same order as in the address above. A state with neither opens
 * the kit.
 */
function entryOf({ at, builder }: State): string {
  if (at) return 'application';
  return builder ? 'builder' : 'kit';
}
