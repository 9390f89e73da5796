/*
 * Drives the toast queue through its public methods and reads the result from its `notifications`
 * signal. Before each test the clock is replaced, so that timeouts fire only when a test advances
 * it, and the usage events go to the mock `track`. Options that decide whether a toast stays are
 * checked first, then repeats, the cap, the buttons and the events.
 */
import { TestBed } from '@angular/core/testing';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { NotificationStore } from './notification-store';

describe('NotificationStore', () => {
  const track = vi.fn();
  const undo = { label: 'Undo', run: vi.fn() };
  const retry = { label: 'Try again', run: vi.fn() };
  let store: NotificationStore;

  beforeEach(() => {
    vi.useFakeTimers();
    // The mock outlives each test, and the last one compares its whole list of calls.
    track.mockClear();
    TestBed.configureTestingModule({ providers: [{ provide: AnalyticsService, useValue: { track } }] });
    store = TestBed.inject(NotificationStore);
  });

  afterEach(() => vi.useRealTimers());

  const messages = () => store.notifications().map(({ message }) => message);

  it('removes a toast after six seconds, and a repeat starts them anew', () => {
    const id = store.notify('info', 'Saved');
    vi.advanceTimersByTime(5000);
    expect(store.notify('info', 'Saved')).toBe(id);
    // The kind is part of what makes a repeat, so this is a second toast. Both timers start at
    // 5000 ms and end together at 11000.
    store.notify('error', 'Saved');
    vi.advanceTimersByTime(5999);
    expect(messages()).toEqual(['Saved', 'Saved']);
    vi.advanceTimersByTime(1);
    expect(messages()).toEqual([]);
    expect(store.notify('info', 'Saved')).not.toBe(id);
  });

  // Without `sticky`, only an error or a warning with an action stays; an explicit `sticky` wins
  // over that.
  it.each([
    ['a plain error', 'error', {}, false],
    ['a sticky error', 'error', { sticky: true }, true],
    ['an error with a fix', 'error', { action: retry }, true],
    ['a warning with a fix', 'warning', { action: retry }, true],
    ['an error whose fix may pass', 'error', { action: retry, sticky: false }, false],
    ['an undo', 'success', { action: undo }, false],
  ] as const)('%s stays: %4$s', (_what, kind, options, stays) => {
    store.notify(kind, 'Message', options);
    vi.advanceTimersByTime(60_000);
    expect(messages()).toHaveLength(stays ? 1 : 0);
  });

  it('never weakens a toast that is repeated plainly', () => {
    const id = store.notify('error', 'Not saved', { action: retry });
    // The plain call asks for `sticky: false` and no action, but merging keeps whatever the
    // visible toast already had.
    expect(store.notify('error', 'Not saved')).toBe(id);
    vi.advanceTimersByTime(60_000);
    expect(store.notifications()).toMatchObject([{ id, sticky: true, action: retry }]);
  });

  it('makes a visible toast sticky in place, and gives it a new id when it gains a button', () => {
    const plain = store.notify('success', 'Deleted');
    store.notify('info', 'Later');
    vi.advanceTimersByTime(3000);
    const withUndo = store.notify('success', 'Deleted', { action: undo });
    expect(withUndo).not.toBe(plain);
    expect(store.notifications()[0]).toMatchObject({ id: withUndo, action: undo, sticky: false });
    // "Later" ran out at 6000 ms. "Deleted" began anew at 3000, so at 8999 it has one millisecond
    // left.
    vi.advanceTimersByTime(5999);
    expect(messages()).toEqual(['Deleted']);

    // No button is gained here, so the id holds, and the pending timer is stopped without a new
    // one.
    expect(store.notify('success', 'Deleted', { sticky: true })).toBe(withUndo);
    vi.advanceTimersByTime(60_000);
    expect(messages()).toEqual(['Deleted']);
  });

  it('lets the oldest go at the cap, but never a sticky one', () => {
    store.notify('error', 'sticky', { sticky: true });
    for (const message of ['1', '2', '3', '4', '5']) {
      store.notify('info', message);
    }
    // The sticky toast and "1" to "4" fill the five places, so "5" pushes out "1", the oldest that
    // isn't sticky.
    expect(messages()).toEqual(['sticky', '2', '3', '4', '5']);

    store.clear();
    for (const message of ['1', '2', '3', '4', '5', '6']) {
      store.notify('error', message, { sticky: true });
    }
    expect(messages()).toHaveLength(6);
  });

  it('shows one button at a time, and a press leaves it there', () => {
    store.notify('success', 'Deleted', { action: undo });
    const id = store.notify('error', 'Not saved', { action: retry });
    expect(messages()).toEqual(['Not saved']);

    store.runAction(id);
    expect(retry.run).toHaveBeenCalledOnce();
    expect(messages()).toEqual(['Not saved']);
    expect(track).toHaveBeenLastCalledWith('ToastActionClicked', {
      message_id: id,
      type: 'error',
      action: 'Try again',
    });
  });

  it('counts every call, and never with its message', () => {
    const id = store.notify('error', '/home/ana/secret.pdf', { sticky: true });
    store.notify('error', '/home/ana/secret.pdf');
    const shown = { type: 'error', message_id: id };
    // `sticky` reports what each call asked for, not the merged toast, which stays sticky.
    // Comparing whole calls makes an added message fail the test.
    expect(track.mock.calls).toEqual([
      ['ToastShown', { ...shown, sticky: true, deduped: false }],
      ['ToastShown', { ...shown, sticky: false, deduped: true }],
    ]);
  });
});
