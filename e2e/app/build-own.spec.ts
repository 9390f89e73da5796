import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import type { Hands } from './hands';
import { keyboard, mouse, reachCard } from './hands';
import { afterSetup } from './ready-application';

const inHome = useTempFolder();

/** A way to add and move steps, such as by mouse. Places count from 1. */
interface Way extends Hands {
  /** Adds a step from the library at this place; 0 for the end. */
  add: (page: Page, row: string, place?: number) => Promise<void>;
  move: (page: Page, from: number, to: number) => Promise<void>;
  /** Moves to a step's card, which then shows its buttons. */
  goTo: (page: Page, place: number) => Promise<void>;
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const card = (page: Page, place: number) => page.locator('orvend-workflow-step-card').nth(place - 1);

async function middleOf(target: Locator): Promise<{ x: number; y: number }> {
  await target.scrollIntoViewIfNeeded();
  const box = await target.boundingBox();
  if (!box) throw new Error(`${target.toString()} isn't on the page`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

interface Carrying {
  /** Cancels the drag with Escape before the mouse button is released. */
  isGivenUp?: boolean;
}

async function carry(
  page: Page,
  from: Locator,
  to: () => Promise<{ x: number; y: number }>,
  { isGivenUp = false }: Carrying = {},
): Promise<void> {
  const start = await middleOf(from);
  await page.mouse.move(start.x, start.y);
  await page.mouse.down();
  await page.mouse.move(start.x, start.y + 10, { steps: 3 });
  // The library hides itself when a drag begins.
  await page.waitForTimeout(100);
  const end = await to();
  await page.mouse.move(end.x, end.y, { steps: 10 });
  await page.waitForTimeout(50);
  if (isGivenUp) await page.keyboard.press('Escape');
  await page.mouse.up();
}

async function pick({ press }: Hands, page: Page, row: string, place = 0): Promise<void> {
  await press(button(page, place > 0 ? `Add step here, after step ${place - 1}` : 'Add step'));
  await press(button(page, `Add ${row}`));
}

async function drag(page: Page, from: number, to: number, carrying?: Carrying): Promise<void> {
  // A position beyond the middle of the step at the target, where the two change places.
  const target = async () => {
    const { x, y } = await middleOf(card(page, to));
    return { x, y: y + (to > from ? 20 : -20) };
  };
  await carry(page, card(page, from), target, carrying);
}

const byMouse: Way = {
  ...mouse,
  add: (...step) => pick(mouse, ...step),
  move: (...places) => drag(...places),
  goTo: (page, place) => card(page, place).hover(),
};
const byDragging: Way = {
  ...byMouse,
  add: async (page, row, place) => {
    await mouse.press(button(page, 'Add step'));
    const gap = place === undefined ? '.add-step' : `.connector[data-gap="${place - 1}"]`;
    await carry(page, button(page, `Add ${row}`), () => middleOf(page.locator(gap)));
  },
};
const byKeyboard: Way = {
  ...keyboard,
  add: (...step) => pick(keyboard, ...step),
  move: async (page, from, to) => {
    await byKeyboard.goTo(page, from);
    await page.keyboard.press(to > from ? 'Alt+ArrowDown' : 'Alt+ArrowUp');
  },
  goTo: (page, place) => reachCard(card(page, place)),
};

it.each([
  ['mouse', byMouse],
  ['dragging', byDragging],
  ['keyboard', byKeyboard],
])('builds a workflow of one’s own by %s: five steps, reordered, one removed and brought back', async (_, way) => {
  const { press, type, add, move, goTo } = way;
  const application = afterSetup(inHome());
  try {
    let page = await application.open();
    const steps = () =>
      page.locator('orvend-workflow-step-card .name').evaluateAll((names) => names.map((name) => name.textContent));
    const expectSteps = (...names: string[]) => expect.poll(steps).toEqual(names.map((name, i) => `${i + 1}. ${name}`));
    const FLATTEN = 'Flatten PDF';
    const ARCHIVE = 'PDF to PDF/A';
    const OPTIMIZE = 'Optimize PDF';
    const PAIR = ['Find words to redact', 'Redact PDF'];

    await press(button(page, 'Blank workflow Add steps yourself'));
    await add(page, FLATTEN);
    await expectSteps(FLATTEN);
    await add(page, ARCHIVE);
    await press(button(page, 'Save'));
    await expectSteps(FLATTEN, ARCHIVE);
    // The focus is on the button with which the next step is added.
    await expect.poll(() => page.evaluate(() => document.activeElement?.textContent.trim())).toBe('Add step');
    await add(page, 'Redact specific words', 2);
    await type(page.getByRole('textbox', { name: 'Words and phrases' }), 'secret');
    await press(button(page, 'Save'));
    await expectSteps(FLATTEN, ...PAIR, ARCHIVE);
    await add(page, OPTIMIZE);
    await press(button(page, 'Save'));
    await expectSteps(FLATTEN, ...PAIR, ARCHIVE, OPTIMIZE);

    // The mouse is used in the keyboard's test too: Escape has to cancel a drag in any case.
    await drag(page, 5, 4, { isGivenUp: true });
    expect(await page.getByRole('dialog').count()).toBe(0);
    await expectSteps(FLATTEN, ...PAIR, ARCHIVE, OPTIMIZE);

    await move(page, 5, 4);
    await expectSteps(FLATTEN, ...PAIR, OPTIMIZE, ARCHIVE);
    // A pair moves as a whole, whichever of its two steps is dragged.
    await move(page, 3, 1);
    await expectSteps(...PAIR, FLATTEN, OPTIMIZE, ARCHIVE);
    expect(await page.getByRole('dialog').count()).toBe(0);

    await goTo(page, 4);
    await press(card(page, 4).getByRole('button', { name: 'Delete step' }));
    await press(page.locator('.toast', { hasText: `Removed ${OPTIMIZE}` }).getByRole('button', { name: 'Undo' }));
    await expectSteps(...PAIR, FLATTEN, OPTIMIZE, ARCHIVE);

    // The first Escape closes the question, and only the next one removes the selection.
    const question = page.getByRole('dialog');
    const selected = page.locator('orvend-workflow-step-card.selected');
    await goTo(page, 1);
    await press(card(page, 1).getByRole('button', { name: 'Delete step' }));
    await question.waitFor();
    await page.keyboard.press('Escape');
    await question.waitFor({ state: 'detached' });
    expect(await selected.count()).toBe(1);
    await page.keyboard.press('Escape');
    await selected.waitFor({ state: 'detached' });

    await application.quit();
    page = await application.open();
    await press(button(page, 'Untitled workflow'));
    await expectSteps(...PAIR, FLATTEN, OPTIMIZE, ARCHIVE);
  } finally {
    await application.quit();
  }
});
