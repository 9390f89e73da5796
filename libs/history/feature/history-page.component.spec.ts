/*
 * Tests the history page through the real router and the real store, with the main process and the
 * confirm dialog replaced. `open` fills the store from the given runs and then navigates, so a
 * test starts with a drawn page. After that the helpers press, type and read the page's text as a
 * person would. The cases cover order and search, the place kept between visits, drawing a long
 * list in part, opening a run, and clearing.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import { WORKFLOW_STORAGE } from '@orvend/shared-utils';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { HistoryPageComponent } from './history-page.component';
import { attemptOf, run } from './testing/runs';

/**
 * Takes one digit: 10 would give "16:010", which is no time.
 */
const at = (minute: number) => `2000-01-03T16:0${minute}:00`;
const CLEAN = run('Clean one', { startedAt: at(0), filesProcessed: 4, succeeded: 4, trigger: 'watch' });
const PARTIAL = run('Partial one', { startedAt: at(1), filesProcessed: 10, succeeded: 7, failed: 3 });
const FAILED = run('Failed one', { startedAt: at(2), filesProcessed: 4, failed: 4 });
/**
 * Its one failure is matched by one in `takenUp`, which keeps it out of the attention count of 2
 * in the first test.
 */
const RAN_AGAIN = run('Run again', { startedAt: at(4), ...{ filesProcessed: 4, succeeded: 3, failed: 1, takenUp: 1 } });
const WAITING = run('Waiting', { startedAt: at(3), filesProcessed: 2, attempt: attemptOf({ waitingCount: 2 }) });

