/*
 * Renders the settings dialog for a test and returns helpers that find elements by the names a
 * person perceives. Helpers that act wait until the fixture has settled, so a test can check the
 * result right after awaiting them. A lookup that finds nothing throws with the name it was given.
 */
import { TestBed } from '@angular/core/testing';
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { render } from '../../builder/testing/render';
import { StepSettingsDialogComponent } from '../step-settings-dialog.component';

export type SettingsWindow = Awaited<ReturnType<typeof openSettings>>;

/** Opens a settings window and offers the actions of a person in it. */
export async function openSettings(inputs: Readonly<Record<string, unknown>>) {
  // Has to come before `render`, as the test module can't be configured once it has been
  // instantiated.
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
  const { fixture, ...rendered } = await render(StepSettingsDialogComponent, inputs);
  const { settled } = rendered;
  await settled();
  // Material attaches the window to the document, outside the fixture's element. The first one
  // found is used, so a window left open by an earlier test would be mistaken for this one.
  const dialog = document.querySelector<HTMLElement>('mat-dialog-container');
  if (!dialog) throw new Error('No window');

  const all = <T extends HTMLElement>(selector: string) => [...dialog.querySelectorAll<T>(selector)];
  const textOf = (element: Element) => element.textContent.replace(/\s+/g, ' ').trim();
  const one = <T extends HTMLElement>(what: string, selector: string, isMeant: (element: T) => boolean): T => {
    const found = all<T>(selector).find(isMeant);
    if (!found) throw new Error(`No ${what}`);
    return found;
  };
  // The whole name must match: "Save" doesn't find a button called "Save as".
  const isCalled = (name: string) => (element: Element) =>
    element.getAttribute('aria-label') === name || textOf(element) === name;
  const button = (name: string) => one<HTMLButtonElement>(`button "${name}"`, 'button', isCalled(name));
  const box = (label: string) => one<HTMLInputElement>(`box "${label}"`, 'input.box', isCalled(label));
  const click = async (element: HTMLElement) => {
    element.click();
    await settled();
  };

  return {
    ...rendered,
    fixture,
    window: fixture.componentInstance,
    dialog,
    button,
    box,
    texts: (selector: string) => all(selector).map(textOf),
    errors: () => all('[role=alert]').map(textOf),
    /** The titles of the chosen cards and tiles, and the labels of the pressed buttons. */
    chosen: () => all('.option:has(:checked) .name, .segments [aria-pressed=true]').map(textOf),
    press: (name: string) => click(button(name)),
    /** Chooses a card or tile by its title. */
    choose: (title: string) =>
      click(one(`choice "${title}"`, '.option', (option) => option.querySelector('.name')?.textContent === title)),
    // Replaces the entire text and raises a single `input` event. No key events occur, so a test
    // for Enter must dispatch its own.
    type: async (label: string, text: string) => {
      const target = box(label);
      target.value = text;
      target.dispatchEvent(new Event('input'));
      await settled();
    },
    /** Picks an option from a drop-down list. */
    pick: async (label: string, option: string) => {
      const list = one(`list "${label}"`, 'mat-select', isCalled(label));
      await click(list.querySelector<HTMLElement>('.mat-mdc-select-trigger') ?? list);
      // The open list lies in an overlay of its own, so its entries are searched in the document
      // and not in `dialog`.
      const found = [...document.querySelectorAll<HTMLElement>('mat-option')].find((entry) => textOf(entry) === option);
      if (!found) throw new Error(`No entry "${option}"`);
      await click(found);
    },
  };
}
