/*
 * Tests the whole window with the providers of `appConfig`, while `MainProcess` takes the place of
 * the other end of the bridge: it answers requests by their name and records what it receives. A
 * test first changes answers with `main.answer`, since the start asks for them as soon as `open`
 * creates the component. It then acts through clicks, the router, the stores or `main.push`, waits
 * with `settled` or `vi.waitFor`, and looks at the banner, the toasts, the focus and the recorded
 * messages. The tests of routes alone skip `open` and use just the router.
 */
import { LiveAnnouncer } from '@angular/cdk/a11y';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { AssistantStore } from '@orvend/assistant-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { DEFAULT_APP_SETTINGS } from '@orvend/core-utils';
import type { AuthStatus } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { EXPIRED, MainProcess, SIGNED_IN, SIGNED_OUT } from '../../../../libs/bridge/data-access/testing/main-process';
import { AppComponent } from './app.component';
import { appConfig } from './app.config';

/**
 * Answers both forms of 'settings:get': without a key it gives the whole settings, with a key
 * null, as if nothing were stored there. The given settings are spread last, so `stored({
 * onboardingCompleted: false })` wins over the completed setup.
 */
const stored = (settings: object) => (key: unknown) =>
  key === undefined ? { ...DEFAULT_APP_SETTINGS, onboardingCompleted: true, ...settings } : null;

