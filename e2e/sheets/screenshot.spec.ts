import { join } from 'node:path';
import { inject, it } from 'vitest';
import { launchBrowser, openState } from './open-state';
import { STATES } from './states';

/**
 * The picture at the head of the README, `static/screenshot.png`. To make it again:
 *
 *   SHEETS=/tmp/sheets npx vitest run --config e2e/sheets/vitest.config.ts -t screenshot
 *   cp /tmp/sheets/screenshot.png static/
 */
it('screenshot', async () => {
  const browser = await launchBrowser();
  const page = await openState(browser, inject('sheets'), STATES['at-work']!);
  await page.screenshot({ animations: 'disabled', path: join(inject('sheets'), 'screenshot.png') });
  await browser.close();
});
