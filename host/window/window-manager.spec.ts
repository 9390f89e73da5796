/*
 * Opens windows on a fake desktop and calls the rules that `WindowManager` hands over with each
 * window, in the place of the real shell. Each window records what was done to it, so the tests
 * can tell showing, hiding, reloading and the fatal page apart. A clock that the tests move
 * themselves decides which reloads still count.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { AnalyticsEventName, analytics } from '../analytics';
import { logger } from '../tools/logger';
import { FakeDesktop } from '../testing/fake-desktop';
import type { FakeWindow } from '../testing/fake-desktop';
import { WindowManager, shouldReload } from './window-manager';

const log = {
  info: vi.spyOn(logger, 'info').mockReturnValue(),
  warn: vi.spyOn(logger, 'warn').mockReturnValue(),
  error: vi.spyOn(logger, 'error').mockReturnValue(),
};
beforeEach(() => vi.clearAllMocks());

/**
 * Gives each test a manager with its first window already open. The manager reads the time through
 * `clock`, so a test moves time by changing `clock.now`.
 */
function openWindow(): { desktop: FakeDesktop; manager: WindowManager; window: FakeWindow; clock: { now: number } } {
  const desktop = new FakeDesktop('/data');
  const clock = { now: 1_000_000 };
  const manager = new WindowManager(desktop, '/app/dist/host', { platform: 'linux', now: () => clock.now });
  manager.createMainWindow();
  return { desktop, manager, window: desktop.windows[0]!, clock };
}

describe('shouldReload', () => {
  // The numbers are ages in seconds. Three reloads younger than 60 seconds forbid another one: 2,
  // 5 and 9 do so even with older ones beside them, while in 2, 5 and 60 the last no longer
  // counts, which leaves two.
  it.each([
    [[], true],
    [[2, 5], true],
    [[2, 5, 9], false],
    [[70, 80, 90], true],
    [[2, 5, 70, 80], true],
    [[2, 5, 9, 70, 80], false],
    [[2, 5, 60], true],
  ])('after reloads %j seconds ago: %s', (secondsAgo, expected) => {
    const now = 1_000_000;
    expect(
      shouldReload(
        secondsAgo.map((seconds) => now - seconds * 1000),
        now,
      ),
    ).toBe(expected);
  });
});

