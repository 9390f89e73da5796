/*
 * Drives the toast outlet through its `notifications` input and checks the page, the live
 * announcer and the two outputs. Toasts are looked up in `document` because the outlet draws them
 * in a CDK overlay, outside its own element. The first test takes one fixture from an empty queue
 * to two toasts and back again; the second follows the focus.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationOutletComponent } from './notification-outlet.component';

describe('NotificationOutletComponent', () => {
  it('mirrors the queue and reports presses without changing it', async () => {
    const fixture = TestBed.createComponent(NotificationOutletComponent);
    const show = async (notifications: object[]) => {
      fixture.componentRef.setInput('notifications', notifications);
      await fixture.whenStable();
      return [...document.querySelectorAll('.toast')].map((toast) => toast.textContent.trim());
    };
    const events: string[] = [];
    fixture.componentInstance.dismissed.subscribe((id) => events.push(`dismissed ${id}`));
    fixture.componentInstance.actionPressed.subscribe((id) => events.push(`action ${id}`));
    const plain = { id: 'n-1', message: '<b>Saved</b>' };
    const offer = { id: 'n-2', message: 'Not saved', action: { label: 'Try again' } };

    expect(await show([])).toEqual([]);
    // The tags come back as text, so a message is drawn literally and not as HTML.
    expect(await show([plain, offer])).toEqual(['<b>Saved</b>', expect.stringMatching(/^Not saved\s+Try again$/)]);
    const readOut = () => document.querySelector('.cdk-live-announcer-element')?.textContent;
    // The announcer writes its text after a short delay, hence the wait.
    await vi.waitFor(() => expect(readOut()).toBe('<b>Saved</b>\nNot saved'));
    document.querySelectorAll<HTMLElement>('.toast button').forEach((button) => button.click());
    // Buttons are clicked in document order: the close button of `n-1`, then the action and the
    // close button of `n-2`.
    expect(events).toEqual(['dismissed n-1', 'action n-2', 'dismissed n-2']);
    expect(document.querySelectorAll('.toast')).toHaveLength(2);

    expect(await show([offer])).toHaveLength(1);
    expect(await show([])).toEqual([]);
  });

  it('gives the focus back when a toast goes with it', async () => {
    const before = document.body.appendChild(document.createElement('button'));
    const fixture = TestBed.createComponent(NotificationOutletComponent);
    fixture.componentRef.setInput('notifications', [{ id: 'n-1', message: 'Removed OCR', action: { label: 'Undo' } }]);
    await fixture.whenStable();
    // Focused first, so that the toast's button takes the focus from a known element.
    before.focus();
    document.querySelector<HTMLElement>('.toast button')?.focus();
    fixture.componentRef.setInput('notifications', []);
    await fixture.whenStable();
    expect(document.activeElement).toBe(before);
    before.remove();
  });
});
