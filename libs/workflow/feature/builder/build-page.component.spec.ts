/*
 * Renders the builder page on a `RunDesk`, which answers for the main process and keeps what is
 * stored, and works it as a person would: press a button by its label, then let pending work
 * settle. Results are read from the page or from the stored document. Workflow a opens with the
 * data step at index 0 and the watermark at 1; b is there to switch to.
 */
import { TestBed } from '@angular/core/testing';
import { AssistantStore } from '@orvend/assistant-data-access';
import { getBlockById } from '@orvend/core-utils';
import type { PersistedStep } from '@orvend/core-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { render } from '../../ui/builder/testing/render';
import { BuildPageComponent } from './build-page.component';
import { documentOf, newStep, settle, storedStep } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';

const stored = (blockId: string, parameterValues: Record<string, string> = {}): PersistedStep => {
  // A block id that isn't found gives a step with empty names instead of an exception.
  const { method = '', name = '' } = getBlockById(blockId) ?? {};
  return { blockMethod: method, blockName: name, parameterValues };
};
const WATERMARK = stored('watermark-pdf', { secondFilePath: '/old.png' });
const DATA = stored('import-data', { dataSourcePath: '/rows.csv', namingTemplate: '{{Name}}' });

describe('the builder', () => {
  let desk: RunDesk;
  let page: Awaited<ReturnType<typeof render>>;
  // Answers the file dialog that is open. It is assigned when the page asks, so "Change" has to be
  // pressed first.
  let pickFile: (paths: string[]) => void;

  /** A window that is fading out still has its buttons. */
  const button = (name: string) =>
    [...document.querySelectorAll('button')].findLast(
      (candidate) => candidate.getAttribute('aria-label') === name || candidate.textContent.trim() === name,
    );
  const press = async (name: string) => {
    const found = button(name);
    if (!found) throw new Error(`There is no button "${name}"`);
    found.click();
    await settle();
  };
  const openStep = async (index: number) => {
    page.all('orvend-workflow-step-card')[index]?.click();
    await settle();
  };
  // Looks at the stored document, not at the page, so a value still waiting in a window doesn't
  // show here.
  const valuesOf = (index: number) => desk.stored('a')?.document?.steps[index]?.parameterValues;

  beforeEach(async () => {
    // `button` searches the whole document, so windows left over from the test before would be
    // found as well.
    document.body.replaceChildren();
    // The data file has a heading and no rows, so its step is blocked from the start.
    desk = new RunDesk({
      'dialog:open-files': () => new Promise((resolve) => (pickFile = resolve)),
      'file:size': 4,
      'file:read-text': 'Name\n',
    });
    await desk.load(readyEntry('a', { document: documentOf('a', DATA, WATERMARK, storedStep('a')) }), readyEntry('b'));
    desk.manager.loadFromIndex(desk.disk[0]!);
    page = await render(BuildPageComponent, {});
    await settle();
  });

  it('keeps the name that is being typed when the window closes', async () => {
    await press('Rename workflow: a');
    const box = page.host.querySelector<HTMLInputElement>('h1 input')!;
    box.value = 'Invoices';
    box.dispatchEvent(new Event('input'));
    // Nothing has confirmed the name yet, and there is no `settle` after this: it must be stored
    // while the event is being handled.
    window.dispatchEvent(new Event('beforeunload'));
    expect([desk.stored('a')?.name, desk.stored('a')?.document?.name]).toEqual(['Invoices', 'Invoices']);
  });

  it('stores what is saved in the settings window, with the file that was picked for it', async () => {
    await openStep(1);
    await press('Change');
    pickFile(['/new.png']);
    await settle();
    // The picked file stays in the window until "Save"; the stored step still has the old one.
    expect(valuesOf(1)).toMatchObject({ secondFilePath: '/old.png' });
    await press('Save');
    expect(valuesOf(1)).toMatchObject({ secondFilePath: '/new.png' });
    expect(page.all('orvend-step-settings-dialog')).toEqual([]);
  });

  it('gives a picked file to no other window than the one that asked', async () => {
    await openStep(1);
    await press('Change');
    await press('Cancel');
    await openStep(1);
    // The answer belongs to the window that was cancelled. The one open now shows the same step,
    // and still must not take it.
    pickFile(['/late.png']);
    await settle();
    await press('Save');
    expect(valuesOf(1)).toMatchObject({ secondFilePath: '/old.png' });
  });

  it.each<[string, () => Promise<void> | boolean]>([
    ['comes back to the window', () => window.dispatchEvent(new Event('focus'))],
    [
      'picks it once more',
      async () => {
        // The same path is picked again, so the step's value doesn't change; the file has to be
        // read anew all the same.
        await openStep(0);
        await press('Change');
        pickFile(['/rows.csv']);
        await settle();
        await press('Save');
      },
    ],
  ])('reads an unusable data file again when the person %s', async (_, act) => {
    const isBlocked = () => page.host.textContent.includes("can't read rows.csv");
    expect(isBlocked()).toBe(true);
    // Now there is a row below the heading, but the page can't know before it reads the file
    // again.
    desk.main.answer('file:read-text', 'Name\nMara\n');
    await act();
    await settle();
    expect(isBlocked()).toBe(false);
  });

  it('lets Escape take the selection away until the steps change', async () => {
    const selected = () => page.all('orvend-workflow-step-card.selected').length;
    expect(selected()).toBe(1);
    await page.press(document.body, 'Escape');
    expect(selected()).toBe(0);
  });

  it('brings the first step into sight that the assistant has added and that needs the person', async () => {
    const shown: string[] = [];
    vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
      shown.push(this.querySelector('.name')?.textContent.trim() ?? '');
    });
    const assistant = TestBed.inject(AssistantStore);
    const { id } = assistant.newConversation();
    assistant.beginAssistantMessage(id);
    // The page has to see the turn begin and note which steps exist; steps added before that would
    // count as old ones.
    await settle();
    for (const blockId of ['ocr-pdf', 'protect-pdf', 'watermark-pdf']) desk.store.addStep(newStep('', blockId));
    await settle();
    // Nothing is brought into sight while the turn is still running.
    expect(shown).toEqual([]);
    assistant.completeAssistantMessage(id);
    await settle();
    // The data step is blocked too, but was there before the turn. Of the added ones, Protect PDF
    // is the first that lacks something, though Watermark PDF comes after it.
    expect(shown).toEqual([expect.stringContaining('Protect PDF')]);
  });

  it('keeps room for the steps that the assistant adds, unless it waits or another workflow is meant', async () => {
    const assistant = TestBed.inject(AssistantStore);
    const awaited = async () => {
      await settle();
      return page.all('.awaited').length;
    };
    assistant.beginAssistantMessage(assistant.newConversation().id);
    expect(await awaited()).toBe(2);
    assistant.askQuestion({ id: 'q', text: 'Which folder?', multiple: false, options: [] });
    expect(await awaited()).toBe(0);
    // Ends the waiting for an answer, so the assistant counts as building again and the room comes
    // back.
    assistant.setRunningTool(null);
    expect(await awaited()).toBe(2);
    // The turn hasn't ended, but it belongs to a, so b keeps no room for it.
    desk.manager.loadFromIndex(desk.stored('b')!);
    expect(await awaited()).toBe(0);
  });
});