describe('AppComponent', () => {
  let main: MainProcess;
  let frame: HTMLElement;

  beforeEach(async () => {
    main = new MainProcess({
      'settings:get': stored({}),
      'auth:status': SIGNED_IN,
      'auth:verify-connection': { success: true, answered: true, error: null },
    });
    // The assistant's panel is loaded late, which tests have to wait for.
    await TestBed.configureTestingModule({
      imports: [AppComponent],
      providers: appConfig.providers,
    }).compileComponents();
  });

  /** Opens the window and waits until its start is through. */
  const open = async () => {
    const fixture = TestBed.createComponent(AppComponent);
    frame = fixture.nativeElement as HTMLElement;
    // The start asks for the sign-in after the settings and the lists, so once this request is
    // recorded, those are through. One more turn then lets its answer reach the page.
    await vi.waitFor(() => expect(main.sent('auth:status')).toHaveLength(1));
    await settled();
  };
  // A timer fires after the promise callbacks that are already waiting, so answers that need no
  // timer of their own have been taken in by then.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  // Undefined means that there is no banner at all.
  const banner = () => frame.querySelector('orvend-app-banner .title')?.textContent;
  // The announcer puts its element into the body, outside the component, so `frame` would not find
  // it.
  const announced = () => document.querySelector('.cdk-live-announcer-element')?.textContent;
  const toasts = () => TestBed.inject(NotificationStore).notifications();
  const push = async (status: AuthStatus) => {
    main.push('auth:status-changed', status);
    await settled();
  };

  it('reads settings, then both lists, and only then asks for the sign-in', async () => {
    await open();
    const order = main.received.filter(({ kind }) => /settings:get|is-paused|auth:status/.test(kind));
    // A read of one key appears as that key. The read of the whole settings has no argument and
    // appears as its kind, as do the last two requests.
    expect(order.map(({ kind, argument }) => argument ?? kind)).toEqual([
      'loadWarning',
      'settings:get',
      'mayBeOutdated',
      'savedWorkflows',
      'runHistory',
      'watch:is-paused',
      'auth:status',
    ]);
    expect(banner()).toBeUndefined();
  });

  it('gives a chat that is called like its workflow the new name as well', async () => {
    await open();
    const workflows = TestBed.inject(WorkflowManagerService);
    const assistant = TestBed.inject(AssistantStore);
    const { workflowId } = workflows.createBlank();
    workflows.renameInIndex(workflowId, 'Merge invoices');
    assistant.appendUserMessage(assistant.newConversation(workflowId).id, 'Merge invoices');
    // Lets the effect that compares names see "Merge invoices" first. Without this turn it would
    // see just the last name, and "Merge invoices" would never be passed on as the old one.
    await settled();
    workflows.renameInIndex(workflowId, 'Monthly invoices');
    await vi.waitFor(() => expect(assistant.conversations()[0]?.title).toBe('Monthly invoices'));
  });

  it('goes on with the defaults when the settings cannot be read, and says so', async () => {
    main.answer('settings:get', new Error('EIO'));
    await open();
    expect(toasts()).toMatchObject([
      {
        kind: 'error',
        sticky: true,
        message: "Your settings couldn't be read, so Ostrel Orvend started with the defaults.",
      },
    ]);
    expect(main.sent('log:line')).toContainEqual({
      level: 'error',
      message: 'Failed to load settings',
      data: { error: 'EIO' },
    });
    // Defaults that stand in for unreadable settings must not be written, or they would replace
    // what is still stored.
    expect(main.sent('settings:set')).toEqual([]);
  });

  it('shows a load warning as it came, until it is closed', async () => {
    // Only the warning's key gets a text; the other reads are answered as usual, so the start goes
    // through.
    main.answer('settings:get', (key: unknown) => (key === 'loadWarning' ? 'Restored.' : stored({})(key)));
    await open();
    expect(toasts()).toMatchObject([{ kind: 'warning', message: 'Restored.', sticky: true }]);
  });

  describe('a lost session', () => {
    const shown = () => main.events().filter((event) => JSON.stringify(event).includes('ReauthPromptShown'));

    it('is told by the banner and counted once, however many report it', async () => {
      // The loss is reported twice, by the answer at the start and by the push, yet it counts as
      // one.
      main.answer('auth:status', EXPIRED);
      await open();
      await push(EXPIRED);
      expect(banner()).toBe("You've been signed out.");
      expect(shown()).toHaveLength(1);

      // Signing in ends the first loss. The next report therefore begins a new one, and the count
      // goes from 1 to 2.
      await push(SIGNED_IN);
      expect(banner()).toBeUndefined();
      await push(EXPIRED);
      expect(shown()).toHaveLength(2);
    });

    // Each status is pushed to a window that started signed in. The last column is the banner's
    // title, undefined for none; a plain sign-out has the banner but still isn't counted as a lost
    // session.
    it.each<[string, AuthStatus, string | undefined]>([
      ['a refresh', { ...SIGNED_IN, state: 'refreshing' }, undefined],
      ['a restart without a network', { ...SIGNED_OUT, error: 'Retrying shortly.', reason: 'offline' }, undefined],
      ['a sign-out', SIGNED_OUT, "You've been signed out."],
    ])('is not %s', async (_, status, title) => {
      await open();
      await push(status);
      expect(banner()).toBe(title);
      expect(shown()).toEqual([]);
    });

    it('leads to one sign-in, however often its button is pressed', async () => {
      main.answer('auth:status', EXPIRED);
      // This promise never settles, so the sign-in stays under way while the second click and the
      // toast are checked.
      main.answer('auth:login', () => new Promise(() => undefined));
      // Only the date is faked, so the timers behind `settled` still fire. The faked clock doesn't
      // follow real time, which makes `seconds_shown` exactly 0.
      vi.useFakeTimers({ toFake: ['Date'] });
      onTestFinished(() => void vi.useRealTimers());
      await open();
      // Expired sessions don't open the browser by themselves; the click does.
      expect(main.sent('auth:login')).toEqual([]);
      const button = frame.querySelector<HTMLElement>('orvend-app-banner button');
      button?.click();
      button?.click();
      expect(main.sent('auth:login')).toHaveLength(1);
      expect(main.events()).toContainEqual({ name: 'ReauthPromptClicked', properties: { seconds_shown: 0 } });
      // Whoever has closed the browser's page needs a way out.
      expect(toasts().map(({ message }) => message)).toEqual(['Finish signing in in your browser.']);
      toasts()[0]?.action?.run();
      // `[undefined]` is one recorded message without an argument. The toast has to go as well,
      // since there is nothing left to finish.
      expect([toasts(), main.sent('auth:cancel-login')]).toEqual([[], [undefined]]);
    });

    // The middle column is the answer to 'auth:login'. A status with an error shows that text, a
    // rejected request a general one, and a plain sign-out nothing.
    it.each<[string, AuthStatus | Error, string[]]>([
      ['fails', { ...SIGNED_OUT, error: 'Sign-in was declined.', reason: 'signin-failed' }, ['Sign-in was declined.']],
      ['gets no answer', new Error('gone'), ['Sign-in failed. Please try again.']],
      ['is cancelled', SIGNED_OUT, []],
    ])('is told by a toast when signing in again %s', async (_, answer, messages) => {
      main.answer('auth:status', EXPIRED);
      main.answer('auth:login', answer);
      await open();
      frame.querySelector<HTMLElement>('orvend-app-banner button')?.click();
      await settled();
      // The whole list is compared, so the toast that asks to finish in the browser must be gone
      // too.
      expect(toasts().map(({ message }) => message)).toEqual(messages);
    });
  });

  it('offers to resume paused workflows', async () => {
    await open();
    main.push('watch:pause-changed', true);
    await settled();
    expect(banner()).toBe('All automatic workflows are paused.');
    main.answer('watch:resume-all', new Error('gone'));
    frame.querySelector<HTMLElement>('orvend-app-banner button')?.click();
    await settled();
    expect(banner()).toBeUndefined();
  });

  it('keeps the focus in the page when the focused page goes, names the next one, and leaves it alone elsewhere', async () => {
    await open();
    const router = TestBed.inject(Router);
    await router.navigateByUrl('/settings');
    await vi.waitFor(() => expect(frame.querySelector('main orvend-switch button')).not.toBeNull());
    // The switch is part of the page, so leaving the page removes the focused element, and the
    // browser's focus falls back to the body.
    frame.querySelector<HTMLElement>('main orvend-switch button')?.focus();
    await router.navigateByUrl('/home');
    expect(document.activeElement?.id).toBe('main-content');
    void TestBed.inject(LiveAnnouncer).announce('Saved');
    // Both texts are expected together: the name of the new page must not push out a message that
    // comes at about the same time.
    await vi.waitFor(() => expect(announced()).toBe('Saved\nWhat should happen to your documents?, page'));

    const link = frame.querySelector<HTMLElement>('nav a');
    // A link of the navigation outlives the change of pages, so the focus never reaches the body
    // and must stay on it.
    link?.focus();
    await router.navigateByUrl('/history');
    expect(document.activeElement).toBe(link);
  });

  describe('the assistant', () => {
    const button = () => frame.querySelector<HTMLElement>('orvend-assistant-fab button');
    const panel = () => frame.querySelector<HTMLElement>('orvend-assistant-panel');
    const goTo = async (url: string) => {
      await TestBed.inject(Router).navigateByUrl(url);
      await settled();
    };
    const fixFor = (workflowId: string) => {
      const fix = { id: 'f', heading: 'FIX', title: 'Add OCR', blockName: 'OCR', beforeStepNumber: 2, workflowId };
      TestBed.inject(AssistantStore).offerFix(fix);
      const chat = TestBed.inject(AssistantStore).newConversation();
      TestBed.inject(AssistantStore).appendUserMessage(chat.id, 'Why?');
    };

    it('is opened by its button in the builder, which comes back when it closes', async () => {
      await open();
      // No page was opened yet, so the builder isn't on screen and the button has no place.
      expect(button()).toBeNull();
      await goTo('/build');
      button()?.click();
      await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('TEXTAREA'));
      expect(button()).toBeNull();
      panel()?.querySelector<HTMLElement>('[aria-label="Close"]')?.click();
      await settled();
      // The text field that had the focus went with the panel; the button takes it over and, as
      // the heir of a removed element, is announced by name.
      expect([panel(), document.activeElement]).toEqual([null, button()]);
      await vi.waitFor(() => expect(announced()).toBe('Ostrel Assistant, button'));

      // A reserved start already counts as a live run, which hides the button though the builder
      // is still open.
      TestBed.inject(WorkflowStore).reserveStart(TestBed.inject(WorkflowManagerService).id());
      await settled();
      expect(button()).toBeNull();
    });

    it('brings the builder on screen once for each of its changes', async () => {
      await open();
      const router = TestBed.inject(Router);
      await goTo('/home');
      TestBed.inject(AssistantStore).requestBuilder();
      await vi.waitFor(() => expect(router.url).toBe('/build'));
      // The earlier request still stands in the store's counter. Leaving the builder must not make
      // the effect act on it again.
      await goTo('/history');
      expect(router.url).toBe('/history');
    });

    it('has an accepted fix done by the builder, unless the workflow is gone or at work', async () => {
      // The library holds just the workflow "w", so an offer for "gone" finds no entry.
      main.answer('settings:get', (key: unknown) =>
        key === 'savedWorkflows' ? [{ id: 'w', name: 'Scans' }] : stored({})(key),
      );
      await open();
      const workflows = TestBed.inject(WorkflowManagerService);
      const assistant = TestBed.inject(AssistantStore);
      const accept = async () => {
        await vi.waitFor(() => expect(panel()?.querySelector('orvend-fix-card .primary')).not.toBeNull());
        panel()?.querySelector<HTMLElement>('orvend-fix-card .primary')?.click();
      };
      assistant.open();
      fixFor('gone');
      await accept();
      // The click had no effect: with no workflow to change, the offer is kept.
      expect(assistant.pendingFix()).not.toBeNull();

      fixFor('w');
      await settled();
      const runs = TestBed.inject(WorkflowRunService);
      // Puts "w" at work without a real run, so that accepting is refused with a toast and the
      // offer stays.
      runs.reserveStart('w');
      await accept();
      expect([assistant.pendingFix()?.workflowId, toasts()[0]?.message]).toEqual([
        'w',
        '"Scans" is running. Stop it, or try again when it has finished.',
      ]);
      runs.releaseReservation('w');
      // Accepts the same offer again, which works now that the reservation is released.
      await accept();
      // The offer is used up, its workflow is loaded, and the step waits in `pendingFixAction` for
      // the builder.
      expect([assistant.pendingFix(), workflows.id(), workflows.pendingFixAction()]).toEqual([
        null,
        'w',
        { kind: 'add-step', label: 'Add OCR', blockName: 'OCR', beforeStepNumber: 2 },
      ]);
      await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/build'));
    });
  });

  describe('during setup', () => {
    // Runs after the outer `beforeEach`, so it replaces the answer given there.
    beforeEach(() => main.answer('settings:get', stored({ onboardingCompleted: false })));

    it('says nothing about the sign-in and offers no way out', async () => {
      main.answer('auth:status', SIGNED_OUT);
      await open();
      expect(banner()).toBeUndefined();
      expect(frame.querySelector('nav')).toBeNull();
    });

    it.each(['/', '/home', '/history/run-1', '/settings'])('leads from %s to setup', async (url) => {
      const router = TestBed.inject(Router);
      await router.navigateByUrl(url);
      expect([router.url, document.title]).toEqual(['/onboarding', 'Setup — Ostrel Orvend']);
      // No window is created here, so the start doesn't run. The one request shows that the way to
      // setup gets the settings by itself and asks once.
      expect(main.sent('settings:get')).toHaveLength(1);
    });
  });

  // The columns are the address asked for, the one that is opened and the page's title. The empty
  // path is redirected, and a query is kept.
  it.each([
    ['/', '/home', 'Home'],
    ['/workflows?tab=templates', '/workflows?tab=templates', 'Workflows'],
    ['/build', '/build', 'Build'],
    ['/settings', '/settings', 'Settings'],
  ])('opens %s and names the window after it', async (url, opened, title) => {
    const router = TestBed.inject(Router);
    await router.navigateByUrl(url);
    expect([router.url, document.title]).toEqual([opened, `${title} — Ostrel Orvend`]);
  });
});
