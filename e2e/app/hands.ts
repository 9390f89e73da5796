import type { Locator } from 'playwright-core';

/** One way to work the application, without help from another. */
export interface Hands {
  press: (target: Locator) => Promise<void>;
  type: (field: Locator, text: string) => Promise<void>;
}

/** Also presses what is greyed out: such a button may still say why. */
async function click(target: Locator): Promise<void> {
  await target.hover();
  await target.page().mouse.down();
  await target.page().mouse.up();
}

export const mouse: Hands = {
  press: click,
  type: async (field, text) => {
    await click(field);
    await field.page().keyboard.type(text);
  },
};

/** More than any page has, and few enough to notice soon that there is no way. */
const STOPS = 60;

/** Goes on from where the focus is. */
export async function reach(target: Locator): Promise<void> {
  await target.waitFor();
  for (let stop = 0; stop < STOPS; stop++) {
    if (await target.evaluate((element) => element === document.activeElement)) return;
    await target.page().keyboard.press('Tab');
  }
  throw new Error(`The keyboard doesn't reach ${target.toString()}`);
}

export const keyboard: Hands = {
  press: async (target) => {
    await reach(target);
    await target.page().keyboard.press('Enter');
  },
  type: async (field, text) => {
    await reach(field);
    await field.page().keyboard.type(text);
  },
};
