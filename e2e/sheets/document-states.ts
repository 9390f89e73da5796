/*
 * Lists settings windows by name, each with the page to open and, where needed, what to do there
 * before it is looked at. The small helpers each return a function that takes a page, so an entry
 * can use one directly as its `then` or join several with `inTurn`. Entries without a `then` show
 * the window just as it opens.
 */
import type { Page } from 'playwright-core';
import type { State } from './state';

/** Does several things in a settings window, one after the other. */
const inTurn =
  (...deeds: readonly ((page: Page) => Promise<unknown>)[]) =>
  async (page: Page) => {
    // Waits for each deed before the next one starts, because later ones can depend on earlier
    // ones: "File 3" can only be filled in after "Add a range" was pressed.
    for (const deed of deeds) await deed(page);
  };
/**
 * The name has to match as a whole. Otherwise "Save" would also find longer names that contain it,
 * and Playwright refuses to click when several elements match.
 */
const press = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).click();
/**
 * Finds a choice by its visible text, which must occur just once in the page.
 */
const choose = (title: string) => (page: Page) => page.getByText(title, { exact: true }).click();
/**
 * Replaces what the field holds instead of adding to it.
 */
const type = (label: string, text: string) => (page: Page) =>
  page.getByRole('textbox', { name: label, exact: true }).fill(text);
/**
 * Takes no name, so it works only in a window with a single combobox; with two, the click would
 * fail.
 */
const openList = (page: Page) => page.getByRole('combobox').click();

/** Settings windows of steps that arrange, convert and describe documents. */
export const DOCUMENT_STATES: Readonly<Record<string, State>> = {
  'settings-window-rotate': {
    builder: 'settings-rotate-pdf',
    then: inTurn(choose('One page'), type('Page number', '2–4')),
  },
  'settings-window-rotate-new': { builder: 'settings-rotate-pdf' },
  'settings-window-delete-pages': { builder: 'settings-delete-pages', then: type('Pages to delete', '1, 3–5') },
  'settings-window-delete-pages-missing': { builder: 'settings-delete-pages', then: press('Save') },
  'settings-window-delete-pages-wrong': { builder: 'settings-delete-pages', then: type('Pages to delete', '1, last') },
  'settings-window-split': {
    builder: 'settings-split-pdf',
    then: inTurn(
      type('File 2', '3–5, 12'),
      press('Add a range'),
      type('File 3', '6, three'),
      press('Add a range'),
      // Save looks disabled, but can still be pressed and then shows the errors.
      (page) => page.getByRole('button', { name: 'Save' }).press('Enter'),
    ),
  },
  'settings-window-split-many': {
    builder: 'settings-split-pdf',
    then: inTurn(...Array.from({ length: 12 }, () => press('Add a range'))),
  },
  'settings-window-merge': { builder: 'settings-merge-pdfs', then: openList },
  'settings-window-tables': { builder: 'settings-extract-tables' },
  'settings-window-ocr': { builder: 'settings-ocr-pdf' },
  'settings-window-optimize': { builder: 'settings-optimize-pdf' },
  'settings-window-pdfa': { builder: 'settings-pdf-to-pdfa' },
  'settings-window-office': { builder: 'settings-pdf-to-office', then: choose('Excel') },
  'settings-window-images': {
    builder: 'settings-pdf-to-image',
    then: inTurn(press('JPEG'), choose('Specific pages'), press('Save')),
  },
  'settings-window-properties': { builder: 'settings-set-pdf-properties' },
  'settings-window-properties-columns': {
    builder: 'settings-with-columns',
    // Several fields have such a button, with names that only begin alike, hence the pattern.
    // `nth` counts from 0, so this is the third.
    then: (page) =>
      page
        .getByRole('button', { name: /^Insert a column/ })
        .nth(2)
        .click(),
  },
  'settings-window-data-file': { builder: 'settings-data-file' },
  'settings-window-wide-data-file': {
    builder: 'settings-wide-data-file',
    then: type('Name each file', '{{umsatz_17_vorjahr}}'),
  },
  'settings-window-no-data-file': { builder: 'settings-import-data', then: press('Save') },
};
