import type { Locator } from 'playwright-core';

/** A step's settings window, and what a person needs besides it. */
export interface SettingsWindow {
  window: Locator;
  /** Answers the desktop's file dialog. */
  pickFile: (path: string) => Promise<void>;
}

/** One thing that a person does in the window, by the words that stand there. */
export interface Choice {
  /** What is asked for and what has to be seen, once the step is opened again. */
  name: string;
  shown: string | boolean;
  make: (form: SettingsWindow) => Promise<unknown>;
  read: (form: SettingsWindow) => Promise<string | boolean>;
}

const box = ({ window }: SettingsWindow, label: string) => window.getByRole('textbox', { name: label, exact: true });
const startsWith = (title: string) => new RegExp(`^${title.replace(/[.*+?()[\]]/g, '\\$&')}( |$)`);

/** A card, a tile or a spot of the page; its caption, and what it holds, belong to its name. */
export const choose = (title: string): Choice => {
  const radio = ({ window }: SettingsWindow) => window.getByRole('radio', { name: startsWith(title) });
  return {
    name: title,
    shown: true,
    // The radio of a tile lies hidden in it.
    make: (form) => radio(form).locator('xpath=ancestor-or-self::*[self::label or self::button]').click(),
    read: (form) => radio(form).isChecked(),
  };
};

/** One of a few buttons of which one stays pressed. */
export const press = (title: string): Choice => {
  const button = ({ window }: SettingsWindow) => window.getByRole('button', { name: title, exact: true });
  return {
    name: title,
    shown: 'true',
    make: (form) => button(form).click(),
    read: async (form) => (await button(form).getAttribute('aria-pressed')) ?? '',
  };
};

/** Whatever stood there before goes. */
export const type = (label: string, text: string, shown = text): Choice => ({
  name: label,
  shown,
  make: async (form) => {
    await box(form, label).fill('');
    await box(form, label).pressSequentially(text);
  },
  read: (form) => box(form, label).inputValue(),
});

/** An entry of a drop-down list. */
export const pick = (label: string, entry: string): Choice => {
  const list = ({ window }: SettingsWindow) => window.getByRole('combobox', { name: label, exact: true });
  return {
    name: label,
    shown: entry,
    make: async (form) => {
      await list(form).click();
      await form.window.page().getByRole('option', { name: entry, exact: true }).click();
    },
    read: async (form) => (await list(form).innerText()).trim(),
  };
};

export const tick = (label: string, shown = true): Choice => {
  const check = ({ window }: SettingsWindow) => window.getByRole('checkbox', { name: label, exact: true });
  return { name: label, shown, make: (form) => check(form).click(), read: (form) => check(form).isChecked() };
};
export const untick = (label: string): Choice => tick(label, false);

/** A box to tick that a search brings up. */
export const tickFound = (label: string, search: string): Choice => {
  const { make, read, ...choice } = tick(label);
  const find = (form: SettingsWindow) => box(form, 'Search personal information types').fill(search);
  return {
    ...choice,
    make: async (form) => {
      await find(form);
      await make(form);
    },
    read: async (form) => {
      await find(form);
      return read(form);
    },
  };
};

export const addWord = (text: string, shown = text): Choice => ({
  name: `word ${shown}`,
  shown: true,
  make: async (form) => {
    await box(form, 'Words and phrases').pressSequentially(text);
    await form.window.page().keyboard.press('Enter');
  },
  read: ({ window }) => window.getByRole('button', { name: `Remove ${shown}`, exact: true }).isVisible(),
});

/** One more file to split off. */
export const addRange = (number: number, pages: string): Choice => {
  const range = type(`File ${number}`, pages);
  return {
    ...range,
    make: async (form) => {
      await form.window.getByRole('button', { name: 'Add a range', exact: true }).click();
      await range.make(form);
    },
  };
};

export const attach = (invitation: string, path: string): Choice => ({
  name: invitation,
  shown: path,
  make: async ({ window, pickFile }) => {
    await window.getByRole('button', { name: invitation, exact: true }).click();
    await pickFile(path);
  },
  read: async ({ window }) => (await window.locator('.file .name').getAttribute('title')) ?? '',
});
