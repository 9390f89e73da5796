import type { Locator } from 'playwright-core';

/** The settings window of a step. */
export interface SettingsWindow {
  window: Locator;
  /** Chooses a path in the system's file dialog. */
  pickFile: (path: string) => Promise<void>;
}

/** An action in the settings window. The control is found by its label. */
export interface Choice {
  /** What the control is called. `shown` is the value that it has to show when the settings are opened again. */
  name: string;
  shown: string | boolean;
  make: (form: SettingsWindow) => Promise<unknown>;
  read: (form: SettingsWindow) => Promise<string | boolean>;
}

const box = ({ window }: SettingsWindow, label: string) => window.getByRole('textbox', { name: label, exact: true });
const startsWith = (title: string) => new RegExp(`^${title.replace(/[.*+?()[\]]/g, '\\$&')}( |$)`);

/** Chooses a card, a tile or a position by its title, with which its accessible name begins. */
export const choose = (title: string): Choice => {
  const radio = ({ window }: SettingsWindow) => window.getByRole('radio', { name: startsWith(title) });
  return {
    name: title,
    shown: true,
    // The radio button of a tile is invisible, so its label is clicked.
    make: (form) => radio(form).locator('xpath=ancestor-or-self::*[self::label or self::button]').click(),
    read: (form) => radio(form).isChecked(),
  };
};

/** Presses one of several buttons that exclude each other. */
export const press = (title: string): Choice => {
  const button = ({ window }: SettingsWindow) => window.getByRole('button', { name: title, exact: true });
  return {
    name: title,
    shown: 'true',
    make: (form) => button(form).click(),
    read: async (form) => (await button(form).getAttribute('aria-pressed')) ?? '',
  };
};

/** Replaces the text in a text box. */
export const type = (label: string, text: string, shown = text): Choice => ({
  name: label,
  shown,
  make: async (form) => {
    await box(form, label).fill('');
    await box(form, label).pressSequentially(text);
  },
  read: (form) => box(form, label).inputValue(),
});

/** Picks an option from a drop-down list. */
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

/** Ticks a box that is found by a search. */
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

/** Adds a row for another file to the settings of Split PDF. */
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
