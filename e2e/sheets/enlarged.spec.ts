/*
 * Opens a choice of states and makes the window so small that its content has as little room as
 * when enlarged. In each size `outside` collects, within the page, whatever scrolls or sticks out,
 * and the test expects that list to become empty. The browser is shared, while each state gets a
 * page of its own.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser, openState } from './open-state';
import { STATES } from './states';

/** The smallest window with enlarged content. */
const ENLARGED = {
  '150 %': { width: 683, height: 453 },
  '200 %': { width: 512, height: 340 },
};
/**
 * These names have to be keys of `STATES`; a wrong one would give undefined, which the `!` hides
 * from the type check.
 */
const PAGES = ['home', 'workflows', 'history', 'run-failed', 'settings', 'build-signed-out', 'build-step-deleted'];
const WINDOWS = ['settings-window-watermark', 'settings-window-protect', 'review-order'];
const WITH_ASSISTANT = ['assistant-built', 'assistant-several', 'at-work'];

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

it.each([...PAGES, ...WINDOWS, ...WITH_ASSISTANT])(
  '%s: nothing leaves the window when it is enlarged',
  async (name) => {
    const page = await openState(browser, inject('sheets'), STATES[name]!);
    for (const [scale, size] of Object.entries(ENLARGED)) {
      // Enlarging leaves fewer CSS pixels: a window of 1024 × 680 has 683 × 453 at 150 % and 512 ×
      // 340 at 200 %.
      await page.setViewportSize(size);
      // Asks repeatedly, since the layout may need a moment after the change of size.
      await expect.poll(() => outside(page), { message: scale }).toEqual([]);
    }
    await page.close();
  },
);

/** Lists controls that are cut off at a side, and what scrolls to a side. */
function outside(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const { scrollWidth, scrollHeight, clientWidth, clientHeight } = document.documentElement;
    const scrolls = scrollWidth > clientWidth || scrollHeight > clientHeight ? ['the window scrolls'] : [];
    const contents = [...document.querySelectorAll('.scroller, mat-dialog-content')];
    // Only the width counts here, as these areas may scroll down.
    if (contents.some((content) => content.scrollWidth > content.clientWidth)) scrolls.push('its content scrolls');
    const cut = [...document.querySelectorAll('button, a, input, textarea')].filter((control) => {
      const { left, right } = control.getBoundingClientRect();
      return left < 0 || right > clientWidth;
    });
    // Names the controls by label or text, so that a failure tells which ones are cut off.
    return [...scrolls, ...cut.map((control) => control.getAttribute('aria-label') ?? control.textContent.trim())];
  });
}
