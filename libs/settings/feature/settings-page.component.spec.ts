/*
 * Drives the whole settings page through its buttons, with the bridge's far end replaced by
 * `MainProcess`. A test sets the answers, opens the page, presses buttons by their label, and then
 * looks at three things: the visible text, the requests that were sent, and the usage events.
 * Stores and services are real and shared by the pages that one test opens, so a status can be set
 * before the page exists.
 */
import { TestBed } from '@angular/core/testing';
import type { ComponentFixture } from '@angular/core/testing';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { EXPIRED, MainProcess, SIGNED_IN, SIGNED_OUT } from '../../bridge/data-access/testing/main-process';
import { accountInitials } from './account/account-initials';
import { SettingsPageComponent } from './settings-page.component';

describe('SettingsPageComponent', () => {
  let main: MainProcess;
  let fixture: ComponentFixture<SettingsPageComponent>;

  const page = () => fixture.nativeElement as HTMLElement;
  const texts = (selector: string) =>
    [...page().querySelectorAll(selector)].map(({ textContent }) => textContent.trim());
  // Looks for the accessible label first and the text second. A label that no button has makes the
  // test throw here.
  const press = async (label: string) => {
    const controls = [...page().querySelectorAll<HTMLElement>('button')];
    controls.find((button) => (button.ariaLabel ?? button.textContent.trim()) === label)!.click();
    await fixture.whenStable();
  };
  // A test may call this twice. `fixture` then means the newer page, while the root stores keep
  // their state.
  const open = async () => {
    fixture = TestBed.createComponent(SettingsPageComponent);
    await fixture.whenStable();
  };

  beforeEach(() => {
    // With an available engine, tests that compare the full list of events don't find one about
    // the engine in it.
    main = new MainProcess({ 'local:status': { available: true, queueDepth: 0 } });
  });

  it('shows the account, automatic runs and help, and nothing of the hidden sections', async () => {
    await open();
    expect(texts('h2')).toEqual(['Account', 'Automatic runs', 'Help']);
    expect(page().textContent).toContain('Ostrel Orvend 1.2.3 · macOS');
    // These are labels from sections that must not be rendered.
    expect(page().textContent).not.toMatch(/Theme|Online only|Local only|Hybrid|Pause all|Test Connection/);
    expect(page().querySelector('input, textarea')).toBeNull();
  });

  // The last column is the label of the one button. It is undefined while a session is being
  // restored, because that row has no action.
  it.each([
    [SIGNED_OUT, 'You are not signed in', 'Sign in'],
    [{ ...SIGNED_OUT, state: 'signingIn' as const }, 'Signing in…', 'Cancel'],
    [{ ...SIGNED_OUT, state: 'refreshing' as const }, 'Restoring your session…', undefined],
    [SIGNED_IN, 'Mara Lind', 'Sign out'],
  ])('tells where the sign-in stands: %j', async (status, label, button) => {
    TestBed.inject(AuthStore).setStatus(status);
    await open();
    expect(texts('orvend-account-section .name')).toEqual([label]);
    expect(texts('orvend-account-section button')).toEqual(button ? [button] : []);
  });

  it('signs in, checks the session once and says when it does not reach the cloud, as long as that is so', async () => {
    main.answer('auth:login', SIGNED_IN);
    main.answer('auth:verify-connection', new Error('ENOTFOUND'));
    await open();
    await press('Sign in');
    // Covers opening and signing in together: the account section asks for a check in its
    // constructor and again after the sign-in, yet only one request may go out.
    expect(main.sent('auth:verify-connection')).toHaveLength(1);
    // `textContent` joins neighbouring elements without a space, hence the run-together words.
    expect(texts('.connection')).toEqual(['Connection failedENOTFOUND']);

    main.answer('auth:verify-connection', { success: true, answered: true, error: null });
    // A new page checks the connection again, and the good answer removes the old failure.
    await open();
    expect(texts('.connection')).toEqual([]);
  });

  it('offers the next sign-in at once, also while the last one is still being checked', async () => {
    main.answer('auth:login', SIGNED_IN);
    // This check never ends. `onSignIn` therefore has to reset `signingIn` before it waits for the
    // check; otherwise the section would offer "Cancel" after the sign-out.
    main.answer('auth:verify-connection', () => new Promise(() => undefined));
    main.answer('auth:logout', SIGNED_OUT);
    await open();
    await press('Sign in');
    await press('Sign out');
    expect(texts('orvend-account-section button')).toEqual(['Sign in']);
  });

  it('keeps the focus on the button that changes, and cancels nothing by a double click', async () => {
    // The sign-in stays open, so the button keeps saying "Cancel" for the rest of the test.
    main.answer('auth:login', () => new Promise(() => undefined));
    await open();
    const button = page().querySelector<HTMLElement>('orvend-account-section button')!;
    button.focus();
    button.dispatchEvent(new MouseEvent('click', { detail: 1 }));
    await fixture.whenStable();
    // `detail` counts the clicks in a row. The second click lands on what is now "Cancel", and
    // `onPress` ignores it because 2 is greater than 1.
    button.dispatchEvent(new MouseEvent('click', { detail: 2 }));
    expect(document.activeElement?.textContent.trim()).toBe('Cancel');
    expect(main.sent('auth:cancel-login')).toEqual([]);
  });

  it('sends one sign-out for two quick presses', async () => {
    main.answer('auth:logout', SIGNED_OUT);
    TestBed.inject(AuthStore).setStatus(SIGNED_IN);
    await open();
    // Both clicks happen before either `press` starts to wait, so the second finds the label
    // unchanged and is stopped by `signingOut`.
    await Promise.all([press('Sign out'), press('Sign out')]);
    expect(main.sent('auth:logout')).toHaveLength(1);
  });

  it('reports a sign-in error once, by its reason only', async () => {
    const auth = TestBed.inject(AuthStore);
    auth.setStatus(EXPIRED);
    await open();
    // A copy is a new status with the same error. The effect that reports follows the error's
    // value, so it must not run a second time.
    auth.setStatus({ ...EXPIRED });
    await fixture.whenStable();
    expect(main.events()).toEqual([
      { name: 'ErrorStateShown', properties: { surface: 'auth_error_inline', error_code: 'expired' } },
    ]);
  });

  it('says where a closed window stays, also when the tray comes or goes', async () => {
    main.answer('app:has-tray', false);
    await open();
    expect(page().textContent).toContain('Closing the window minimizes it');
    // Arrives after the page was rendered, so the text has to follow the event and not just the
    // first answer.
    main.push('app:tray-changed', true);
    await fixture.whenStable();
    expect(page().textContent).toContain('Closing the window keeps it in the menu bar');
  });

  it('stores the one preference that changed', async () => {
    await open();
    await press('Notify me when automatic runs finish');
    // The payload holds the one key and not the whole record, so other stored values can't be
    // overwritten.
    expect(main.sent('settings:set')).toEqual([{ notifyOnAutomaticRuns: false }]);
  });

  it('keeps a change that could not be stored, says so, and reports no path', async () => {
    // The message contains a path and the name doesn't: the person sees the message, while the
    // usage event carries only 'TypeError'.
    main.answer('settings:set', new TypeError('EACCES: /home/mara/settings.json'));
    await open();
    await press('Keep running in the background');
    expect(texts('[role=alert]')).toEqual(['Settings could not be saved: EACCES: /home/mara/settings.json']);
    expect(TestBed.inject(SettingsStore).settings().backgroundMode).toBe(false);
    expect(main.events()).toEqual([
      { name: 'ErrorStateShown', properties: { surface: 'settings_save_error', error_code: 'TypeError' } },
    ]);

    // Holds the `resolve` of the pending save, so that the test decides when the save ends.
    let finish: () => void = () => undefined;
    main.answer('settings:set', () => new Promise((resolve) => (finish = resolve)));
    await press('Keep running in the background');
    // The store clears `saveError` as soon as a save starts, but the alert has to stay until the
    // new attempt has succeeded.
    expect(texts('[role=alert]')).toHaveLength(1);
    finish();
    await vi.waitFor(() => expect(texts('[role=alert]')).toEqual([]));
  });

  // A path, null and a rejection are the three ways an export can end: saved, cancelled and
  // failed.
  it.each([
    ['/tmp/diag.txt', 'Diagnostics saved to /tmp/diag.txt'],
    [null, 'Diagnostics export was cancelled.'],
    [new Error('disk full'), 'Could not export diagnostics: disk full'],
  ])('tells what became of the diagnostics: %s', async (answer, message) => {
    main.answer('diagnostics:export', answer);
    await open();
    await press('Export…');
    expect(texts('orvend-help-section [role=status]')).toEqual([message]);
  });

  it('says nothing of an export whose dialog a second press has replaced', async () => {
    const answers: ((path: string | null) => void)[] = [];
    main.answer('diagnostics:export', () => new Promise((resolve) => answers.push(resolve)));
    await open();
    await press('Export…');
    await press('Export…');
    // The first dialog answers while the second is still open. Its "cancelled" sentence would be
    // misleading, so the line has to stay empty.
    answers[0]?.(null);
    await fixture.whenStable();
    expect(texts('orvend-help-section [role=status]')).toEqual(['']);
    answers[1]?.('/tmp/diag.txt');
    // The answer passes through several promises before it is rendered, so the check is repeated
    // until the text is there.
    await vi.waitFor(() =>
      expect(texts('orvend-help-section [role=status]')).toEqual(['Diagnostics saved to /tmp/diag.txt']),
    );
  });

  it('reports a local engine that is not there, and shows nothing of it', async () => {
    // A rejected status request counts as an engine that is not available.
    main.answer('local:status', new Error('gone'));
    await open();
    expect(main.events()).toEqual([
      { name: 'ErrorStateShown', properties: { surface: 'local_engine_unavailable', execution_mode: 'hybrid' } },
    ]);
  });
});

describe('accountInitials', () => {
  it.each([
    [{ name: ' ab  cd ef ', email: 'x@example.com' }, 'AC'],
    [{ name: 'ab' }, 'A'],
    [{ name: ' ', email: 'ab.cd@example.com' }, 'AC'],
    [{}, ''],
    [null, ''],
  ])('%j: "%s"', (user, initials) => {
    expect(accountInitials(user)).toBe(initials);
  });
});
