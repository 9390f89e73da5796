import type { Locator } from 'playwright-core';

/** Operates the application with a single device, such as the mouse or the keyboard. */
export interface Hands {
  press: (target: Locator) => Promise<void>;
  type: (field: Locator, text: string) => Promise<void>;
}

/** Clicks without waiting for the target to be enabled, since a disabled button can still explain itself. */
async function click(target: Locator): Promise<void> {
  await target.hover();
  await target.page().mouse.down();
  await target.page().mouse.up();
}

const hasFocus = (target: Locator) => target.evaluate((element) => element === document.activeElement);

export const mouse: Hands = {
  press: click,
  type: async (field, text) => {
    if (!(await hasFocus(field))) await click(field);
    await field.page().keyboard.type(text);
  },
};

/** More Tab stops than any page has. After so many, the target counts as unreachable. */
const STOPS = 60;

/** Presses Tab until the target has the focus. */
async function reach(target: Locator): Promise<void> {
  await target.waitFor();
  for (let stop = 0; stop < STOPS; stop++) {
    if (await hasFocus(target)) return;
    await target.page().keyboard.press('Tab');
  }
  throw new Error(`The keyboard doesn't reach ${target.toString()}`);
}

/** Focuses a step's card, which then shows its buttons. Tab reaches one of the cards, the arrow keys the others. */
export async function reachCard(card: Locator): Promise<void> {
  const page = card.page();
  await reach(page.locator('orvend-workflow-step-card[tabindex="0"]'));
  const stepsDown = await card.evaluate((target) => {
    const cards = [...document.querySelectorAll(target.localName)];
    return cards.indexOf(target) - cards.findIndex((other) => other === document.activeElement);
  });
  for (let i = 0; i < Math.abs(stepsDown); i++) await page.keyboard.press(stepsDown > 0 ? 'ArrowDown' : 'ArrowUp');
}

export const keyboard: Hands = {
  press: async (target) => {
    await target.waitFor({ state: 'attached' });
    const card = target.locator('xpath=ancestor::orvend-workflow-step-card');
    if (await card.count()) await reachCard(card);
    await reach(target);
    await target.page().keyboard.press('Enter');
  },
  type: async (field, text) => {
    await reach(field);
    await field.page().keyboard.type(text);
  },
};

/** Counts how often something is pressed or typed. */
export function counting({ press, type }: Hands): Hands & { done: { presses: number; texts: number } } {
  const done = { presses: 0, texts: 0 };
  return {
    done,
    press: (target) => {
      done.presses++;
      return press(target);
    },
    type: async (field, text) => {
      done.texts++;
      if (!(await hasFocus(field))) done.presses++;
      await type(field, text);
    },
  };
}
