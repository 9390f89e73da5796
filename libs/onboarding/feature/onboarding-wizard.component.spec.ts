/*
 * Drives the whole wizard through a real router and its rendered buttons, with the main process
 * replaced by one that gives prepared answers and records what it was sent. Each test opens a URL,
 * presses buttons by their label, and then compares the page, the recorded messages and the
 * settings store. Answers can be swapped between presses to make a sign-in or a save fail.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { RedirectCommand, Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { SettingsStore } from '@orvend/settings-data-access';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess, SIGNED_IN, SIGNED_OUT } from '../../bridge/data-access/testing/main-process';
import { OnboardingWizardComponent } from './onboarding-wizard.component';

@Component({ template: 'Home' })
class HomeComponent {}

describe('OnboardingWizardComponent', () => {
  let main: MainProcess;
  let harness: RouterTestingHarness;

  // Read anew on each call, since the harness exists only after open() and the buttons change with
  // the step.
  const page = () => harness.fixture.nativeElement as HTMLElement;
  const buttons = () => [...page().querySelectorAll('button')].map((button) => button.textContent.trim());
  // Waits until the page has settled, so the next press finds the buttons of the new step. A label
  // that isn't there fails the test at the click.
  const press = async (label: string) => {
    const button = [...page().querySelectorAll('button')].find(({ textContent }) => textContent.trim() === label);
    button!.click();
    await harness.fixture.whenStable();
  };
  const open = async (url: string) => {
    harness = await RouterTestingHarness.create();
    await harness.navigateByUrl(url);
  };

  beforeEach(() => {
    main = new MainProcess({
      'auth:login': SIGNED_IN,
      'auth:verify-connection': { success: true, answered: true, error: null },
    });
    // Always redirects, with the same `info` that the wizard looks for to tell a redirect from a
    // direct visit.
    const guard = () =>
      new RedirectCommand(TestBed.inject(Router).createUrlTree(['/onboarding']), { info: 'guard_redirect' });
    TestBed.configureTestingModule({
      providers: [
        provideRouter([
          { path: 'onboarding', component: OnboardingWizardComponent },
          { path: 'guarded', component: HomeComponent, canActivate: [guard] },
          { path: 'home', component: HomeComponent },
        ]),
      ],
    });
  });
  afterEach(() => vi.restoreAllMocks());

  it('leads from nothing to Home in four presses', async () => {
    await open('/onboarding');
    for (const label of ['Get Started', 'Sign in with Ostrel', 'Continue', 'Get Started']) {
      await press(label);
    }
    // The navigation comes after the save has been awaited, so Home may appear later than the
    // press returns.
    await vi.waitFor(() => expect(page().textContent).toContain('Home'));
    // The 0 is sent by the constructor, the others by the presses that leave the first and the
    // second step.
    expect(main.sent('onboarding:step')).toEqual([0, 1, 2]);
    expect(main.sent('settings:set')).toEqual([{ onboardingCompleted: true }]);
    expect(main.sent('auth:verify-connection')).toHaveLength(1);
    expect(TestBed.inject(SettingsStore).settings().onboardingCompleted).toBe(true);
  });

  it('opens no browser on the second press of a double click', async () => {
    await open('/onboarding');
    await press('Get Started');
    // Browsers count the clicks in `detail`, so 2 marks the second of a double click. By then the
    // button under the pointer is the one of the next step.
    const click = new MouseEvent('click', { bubbles: true, detail: 2 });
    [...page().querySelectorAll('button')].at(-1)!.dispatchEvent(click);
    expect(buttons()).toEqual(['Back', 'Sign in with Ostrel']);
    expect(main.sent('auth:login')).toEqual([]);
  });

  it.each([
    ['/onboarding', 'direct'],
    ['/guarded', 'guard_redirect'],
  ])('reports how it was entered: %s', async (url, entry) => {
    await open(url);
    // The whole list is compared, so a second report on opening would fail too.
    expect(main.events()).toEqual([{ name: 'Onboarding', state: 'requested', properties: { entry } }]);
  });

  it('offers a failed sign-in again with its reason, and a cancelled one without', async () => {
    await open('/onboarding');
    await press('Get Started');
    main.answer('auth:login', { ...SIGNED_OUT, error: 'Sign-in was declined.', reason: 'signin-failed' });
    await press('Sign in with Ostrel');
    expect(page().querySelector('[role=alert]')?.textContent).toBe('Sign-in was declined.');
    expect(buttons()).toEqual(['Back', 'Try again']);

    // Keeps the login pending until the test settles it, which leaves time to see the waiting page
    // and its Cancel button.
    let answer: (status: typeof SIGNED_OUT) => void = () => undefined;
    main.answer('auth:login', () => new Promise((resolve) => (answer = resolve)));
    // Cancelling has no result of its own for the page: it ends the pending login as signed out,
    // and that answer brings the buttons back.
    main.answer('auth:cancel-login', () => answer(SIGNED_OUT));
    await press('Try again');
    expect(page().textContent).toContain('Complete the sign-in in your browser…');
    expect(buttons()).toEqual(['Cancel']);
    await press('Cancel');
    expect(buttons()).toEqual(['Back', 'Sign in with Ostrel']);
  });

  it('stays on its last step when finishing could not be stored', async () => {
    await open('/onboarding');
    await press('Get Started');
    // One step back and forward again, which is the back_count of 1 expected below.
    await press('Back');
    await press('Get Started');
    await press('Sign in with Ostrel');
    await press('Continue');
    main.answer('settings:set', new Error('disk full'));
    // Has to listen before the press, because the rejection of the save surfaces during it.
    // Nothing awaits the click handler's promise, so it arrives as an unhandled rejection.
    const unhandled = new Promise((resolve) => process.once('unhandledRejection', resolve));
    await press('Get Started');
    expect(await unhandled).toEqual(new Error('disk full'));
    expect(page().textContent).toContain("You're All Set!");
    expect(TestBed.inject(SettingsStore).settings().onboardingCompleted).toBe(false);
    // Leaves out the "requested" event of opening. The success is reported although the save
    // failed, since it is tracked ahead of it.
    expect(main.events().slice(1)).toEqual([
      expect.objectContaining({ state: 'succeeded', properties: expect.objectContaining({ back_count: 1 }) }),
    ]);
  });
});
