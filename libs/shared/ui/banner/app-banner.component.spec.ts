/*
 * Renders the banner with different views and checks its text, its accessibility attributes and
 * the events its buttons cause. A shared helper does the setup, so a test only passes a view and
 * looks at what comes back.
 */
import { TestBed } from '@angular/core/testing';
import { AppBannerComponent } from './app-banner.component';
import type { AppBannerView } from './app-banner-view';

/**
 * Both outputs write into one array, so a test can check the order across them. The button list is
 * a snapshot taken after the first render.
 */
async function render(view: AppBannerView) {
  const fixture = TestBed.createComponent(AppBannerComponent);
  fixture.componentRef.setInput('view', view);
  await fixture.whenStable();
  const host: HTMLElement = fixture.nativeElement;
  const events: string[] = [];
  fixture.componentInstance.action.subscribe((id) => events.push(id));
  fixture.componentInstance.dismissed.subscribe(() => events.push('dismissed'));
  return { host, events, buttons: [...host.querySelectorAll('button')] };
}

describe('AppBannerComponent', () => {
  it('shows only what the view holds, and is read out politely', async () => {
    // The empty body and action list must leave nothing behind, hence the exact text.
    const { host, buttons } = await render({ tone: 'neutral', title: 'Nothing new', body: '', actions: [] });
    expect(host.textContent.trim()).toBe('Nothing new');
    expect(buttons).toEqual([]);
    expect(host.getAttribute('role')).toBe('status');
    expect(host.getAttribute('aria-live')).toBe('polite');
  });

  it('reports the pressed button of either row and the close button', async () => {
    const { buttons, events } = await render({
      tone: 'success',
      title: 'Done',
      dismissible: true,
      actions: [
        { id: 'open', label: 'Open folder', emphasis: 'primary', icon: 'folder' },
        { id: 'other', label: 'Other' },
      ],
      secondRow: { title: 'Run automatically?', actions: [{ id: 'later', label: 'Later' }] },
    });
    // Clicks run in document order: two first-row actions, the close button, then the second row,
    // so index 2 is the close button and 3 is Later.
    buttons.forEach((button) => button.click());

    expect(events).toEqual(['open', 'other', 'dismissed', 'later']);
    expect(buttons[2]?.getAttribute('aria-label')).toBe('Dismiss');
    // Without an emphasis: outlined in the first row, flat in the second.
    expect(buttons[1]?.classList).not.toContain('quiet');
    expect(buttons[3]?.classList).toContain('quiet');
  });

  it('never reads names as markup', async () => {
    const { host } = await render({ tone: 'error', title: '<img src=x onerror=alert(1)>.pdf', body: '<b>bold</b>' });
    expect(host.textContent).toContain('<img src=x onerror=alert(1)>.pdf');
    // The text could match beside a real element; this shows that neither string became one.
    expect(host.querySelector('img, b')).toBeNull();
  });
});
