/*
 * Renders a workflow row with a fixed present time and a stubbed question service, then checks its
 * status, switch, time text and events. `row` builds the component from an entry and extra inputs,
 * and `choose` drives its menu. The stubs decide what the person answers, so a test must set them
 * before it opens a question.
 */
import { TestBed } from '@angular/core/testing';
import { ConfirmService } from '@orvend/shared-ui';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { render } from '../builder/testing/render';
import { WorkflowRowComponent } from './workflow-row.component';

/**
 * Months count from 0, and the parts are local time. `at` builds its times the same way, so
 * "yesterday" holds in whatever time zone the tests run.
 */
const NOW = new Date(2026, 5, 17, 15);
const at = (day: number, hour: number, minute = 0) => new Date(2026, 5, day, hour, minute).toISOString();
const entryOf = (more: Partial<SavedWorkflowEntry> = {}): SavedWorkflowEntry => ({
  id: 'w',
  name: 'Invoices',
  stepCount: 1,
  lastSavedAt: at(16, 10),
  sourceFolder: '/in',
  destFolder: '/out',
  mode: 'manual',
  ...more,
});
const watching = { mode: 'auto', watchEnabled: true } as const;

describe('WorkflowRowComponent', () => {
  const questions = { confirm: vi.fn(), promptText: vi.fn() };
  const row = (entry = entryOf(), inputs: object = {}) => render(WorkflowRowComponent, { entry, now: NOW, ...inputs });

  beforeEach(() => {
    // The stubs are shared by the whole suite. Without the reset, answers and calls of one test
    // would leak into the next, and the count of confirmations in the last test would be wrong.
    vi.resetAllMocks();
    TestBed.configureTestingModule({ providers: [{ provide: ConfirmService, useValue: questions }] });
  });

  // The rows fix which status wins when several apply: running hides a failed run, and so does
  // automatic mode. No steps and blockers both end in "Needs setup", which takes the switch away.
  // With `watchPaused` the switch reads off although `watchEnabled` is true.
  it.each<[Partial<SavedWorkflowEntry>, object, string, string, string | undefined]>([
    [{}, {}, 'Manual', 'neutral', undefined],
    [{}, { lastRunFailed: true }, 'Last run failed', 'error', undefined],
    [{}, { lastRunFailed: true, running: true }, 'Running', 'info', undefined],
    [watching, { lastRunFailed: true }, 'Runs automatically', 'success', 'Pause Invoices: on'],
    [watching, { watchPaused: true }, 'Paused', 'neutral', 'Turn on Invoices: off, held'],
    [{ mode: 'auto' }, {}, 'Paused', 'neutral', 'Turn on Invoices: off'],
    [{ mode: 'auto', watchStopped: 'watch-failed' }, {}, 'Stopped', 'warning', 'Turn on Invoices: off'],
    [{ ...watching, stepCount: 0 }, {}, 'Needs setup', 'warning', undefined],
    [watching, { hasBlockers: true }, 'Needs setup', 'warning', undefined],
  ])('says of %j with %j: %s', async (more, inputs, label, tone, control) => {
    const { texts, all } = await row(entryOf(more), inputs);
    expect([texts('.status'), all('.status')[0]?.dataset['tone']]).toEqual([[label], tone]);
    const [button] = all('[role="switch"]');
    const state = button?.getAttribute('aria-checked') === 'true' ? 'on' : 'off';
    const held = button?.getAttribute('aria-disabled') === 'true' ? ', held' : '';
    // Without a switch, `button` is undefined and so is the whole expression, which is what the
    // table expects for such rows.
    expect(button && `${button.getAttribute('aria-label') ?? ''}: ${state}${held}`).toBe(control);
  });

  it('speaks of the last run, else of the last edit, else of nothing', async () => {
    const { texts, set } = await row();
    expect(texts('.time')).toEqual(['Edited yesterday']);
    await set({ lastRunAt: at(17, 14, 50) });
    expect(texts('.time')).toEqual(['Last run 10 min ago']);
    await set({ running: true });
    expect(texts('.time')).toEqual(['Started 10 min ago']);
    // Neither a run nor a save time is left, so the text must be empty, without a bare "Edited" or
    // "Started".
    await set({ lastRunAt: null, entry: entryOf({ lastSavedAt: '' }) });
    expect(texts('.time')).toEqual(['']);
  });

  it('opens wherever it is pressed, but not by its switch or its menu', async () => {
    const entry = entryOf(watching);
    const { host, events, button, all, settled } = await row(entry);
    // `detail` is the click count, and 0 stands for a press by keyboard. The event must bubble to
    // reach the row, which also shows that the name button stops it: otherwise one press would
    // open twice.
    const press = (element: HTMLElement, detail: number) =>
      element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
    press(host, 1);
    press(button('Invoices'), 1);
    press(button('Invoices'), 0);
    // `splice(0)` empties the list, so the expectation at the end sees just what happened after
    // these presses.
    expect(events.splice(0)).toEqual(
      ['click', 'click', 'keyboard'].map((openMethod) => ['opened', { entry, openMethod }]),
    );

    all('.toggle')[0]?.click();
    button('Pause Invoices').click();
    button('Actions for Invoices').click();
    await settled();
    // The menu's content is looked up in the whole document instead of in the row. A press on its
    // footnote must not count as a press on the row.
    document.querySelector<HTMLElement>('.footnote')?.click();
    expect(events).toEqual([['automaticChange', { entry, enabled: false }]]);
  });

  // Waits twice: first for the menu to open, then for the answer to be handled, since renaming and
  // deleting emit after an awaited question.
  const choose = async (action: string, { button, settled }: Awaited<ReturnType<typeof row>>) => {
    button('Actions for Invoices').click();
    await settled();
    const items = [...document.querySelectorAll<HTMLButtonElement>('[role="menuitem"]')];
    items.find((item) => item.textContent.trim() === action)?.click();
    await settled();
  };

  // Spaces around the answer are cut before it is compared, so " Invoices " equals the old name
  // and raises nothing. A blank answer and null, for a cancelled question, do the same.
  it.each([
    ['  Invoices 2026 ', 'Invoices 2026'],
    [' Invoices ', undefined],
    ['  ', undefined],
    [null, undefined],
  ])('renames by the answer %j', async (answer, name) => {
    questions.promptText.mockResolvedValue(answer);
    const shown = await row();
    await choose('Rename', shown);
    expect(questions.promptText).toHaveBeenCalledWith(expect.objectContaining({ initialValue: 'Invoices' }));
    expect(shown.events).toEqual(name ? [['renamed', { entry: entryOf(), name }]] : []);
  });

  it('deletes only what the person agreed to, and never during a run', async () => {
    const shown = await row();
    // The answers are used up in order: the first deletion is refused, the second agreed to.
    questions.confirm.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
    await choose('Delete', shown);
    expect(shown.events).toEqual([]);
    await choose('Delete', shown);
    expect(shown.events).toEqual([['deleted', entryOf()]]);

    await shown.set({ running: true });
    await choose('Delete', shown);
    // Still two after a third try, because a running workflow returns before the question is
    // asked.
    expect(questions.confirm).toHaveBeenCalledTimes(2);
  });
});