describe('WindowManager', () => {
  it('shows the window with its first paint, once', () => {
    const { window } = openWindow();
    expect(window.options).toMatchObject({
      startPage: '/app/dist/apps/orvend-wizard/browser/index.html',
      background: '#ffffff',
      devTools: false,
      headers: { 'Content-Security-Policy': expect.stringContaining("connect-src 'self'; object-src 'none'") },
    });
    // The window stays hidden until its first paint.
    expect(window.calls).toEqual([]);
    window.rules.firstPaint();
    window.rules.firstPaint();
    expect(window.calls).toEqual(['show']);
    expect(log.info).toHaveBeenCalledExactlyOnceWith('Window ready-to-show', { sinceLaunchMs: expect.any(Number) });
  });

  // Only protocol, host and path are compared, so a query or a fragment changes nothing, while a
  // server name in a file address is enough to be refused.
  it.each([
    ['file:///app/dist/apps/orvend-wizard/browser/index.html', true],
    ['file:///app/dist/apps/orvend-wizard/browser/index.html?a=1#/settings', true],
    ['file:///app/dist/apps/orvend-wizard/browser/other.html', false],
    ['file:///home/ann/downloads/index.html', false],
    ['file://server/app/dist/apps/orvend-wizard/browser/index.html', false],
    ['https://ostrel.example/app/dist/apps/orvend-wizard/browser/index.html', false],
    ['data:text/html,hello', false],
    ['', false],
  ])('lets the page go to %s: %s', (address, allowed) => {
    const { window } = openWindow();
    expect(window.rules.mayNavigate(address)).toBe(allowed);
    expect(log.warn.mock.calls).toEqual(allowed ? [] : [['Blocked navigation', { url: address }]]);
  });

  it('opens refused pop-ups in the browser when they are https', () => {
    const { desktop, window } = openWindow();
    // The rule doesn't wait for the browser, but `openAddress` is called before the first pause of
    // the async function, so the result can be checked at once.
    window.rules.popupRefused('https://ostrel.example/help');
    window.rules.popupRefused('http://ostrel.example/help');
    expect(desktop.openedAddresses).toEqual(['https://ostrel.example/help']);
  });

  it('hides instead of closing while the rule says so, and closes for good at the quit', () => {
    const { manager, window } = openWindow();
    // The manager keeps the function and asks it at each close, so changing this variable changes
    // the next answer.
    let background = true;
    manager.setHideOnClose(() => background);
    window.close();
    expect(window.calls).toEqual(['hide']);
    expect(manager.getMainWindow()).toBe(window);

    background = false;
    // Only asks the rule and doesn't close, so the same window serves for the next step.
    expect(window.rules.mayClose()).toBe(true);
    // With hiding switched on again, only `markQuitting` can explain that the window really
    // closes.
    background = true;
    manager.markQuitting();
    window.close();
    expect(manager.hasWindows()).toBe(false);
  });

  it('closes before there is a rule, and makes a new window when it is called for', () => {
    const { desktop, manager, window } = openWindow();
    window.minimized = true;
    manager.showMainWindow();
    expect(window.calls).toEqual(['restore', 'show', 'focus']);
    // No rule has been set, so this close is real and the manager forgets the window; the next
    // call then has to make another.
    window.close();
    manager.showMainWindow();
    expect(desktop.windows).toHaveLength(2);
    // A late event of the closed window must not make the manager forget the new window.
    window.rules.closed();
    expect(manager.getMainWindow()).toBe(desktop.windows[1]);
  });

  it('reloads a crashing page three times a minute, then shows the fatal page', () => {
    const { manager, desktop, window, clock } = openWindow();
    const track = vi.spyOn(analytics(), 'track');
    // Each crash comes one second after the last, so all four before the long wait fall within one
    // minute.
    const crash = (target: FakeWindow): void => {
      clock.now += 1000;
      target.rules.pageGone('crashed', 139);
    };
    crash(window);
    crash(window);
    window.close();
    manager.createMainWindow();
    const second = desktop.windows[1]!;
    // Third crash, in a new window. The reload times belong to the manager, so the two from the
    // first window still count: this crash gets the last reload, and the next one finds three and
    // gets the fatal page.
    crash(second);
    crash(second);
    // Keeps only the first word of each call, as `loadDocument` is recorded with the whole page.
    expect([...window.calls, ...second.calls.map((call) => call.split(' ')[0])]).toEqual([
      'reload',
      'reload',
      'reload',
      'loadDocument',
    ]);
    expect(second.calls[1]).toContain('The application repeatedly failed to load');
    expect(track).toHaveBeenCalledTimes(4);
    // Four crashes and the one closed window.
    expect(manager.pagesLost).toBe(5);
    expect(track).toHaveBeenCalledWith(AnalyticsEventName.RendererCrashed, { reason: 'crashed', exit_code: 139 });

    // The next crash comes 61 seconds after the fourth. The three reloads are then 62 to 64
    // seconds old, none counts any more, and the page is reloaded again.
    clock.now += 60_000;
    crash(second);
    expect(second.calls.at(-1)).toBe('reload');
  });

  it('leaves a page alone that ended cleanly', () => {
    const { window } = openWindow();
    // Five times, more than the reload limit, so that neither a reload nor the fatal page could
    // stay unnoticed.
    for (let i = 0; i < 5; i++) window.rules.pageGone('clean-exit', 0);
    expect(window.calls).toEqual([]);
    expect(log.error).toHaveBeenCalledWith('Renderer process gone', { reason: 'clean-exit', exitCode: 0 });
  });
});
