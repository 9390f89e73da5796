/*
 * Drives both review windows as a person would, through buttons, checkboxes and keys, and checks
 * the visible texts and the emitted events. `open` renders a component, waits for its window and
 * returns helpers that search inside that window. The helpers that click or press a key wait for
 * the component to settle, so expectations can follow them directly.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { render } from '../builder/testing/render';
import { MergeOrderReviewComponent } from './merge-order-review.component';
import { ReviewModalComponent } from './review-modal.component';

const MB = 1024 * 1024;
const file = (fileName: string, sizeBytes = 512) => ({ filePath: `/tmp/run/${fileName}`, fileName, sizeBytes });
const paths = (...names: string[]) => names.map((name) => file(name).filePath);

async function open<T extends object>(component: Type<T>, inputs: Readonly<Record<string, unknown>>) {
  // Without animations the window appears and changes at once, so no test has to wait for a
  // transition.
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
  const { events, fixture, set, settled } = await render(component, inputs);
  // The window opens after the first render, so looking for it earlier would find nothing.
  await settled();
  // Material attaches the window to an overlay outside the component's own element, hence the
  // search through the whole document.
  const dialog = document.querySelector<HTMLElement>('mat-dialog-container');
  if (!dialog) throw new Error('No window');
  const all = <E extends HTMLElement>(selector: string) => [...dialog.querySelectorAll<E>(selector)];
  const texts = (selector: string) => all(selector).map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim());
  const button = (name: string, row?: number) => {
    // Rows count from 1 here, as `nth-child` does, while the component's positions count from 0.
    const buttons = all<HTMLButtonElement>(row === undefined ? 'button' : `li:nth-child(${row}) button`);
    // Icon buttons are found by their label, the others by their text. The first match wins, so a
    // name that repeats in the rows needs a row number.
    const found = buttons.find((one) => one.ariaLabel === name || one.textContent.trim() === name);
    if (!found) throw new Error(`No button "${name}"`);
    return found;
  };
  // A missing element is tolerated, so `check` with an unknown file name changes nothing, whereas
  // `press` throws.
  const click = async (element?: HTMLElement) => {
    element?.click();
    await settled();
  };
  return {
    ...{ all, button, dialog, events, fixture, set, texts },
    press: (name: string, row?: number) => click(button(name, row)),
    check: (fileName: string) => click(all(`[aria-label="Include ${fileName}"]`)[0]),
    key: async (target: Element | null, key: string, modifiers: KeyboardEventInit = {}) => {
      // `openOwnedDialog` and the arrow key handler read `key`, so 0 is enough for the other keys.
      const keyCode = key === 'Escape' ? 27 : 0;
      // eslint-disable-next-line @typescript-eslint/no-deprecated -- the kit reads nothing else
      target?.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, bubbles: true, ...modifiers }));
      await settled();
    },
  };
}

describe('ReviewModalComponent', () => {
  const FILES = [file('a.pdf'), file('b.docx', 2048), file('c.PNG', 5 * MB)];
  // The step index counts from 0, so the heading is expected to say "Step 1 of 3".
  const review = (files = FILES) =>
    open(ReviewModalComponent, { stepIndex: 0, stepName: 'Optimize PDF', stepCount: 3, files });

  it('drops the files that the person unchecks', async () => {
    const { check, events, press, texts, button } = await review();
    expect(texts('h2, .lead, .hint, li .line')).toEqual([
      'Review: Optimize PDF Step 1 of 3',
      '3 files produced by this step. Review the output, then continue. Uncheck any file to drop it from the remaining steps.',
      ...['512 B', '2 KB', '5.0 MB'],
      'Edits you save in Ostrel will carry forward to the next step.',
    ]);
    // Unchecked out of list order on purpose: after b.docx is checked again, the decision must
    // hold c.PNG before a.pdf.
    for (const name of ['c.PNG', 'a.pdf', 'b.docx']) await check(name);
    expect([texts('.count'), button('Continue').disabled]).toEqual([['0 of 3 will continue'], true]);
    await check('b.docx');
    expect(texts('.count')).toEqual(['1 of 3 will continue']);
    await press('Continue');
    expect(events).toEqual([['continued', { action: 'continue', excludedPaths: paths('c.PNG', 'a.pdf') }]]);
  });

  it('opens files and stays as it is, until one of its own buttons is pressed', async () => {
    const { dialog, events, key, press, texts } = await review([file('a.pdf'), file('b.docx')]);
    expect(texts('li button')).toEqual(['Open in Ostrel', 'Open']);
    await press('Open', 2);
    // Escape reaches a callback that does nothing, so the events below hold just the opened file
    // and the cancelling.
    await key(dialog, 'Escape');
    expect(dialog.querySelector('[aria-label=Close]')).toBeNull();
    await press('Cancel run');
    expect([events, texts('.count')]).toEqual([
      [['openFile', file('b.docx').filePath], 'cancelled'],
      ['2 of 2 will continue'],
    ]);
  });

  it('speaks of one file', async () => {
    const { texts } = await review([file('a.pdf')]);
    expect(texts('.lead')[0]).toMatch(/^1 file produced/);
  });
});

describe('MergeOrderReviewComponent', () => {
  const review = (...names: string[]) => open(MergeOrderReviewComponent, { files: names.map((name) => file(name)) });
  const many = (count: number) => Array.from({ length: count }, (_, i) => `${i}.pdf`);

  it('hands back the order and what is left out', async () => {
    const { button, check, events, press, texts } = await review('a', 'b', 'c', 'd');
    expect([button('Move up', 1).disabled, button('Move down', 4).disabled]).toEqual([true, true]);
    // From a, b, c, d the first press gives b, a, c, d and the second b, a, d, c. Unchecking a
    // leaves it in second place but takes it out of the merge.
    await press('Move down', 1);
    await press('Move up', 4);
    await check('a');
    expect(texts('.position, .name, .count')).toEqual([
      ...['1.', 'b', '2.', 'a', '3.', 'd', '4.', 'c'],
      '3 of 4 will be merged',
    ]);
    await press('Merge');
    const decision = { action: 'continue', orderedPaths: paths('b', 'd', 'c'), excludedPaths: paths('a') };
    expect(events).toEqual([['continued', decision]]);
  });

  it('sorts by keyboard, and the focus goes along', async () => {
    const { all, button, key, press, texts } = await review('a', 'b', 'c');
    // A single row can be reached with Tab; the arrow keys lead to the others.
    expect(all('li').map(({ tabIndex }) => tabIndex)).toEqual([0, -1, -1]);
    all('li')[0]?.focus();
    // The first row can't go higher, so this changes nothing. The next two keys take a down to the
    // last place, one with Alt and one with Ctrl.
    await key(document.activeElement, 'ArrowUp', { altKey: true });
    await key(document.activeElement, 'ArrowDown', { altKey: true });
    await key(document.activeElement, 'ArrowDown', { ctrlKey: true });
    expect([texts('.name'), all('li').indexOf(document.activeElement as HTMLElement)]).toEqual([['b', 'c', 'a'], 2]);
    expect(texts('.cdk-visually-hidden')).toEqual(['a moved to position 3 of 3']);
    // Without a modifier the focus goes from a to c and the order stays. The button pressed next
    // belongs to c in row 2, which makes the order c, b, a.
    await key(document.activeElement, 'ArrowUp');
    button('Move up', 2).focus();
    await press('Move up', 2);
    // In the first row "Move up" is disabled, so the row itself has the focus.
    expect([texts('.name'), all('li').indexOf(document.activeElement as HTMLElement)]).toEqual([['c', 'b', 'a'], 0]);
  });

  it('takes as many files as a merge, and begins anew with others', async () => {
    const { button, check, set, texts } = await review(...many(27));
    expect([texts('[role=alert]'), button('Merge').disabled]).toEqual([
      ['Merge accepts at most 25 files — remove 2 to continue.'],
      true,
    ]);
    // Two unchecked files bring 27 down to 25, which is exactly the limit and is accepted.
    await check('3.pdf');
    await check('26.pdf');
    expect([texts('[role=alert]'), button('Merge').disabled]).toEqual([[], false]);
    // The new list replaces the order and the ticks, so the one file starts included. Unchecking
    // it shows that an empty merge is refused too.
    await set({ files: [file('x')] });
    expect(texts('h2, .name, .count')).toEqual(['Review Merge Order 1 file', 'x', '1 of 1 will be merged']);
    await check('x');
    expect(button('Merge').disabled).toBe(true);
  });

  it.each(['Cancel run', 'Close', 'Escape'])('%s cancels the run once', async (way) => {
    const { dialog, events, key, press } = await review('a');
    // Escape and Close pass through the window's close predicate, while "Cancel run" emits
    // directly. Each must lead to a single event.
    await (way === 'Escape' ? key(dialog, way) : press(way));
    expect(events).toEqual(['cancelled']);
  });
});
