/*
 * Feeds the checklist with results of the real `checks` function, then tests its lines, the fixes
 * they emit and the movement of the focus. The last table tests the key arithmetic by itself,
 * without rendering.
 */
import { checks } from '@orvend/workflow-utils';
import { render } from '../testing/render';
import { step } from '../testing/step';
import { nextRowIndex } from './checklist-rows';
import { RunChecklistComponent } from './run-checklist.component';

const WORKFLOW = { steps: [step('flatten-pdf')], sourceFolder: '', sourceScan: null, destFolder: '', destExists: null };
/**
 * Reading from and writing to the same folder is what yields a choice with a second line for
 * keeping things as they are.
 */
const INCOMING = { ...WORKFLOW, sourceFolder: '/Incoming', destFolder: '/Incoming' };
const unknown = { id: 'x', blockMethod: 'translate', blockName: 'Translate PDF', parameterValues: {} };

describe('RunChecklistComponent', () => {
  it('turns each line into the button for its fix, and lets a choice be kept', async () => {
    const { host, all, texts, events, press } = await render(RunChecklistComponent, {
      checks: checks(INCOMING, false),
    });
    expect(host.querySelector('[role="menu"]')?.getAttribute('aria-label')).toBe('Check this before running');
    expect(texts('.name')).toEqual(['Results go into Incoming', 'Keep it']);
    // The second line of a choice explains itself with the title of the first.
    expect(texts('.line')[1]).toBe('Results go into Incoming');
    expect(all('button')).toEqual([]);

    const [change, keep] = all('[role="menuitem"]');
    keep?.click();
    expect(await press(change!, 'Enter')).toBe(true);
    expect(await press(change!, ' ')).toBe(true);
    // In the order of the presses: the click on "Keep it" comes first, then Enter and Space on the
    // line above it.
    expect(events).toMatchObject([
      ['fixClicked', { kind: 'keep-as-is', choice: 'results-in-source-folder' }],
      ['fixClicked', { kind: 'choose-folder', target: 'output' }],
      ['fixClicked', { kind: 'choose-folder', target: 'output' }],
    ]);
  });

  it('is one tab stop, in which the arrows move', async () => {
    const { all, press, set, texts } = await render(RunChecklistComponent, {
      checks: checks({ ...WORKFLOW, steps: [unknown, step('protect-pdf')] }, true),
      automatic: true,
    });
    expect(texts('.heading')).toEqual(['4 fixes before running automatically']);
    const lines = all('orvend-checklist-item');
    // A function, because the attributes have to be read afresh after each move.
    const tabIndexes = () => lines.map((line) => line.getAttribute('tabindex'));
    // The line about the unknown step has no fix, so it can't have the focus.
    expect(tabIndexes()).toEqual(['0', null, '-1', '-1']);

    lines[0]?.focus();
    expect(await press(lines[0]!, 'ArrowDown')).toBe(true);
    // The second line can't be pressed, so one step down from the first leads to the third.
    expect(document.activeElement).toBe(lines[2]);
    // Receiving the focus also made that line the tab stop, so Tab would return to it later.
    expect(tabIndexes()).toEqual(['-1', null, '0', '-1']);
    expect(await press(lines[2]!, 'a')).toBe(false);

    await set({ checks: checks({ ...INCOMING, steps: [unknown], destFolder: '/out' }, true) });
    // The folders are now set and differ, which leaves no line with an action. The tab stop
    // becomes -1 and no line gets tabindex 0.
    expect(all('[tabindex="0"]')).toEqual([]);
  });

  it.each([
    ['ArrowDown', 2, 3, 0],
    ['ArrowDown', -1, 3, 0],
    ['ArrowUp', 0, 3, 2],
    ['ArrowUp', -1, 3, 2],
    ['Home', 2, 4, 0],
    ['End', 0, 4, 3],
    ['Tab', 0, 4, undefined],
    ['End', -1, 0, undefined],
  ])('%s on line %i of %i leads to %s', (key, index, count, next) => {
    // An index of -1 means that no line has the focus: down gives (-1 + 1) % 3 = 0 and up gives
    // the last, 2. A count of 0 gives undefined before any remainder is taken.
    expect(nextRowIndex(key, index, count)).toBe(next);
  });
});
