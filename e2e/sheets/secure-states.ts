/*
 * Lists settings windows and reviews by name, each with the page to open and, where needed, the
 * steps that bring it into the wanted condition. Some of these steps press Save on a window as it
 * opened, others search, move the focus or untick a file. `carry` is the longest and stops in the
 * middle of a drag, so that this moment can be looked at.
 */
import type { Page } from 'playwright-core';
import type { State } from './state';

const press = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).click();
/**
 * Fills in the search field, whose name is the same in each of these windows; only the text
 * differs.
 */
const search = (text: string) => (page: Page) =>
  page.getByRole('textbox', { name: 'Search personal information types' }).fill(text);

/** Drags the second file in the review of a merge below the fourth, without dropping it. */
async function carry(page: Page): Promise<void> {
  // Counts from 0, so this unticks the third checkbox in the page.
  await page.getByRole('checkbox').nth(2).uncheck();
  await page.getByText('2.', { exact: true }).hover();
  // The button is never released here. Letting go would drop the file and end the state that is to
  // be shown.
  await page.mouse.down();
  // The fourth row. Its place is read only after the drag has begun.
  const row = await page.getByRole('dialog').locator('li').nth(3).boundingBox();
  // Moves in eight steps, so the page receives a series of mouse moves, as from a hand, instead of
  // one jump. A row at x 300 and y 400 gives the point 360, 450. Without a box the move would go
  // to 60, 50.
  await page.mouse.move((row?.x ?? 0) + 60, (row?.y ?? 0) + 50, { steps: 8 });
}

/** Settings windows of steps that protect, search and stamp documents, and the reviews that a run can wait for. */
export const SECURE_STATES: Readonly<Record<string, State>> = {
  'settings-window-protect': { builder: 'settings-protect-pdf', then: press('Save') },
  'settings-window-protect-columns': {
    builder: 'settings-password-with-columns',
    // The window can have several buttons whose names begin like this; the last one is taken.
    then: (page) =>
      page
        .getByRole('button', { name: /^Insert a column/ })
        .last()
        .click(),
  },
  'settings-window-protect-during-run': { builder: 'settings-during-run' },
  'settings-window-unprotect': { builder: 'settings-unprotect-pdf' },
  'settings-window-personal': { builder: 'settings-personal-chosen' },
  'settings-window-personal-missing': { builder: 'settings-extract-pii', then: press('Save') },
  'settings-window-personal-search': { builder: 'settings-personal-chosen', then: search('number') },
  'settings-window-personal-no-match': { builder: 'settings-personal-chosen', then: search('salary') },
  'settings-window-words': { builder: 'settings-words-chosen', then: (page) => page.keyboard.press('Shift+Tab') },
  'settings-window-words-missing': { builder: 'settings-extract-text-bounding-boxes', then: press('Save') },
  'settings-window-watermark': { builder: 'settings-watermark' },
  review: { builder: 'review', then: (page) => page.getByRole('checkbox').nth(2).uncheck() },
  'review-order': { builder: 'review-order', then: carry },
  'settings-window-watermark-missing': { builder: 'settings-watermark-pdf', then: press('Save') },
};