describe('HistoryPageComponent', () => {
  // Shared by the tests, which queue their answers with the `Once` variants and read just the last
  // call.
  const confirm = vi.fn();
  let main: MainProcess;
  let harness: RouterTestingHarness;
  let page: HTMLElement;

  const all = (selector: string) => [...page.querySelectorAll<HTMLElement>(selector)];
  const texts = (selector: string) => all(selector).map(({ textContent }) => textContent.trim());
  const names = () => texts('.workflow');
  const settle = () => harness.fixture.whenStable();
  // Matches the start of the label, so "Needs attention" finds the tab whatever count follows it.
  // A label that isn't there throws at the click.
  const press = async (text: string) => {
    all('button')
      .find((button) => button.textContent.trim().startsWith(text))!
      .click();
    await settle();
  };
  // Setting `value` from code fires no event, so the input event has to be sent for the page to
  // notice the query.
  const search = async (query: string) => {
    const box = page.querySelector('input')!;
    box.value = query;
    box.dispatchEvent(new Event('input'));
    await settle();
  };
  // The providers must be in place before the first `inject`, and the history is loaded before the
  // page is created. The catch-all route gives navigation away from the page somewhere to go;
  // without it the router would reject those addresses.
  const open = async (...runHistory: RunHistoryEntry[]) => {
    main = new MainProcess({ 'settings:get': runHistory });
    TestBed.configureTestingModule({
      providers: [
        { provide: WORKFLOW_STORAGE, useValue: {} },
        provideRouter([
          { path: 'history', component: HistoryPageComponent },
          { path: '**', children: [] },
        ]),
        { provide: ConfirmService, useValue: { confirm } },
      ],
    });
    await TestBed.inject(HistoryStore).loadHistory();
    harness = await RouterTestingHarness.create('/history');
    page = harness.fixture.nativeElement as HTMLElement;
    await settle();
  };

  it('lists the newest first, and what needs attention whatever is searched', async () => {
    // WAITING is stored before FAILED although it started later, so neither the stored order nor
    // its reverse would give the expected list.
    await open(CLEAN, PARTIAL, WAITING, FAILED, RAN_AGAIN);
    expect(texts('orvend-run-row')).toEqual([
      '3 of 4 done· newer runRun againManualMon 3 Jan 2000, 16:04',
      'WaitingWaitingManualMon 3 Jan 2000, 16:03',
      'FailedFailed oneManualMon 3 Jan 2000, 16:02',
      '7 of 10 donePartial oneManualMon 3 Jan 2000, 16:01',
      'CompletedClean oneAutomaticMon 3 Jan 2000, 16:00',
    ]);
    // The spaces and capitals check that the query is trimmed and compared in lower case.
    await search('  PARTIAL ');
    expect(names()).toEqual(['Partial one']);
    await press('Needs attention (2)');
    await search('one');
    // "Clean one" matches the query too, but the tab and the search apply together.
    expect(names()).toEqual(['Failed one', 'Partial one']);
    await search('clean');
    expect([names(), texts('h3')]).toEqual([[], ['No runs match.']]);
  });

  it('shows all runs to whoever comes back, where they had scrolled to', async () => {
    await open(CLEAN, PARTIAL, FAILED);
    const comeBack = async () => {
      await harness.navigateByUrl('/history-of-one-run');
      expect(names()).toEqual([]);
      await harness.navigateByUrl('/history');
      await settle();
    };
    const scroller = () => page.querySelector('.scroller')!;
    scroller().scrollTop = 300;
    scroller().dispatchEvent(new Event('scroll'));
    await comeBack();
    expect(scroller().scrollTop).toBe(300);
    // Narrowing by tab or by search is forgotten on return, and the scroll position of 300 kept
    // earlier goes with it.
    for (const narrow of [() => press('Needs attention'), () => search('partial')]) {
      await narrow();
      await comeBack();
      expect([names(), page.querySelector('input')!.value]).toEqual([['Failed one', 'Partial one', 'Clean one'], '']);
      expect(scroller().scrollTop).toBe(0);
    }
  });

  it('draws a long list where it is scrolled to', async () => {
    // Replaced by the stub's constructor, so the test can report a scroll position at will.
    let scrolledTo: (top: number) => void = () => undefined;
    vi.stubGlobal(
      'IntersectionObserver',
      class {
        constructor(report: (entries: object[]) => void) {
          // Of 1000 rows 20 are drawn at first, which leaves 980 undrawn ones of 40 pixels.
          scrolledTo = (top) => report([{ isIntersecting: true, boundingClientRect: { top, height: 980 * 40 } }]);
        }
        observe = () => undefined;
        unobserve = () => undefined;
        disconnect = () => undefined;
      },
    );
    await open(...Array.from({ length: 1000 }, (_, index) => run(`${index}`)));
    expect(names()).toHaveLength(20);
    vi.stubGlobal('innerHeight', 4000);
    // The undrawn block begins after row 20 and now starts 100 rows above the window, so row 120
    // is at the top. Drawing from 80 leaves 40 rows above it. The window holds 4000 / 40 = 100
    // rows and the margin 800 / 40 = 20, so the last drawn row must lie beyond 240.
    scrolledTo(-100 * 40);
    await settle();
    expect(names()[0]).toBe('80');
    // Rows that stay undrawn must be out of the observer's reach, or it would never report them again.
    expect(Number(names().at(-1))).toBeGreaterThan(120 + (4000 + 800) / 40);
  });

  it('says when nothing needs attention', async () => {
    await open(CLEAN);
    await press('Needs attention (0)');
    expect(texts('h3')).toEqual(['Nothing needs attention.']);
  });

  it.each(['orvend-run-row', '.icon-button'])('opens a run once by a press on its %s', async (selector) => {
    await open(CLEAN);
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate');
    all(selector)[0]!.click();
    await settle();
    // Comparing the whole list of calls catches a second navigation, as would happen if a press on
    // the button were also handled by the row around it.
    expect(navigate.mock.calls).toEqual([[['/history', 'Clean one']]]);
  });

  it('is cleared only when the person agrees', async () => {
    await open(CLEAN, WAITING);
    // The first answer refuses and the second agrees, so both rows must still be there in between.
    confirm.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
    await press('Clear');
    expect(names()).toHaveLength(2);
    const { message } = confirm.mock.lastCall![0] as { message: string };
    expect(message).toContain("The 2 files that are waiting won't run by themselves anymore.");
    await press('Clear');
    await settle();
    // The single write shows that the refusal stored nothing.
    expect([texts('h3'), texts('button'), main.sent('settings:set')]).toEqual([
      ['No runs yet'],
      ['Go to Workflows'],
      [{ runHistory: [] }],
    ]);
  });

  it('is asked about once more when files have arrived before the answer', async () => {
    await open(CLEAN);
    // Records a waiting run while the question is open and then agrees, so the count rises from 0
    // to 2 behind the person's back. The second question is refused, which must leave both rows.
    const agree = () => {
      TestBed.inject(HistoryStore).recordRun(WAITING);
      return Promise.resolve(true);
    };
    confirm.mockImplementationOnce(agree).mockResolvedValueOnce(false);
    await press('Clear');
    await settle();
    expect(confirm.mock.lastCall?.[0]).toMatchObject({ message: expect.stringContaining('The 2 files') });
    expect(names()).toHaveLength(2);
  });
});
