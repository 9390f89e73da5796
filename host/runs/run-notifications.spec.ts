/*
 * Checks the way of a run's end from the page's raw value to the system notification and the click
 * on it. The first tests call the parsing, the wording and the decision to show directly; the last
 * one goes through the registered request handler with a fake desktop and a real window manager.
 * The tests build on one valid notice and change only the fields they are about.
 */
import type { RunFinishedNotice } from '@orvend/bridge-contract';
import { describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { registerNotificationHandlers } from '../requests/notification-requests';
import { parseRunFinishedNotice, runNotificationText, showRunNotification } from './run-notifications';
import { FakeDesktop } from '../testing/fake-desktop';
import type { FakeWindow } from '../testing/fake-desktop';
import { WindowManager } from '../window/window-manager';

const notice = (fields: Partial<RunFinishedNotice> = {}): RunFinishedNotice => ({
  runId: 'run-42',
  workflowName: 'Invoices',
  total: 4,
  succeeded: 4,
  failed: 0,
  visible: false,
  ...fields,
});

describe('the wording', () => {
  // Each row gives the changed fields, the title and the body. In the second row `total` is still
  // 4, but the title counts `succeeded` alone when nothing failed. The last row has no failures
  // either and still reads as failed, since zero successes are looked at first.
  it.each<[Partial<RunFinishedNotice>, string, string]>([
    [
      { outputFolderName: 'Processed' },
      'Invoices · 4 documents processed',
      'Saved to Processed. Click to see the run.',
    ],
    [{ succeeded: 1, workflowName: '' }, 'Workflow · 1 document processed', 'Click to see the run.'],
    [{ total: 30, succeeded: 27, failed: 3 }, 'Invoices · 27 of 30 processed, 3 failed', 'Click to see what failed.'],
    [
      { succeeded: 0, failed: 4, reasonLine: "Couldn't reach Ostrel." },
      'Invoices · Run failed',
      "Couldn't reach Ostrel. Click to see the run.",
    ],
    [{ succeeded: 0 }, 'Invoices · Run failed', 'Click to see the run.'],
  ])('%j', (fields, title, body) => expect(runNotificationText(notice(fields))).toEqual({ title, body }));
});

it('takes nothing from the page as it came', () => {
  // A blank id is trimmed to nothing and the number 7 falls back to an empty text, so both end
  // like a missing id.
  for (const value of [undefined, null, 'run-42', [], {}, { runId: '  ' }, { runId: 7 }]) {
    expect(parseRunFinishedNotice(value)).toBeNull();
  }
  const sent = {
    runId: ' run-42 ',
    workflowName: 'x'.repeat(500),
    total: 'lots',
    succeeded: 2.7,
    failed: -3,
    reasonLine: ' ',
    visible: 1,
    more: true,
  };
  // The strict comparison also demands that the blank `reasonLine` and the unknown `more` leave no
  // key behind, not even an undefined one. 2.7 is rounded down to 2, -3 is raised to 0, and the 1
  // in `visible` isn't taken for true.
  expect(parseRunFinishedNotice(sent)).toStrictEqual(
    notice({ workflowName: 'x'.repeat(120), total: 0, succeeded: 2, failed: 0 }),
  );
});

it('stays silent when switched off, or when the person looks at this very run', () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  const present = vi.fn(() => true);
  const show = (visible: boolean, focused: boolean, enabled = true): boolean =>
    showRunNotification(notice({ visible }), {
      enabled: () => enabled,
      windowFocused: () => focused,
      openRun: vi.fn(),
      present,
    });
  expect([show(true, true), show(false, false, false)]).toEqual([false, false]);
  expect(present).not.toHaveBeenCalled();
  // Either condition alone isn't enough to stay silent: the run may be on a page nobody looks at,
  // or the person may be looking at something else.
  expect([show(true, false), show(false, true)]).toEqual([true, true]);
  present.mockImplementation(() => {
    throw new Error('no bus');
  });
  expect(show(false, false)).toBe(false);
  expect(warn).toHaveBeenCalledExactlyOnceWith('Run notification failed to show', { error: 'no bus' });
  warn.mockRestore();
});

it('leads to the run, in whatever state the window is by then', async () => {
  type Handler = (argument: unknown, from: FakeWindow) => unknown;
  let handler: Handler = () => undefined;
  let click = (): void => undefined;
  // Keeps the click for later, so that the test can change the window between the notification and
  // the click.
  const notify = vi.fn((_title: string, _body: string, onClick: () => void) => {
    click = onClick;
    return true;
  });
  const desktop = new FakeDesktop('/data');
  const windows = new WindowManager(desktop, '/app/dist/host');
  windows.createMainWindow();
  const window = desktop.windows[0]!;
  window.minimized = true;
  const registry = { handle: (_: string, added: Handler) => (handler = added), on: () => undefined };
  registerNotificationHandlers(registry, { notify }, windows, { get: () => true });
  expect([await handler('nothing', window), await handler(notice(), window)]).toEqual([false, true]);
  click();
  expect(window.calls).toEqual(['restore', 'show', 'focus']);
  expect(window.pushes).toEqual([['run:open', 'run-42']]);
  // A click after the window is gone must do nothing: the counts stay at three calls and one push,
  // and no second window is made.
  window.destroyed = true;
  click();
  expect([window.calls.length, window.pushes.length, desktop.windows.length]).toEqual([3, 1, 1]);
});
