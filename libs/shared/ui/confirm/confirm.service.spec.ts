/*
 * Opens real dialogs through the service, answers them as a person would and checks what the
 * returned promise gives. The dialog is looked up in the whole document, because Material puts it
 * in an overlay outside any component. A test starts the question, waits until focus is inside,
 * acts, and only then awaits the answer.
 */
import { TestBed } from '@angular/core/testing';
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { ConfirmService } from './confirm.service';

describe('ConfirmService', () => {
  let service: ConfirmService;

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
    });
    service = TestBed.inject(ConfirmService);
  });

  const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;

  // Wraps the promise in an object on purpose. An async function that returned it bare would wait
  // for it too, and the answer only comes after the test has acted, so the test would hang.
  async function opened<T>(answer: Promise<T>): Promise<{ answer: Promise<T> }> {
    await vi.waitFor(() => expect(document.activeElement?.closest('mat-dialog-container')).toBeTruthy());
    return { answer };
  }

  it.each([
    ['the accept button', () => find('.confirm-accept-btn').click(), true],
    ['Cancel', () => find('.confirm-cancel-btn').click(), false],
    ['the close button', () => find('[aria-label="Close"]').click(), false],
    ['the backdrop', () => find('.cdk-overlay-backdrop').click(), false],
    ['Escape', () => pressEscape(), false],
  ])('%s answers a confirmation', async (_way, leave, accepted) => {
    const { answer } = await opened(service.confirm({ title: 'Run again?', message: 'Twelve files.' }));
    expect(find('mat-dialog-container').textContent).toMatch(/Run again\?.*Twelve files\..*Cancel.*Confirm/s);
    expect(document.activeElement?.classList).toContain('confirm-accept-btn');
    leave();
    expect(await answer).toBe(accepted);
  });

  it('puts the first focus of a destructive confirmation on Cancel', async () => {
    const { answer } = await opened(service.confirm({ title: 'Delete?', message: 'All of it.', destructive: true }));
    expect(document.activeElement?.classList).toContain('confirm-cancel-btn');
    find('.confirm-cancel-btn').click();
    await answer;
  });

  // The empty text and null are separate answers: accepting an empty box gives an empty string,
  // backing out gives null even after typing.
  it.each([
    ['as typed', ' Invoices ', () => find('.confirm-accept-btn').click(), ' Invoices '],
    ['an empty text', '', () => pressEnter(), ''],
    ['nothing when dismissed', 'Typed', () => pressEscape(), null],
  ])('a prompt answers %s', async (_what, typed, leave, expected) => {
    const { answer } = await opened(service.promptText({ title: 'Rename', initialValue: 'Old' }));
    const box = document.querySelector<HTMLInputElement>('.confirm-input')!;
    expect(document.activeElement).toBe(box);
    expect(box.value).toBe('Old');
    box.value = typed;
    // Setting the value from code fires no event, so the component would keep the old text without
    // this one.
    box.dispatchEvent(new Event('input'));
    leave();
    expect(await answer).toBe(expected);
  });

  function pressEscape(): void {
    document.activeElement!.dispatchEvent(
      // eslint-disable-next-line @typescript-eslint/no-deprecated -- the kit reads nothing else
      new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true }),
    );
  }

  function pressEnter(): void {
    // Without cancelable, preventDefault would do nothing and the check below would fail.
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    find('.confirm-input').dispatchEvent(enter);
    // Or it would press what gets the focus.
    expect(enter.defaultPrevented).toBe(true);
  }
});
