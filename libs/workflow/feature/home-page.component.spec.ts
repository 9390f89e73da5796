/*
 * Drives the home page through a real router and checks what it shows, where it leads and what it
 * stores. A `BuilderDesk` stands in for the main process: a test queues its answers, then reads
 * the workflows, the events and the address that result. The helpers share `page`, which `open`
 * fills, so a test calls `open` before it presses or reads anything. The tests go from a person
 * without workflows, through the text box with its folder, to a list whose last row is deleted.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import type { FolderScan } from '@orvend/bridge-contract';
import { CURATED_WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import { beforeEach, describe, expect, it } from 'vitest';
import { BuilderDesk, entryOf } from './builder/testing/builder-desk';
import { HomePageComponent } from './home-page.component';

/**
 * The year serves as id, as shown name and as the time of the last save, so an expected order can
 * be read off the names.
 */
const savedIn = (year: number) => entryOf(`${year}`, { lastSavedAt: `${year}-01-01T00:00:00.000Z` });

describe('HomePageComponent', () => {
  let desk: BuilderDesk;
  let harness: RouterTestingHarness;
  let page: HTMLElement;

  // Reads `page` at the time of the call, so it sees what the last render left there.
  const texts = (selector: string) => [...page.querySelectorAll(selector)].map((found) => found.textContent.trim());
  const address = () => TestBed.inject(Router).url;
  // Navigates anew each time, and takes the element again because the page before it may have been
  // destroyed.
  const open = async () => {
    await harness.navigateByUrl('/home');
    await harness.fixture.whenStable();
    page = harness.fixture.nativeElement as HTMLElement;
  };
  // Searches the whole document rather than `page`, because an open menu is drawn outside the
  // page's element. The first control whose text starts with `text` is clicked; when there is
  // none, the test fails with an error here.
  const press = async (text: string) => {
    [...page.ownerDocument.querySelectorAll<HTMLElement>('a, button')]
      .find((control) => control.textContent.trim().startsWith(text))!
      .click();
    await harness.fixture.whenStable();
  };

  beforeEach(async () => {
    // The catch-all route lets the tests follow links to pages that aren't set up here. The
    // confirm service agrees at once, so no dialog holds up a deletion.
    desk = new BuilderDesk(
      {},
      provideRouter([
        { path: 'home', component: HomePageComponent },
        { path: '**', children: [] },
      ]),
      { provide: ConfirmService, useValue: { confirm: () => Promise.resolve(true) } },
    );
    harness = await RouterTestingHarness.create();
  });

  it('leads a person without workflows to the templates', async () => {
    // Both ways must end at the same address, so the page is opened again before each press.
    for (const way of ['From a template', 'See all templates']) {
      await open();
      await press(way);
      expect(address()).toBe('/workflows?tab=templates');
    }

    await open();
    // The names come from the curated list itself, so the test holds when the templates or their
    // order change. The page shows three of them.
    const [first, ...others] = CURATED_WORKFLOW_TEMPLATES.slice(0, 3).map(({ name }) => name);
    expect(texts('orvend-template-card .name')).toEqual([first, ...others]);
    page.querySelector<HTMLElement>('orvend-template-card button')?.click();
    await harness.fixture.whenStable();
    expect(address()).toBe('/build');
    // Only the template that was pressed has become a workflow.
    expect(desk.manager.savedWorkflows().map(({ name }) => name)).toEqual([first]);
    // The structure is reported under the id of the new workflow, not that of the template, and
    // with the three steps the template brings.
    expect(desk.main.events()).toContainEqual({
      name: 'WorkflowStructureSaved',
      properties: expect.objectContaining({ workflow_id: desk.manager.id(), step_count: 3 }),
    });
  });

  it('begins a blank workflow in the default folders', async () => {
    TestBed.inject(SettingsStore).updateFolders({ sourceFolder: '/in' });
    await open();
    await press('Blank workflow');
    expect(address()).toBe('/build');
    // The folder from the settings has reached the stored entry, and a blank start has no steps.
    expect(desk.manager.savedWorkflows()).toMatchObject([{ sourceFolder: '/in', stepCount: 0 }]);
    expect(JSON.stringify(desk.main.events())).toContain('"inherited_folders":true');
  });

  describe('told what should happen', () => {
    const box = () => page.querySelector('textarea')!;
    const chip = () => page.querySelector('.chip')!.textContent.trim();
    const say = async (text: string) => {
      box().value = text;
      box().dispatchEvent(new Event('input'));
      await harness.fixture.whenStable();
    };
    // Returns what `dispatchEvent` returns: false once a handler has called `preventDefault`. That
    // works only for a cancelable event, hence the flag.
    const pressEnter = (more: KeyboardEventInit = {}) =>
      box().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true, ...more }));

    it('begins a workflow over the chosen folder, and hands the text on', async () => {
      TestBed.inject(SettingsStore).updateFolders({ sourceFolder: '/in', destFolder: '/out' });
      await open();
      desk.main.answer('dialog:open-folder', '/home/ana/Invoices/');
      // Only supported files count. One supported and two unsupported give "1 file", in the
      // singular.
      desk.main.answer('folder:scan', { exists: true, supported: 1, unsupported: 2 });
      await press('Choose folder');
      expect(chip()).toBe('Invoices · 1 file');

      // Blank text must not begin a workflow; the check for an empty list further down covers this
      // Enter too.
      await say('  ');
      pressEnter();
      await say('  Merge my secret invoices ');
      // True means that the key was left to the text box: here to the input method, and with Shift
      // to a line break.
      expect(pressEnter({ isComposing: true })).toBe(true);
      expect(pressEnter({ shiftKey: true })).toBe(true);
      expect(desk.manager.savedWorkflows()).toEqual([]);
      // False means that the page took the key for itself, so no line break gets into the text.
      expect(pressEnter()).toBe(false);
      await harness.fixture.whenStable();
      expect(address()).toBe('/build');
      expect(desk.manager.pendingAssistantPrompt()).toBe('Merge my secret invoices');
      // The chosen folder replaces the default `/in`, while the results still go to the default
      // `/out`.
      const folders = { sourceFolder: '/home/ana/Invoices/', destFolder: '/out' };
      expect(desk.manager.savedWorkflows()).toMatchObject([{ name: 'Untitled workflow', ...folders }]);
      // What a person types is private, so no part of it may turn up in the reported events.
      expect(JSON.stringify(desk.main.events())).not.toContain('secret');
    });

    it('keeps what was typed and chosen while the person looks elsewhere', async () => {
      await open();
      desk.main.answer('dialog:open-folder', '/in/Scans');
      await press('Choose folder');
      await say('Merge my invoices');
      await harness.navigateByUrl('/history');
      await open();
      // The component was destroyed in between; the text and the folder outlive it in `HomeDraft`.
      // No scan was answered here, so the chip has a name and no count.
      expect([box().value, chip()]).toEqual(['Merge my invoices', 'Scans']);
      pressEnter();
      await open();
      // Starting the workflow used the draft up, so the next visit begins empty.
      expect([box().value, chip()]).toEqual(['', 'Choose folder']);
    });

    it('shows a count only beside its own folder', async () => {
      await open();
      // Keeps each scan open under its folder, so the test decides in which order the answers
      // arrive.
      const counts = new Map<string, (scan: FolderScan) => void>();
      desk.main.answer('folder:scan', (folder) => new Promise((resolve) => counts.set(folder, resolve)));
      const choose = async (folder: string | null) => {
        desk.main.answer('dialog:open-folder', folder);
        page.querySelector<HTMLElement>('.chip')?.click();
        await harness.fixture.whenStable();
      };
      await choose('/slow');
      await choose('/other');
      // This answer comes after `/other` was chosen. Its 7 files must not appear beside the newer
      // folder.
      counts.get('/slow')?.({ exists: true, supported: 7, unsupported: 0 });
      await harness.fixture.whenStable();
      expect(chip()).toBe('other');
      counts.get('/other')?.({ exists: true, supported: 0, unsupported: 0 });
      await harness.fixture.whenStable();
      // Closing the picker without a choice keeps the folder and its count. Zero files is a count
      // as well, and is shown.
      await choose(null);
      expect(chip()).toBe('other · 0 files');
      await choose('/gone');
      // A folder that doesn't exist gets no count, since "0 files" would claim that it was looked
      // into.
      counts.get('/gone')?.({ exists: false, supported: 0, unsupported: 0 });
      await harness.fixture.whenStable();
      expect(chip()).toBe('gone');
    });
  });

  it('leads back to the workflows used last', async () => {
    // Five workflows in mixed order: the page must sort them by their last save and leave out the
    // fifth, 2021.
    await desk.load(...[2021, 2025, 2022, 2024, 2023].map(savedIn));
    await open();
    // The first two names belong to the ways to start; the recent workflows follow them.
    expect(texts('.name')).toEqual(['Blank workflow', 'From a template', '2025', '2024', '2023', '2022']);
    expect(texts('h2')).toEqual(['Ostrel Assistant', 'Start a workflow', 'Jump back in']);
    await press('View all');
    expect(address()).toBe('/workflows');

    await open();
    await press('2024');
    expect([address(), desk.manager.id()]).toEqual(['/build', '2024']);
  });

  it('shows the templates again after the last workflow, and keeps the focus there', async () => {
    await desk.load(savedIn(2025));
    await open();
    // Opens the menu of the row. Its "Delete" item is what `press` then finds in the document.
    page.querySelector<HTMLElement>('[aria-label="Actions for 2025"]')?.click();
    await harness.fixture.whenStable();
    await press('Delete');
    // With the list empty, the templates have taken the place of "Jump back in".
    expect(texts('h2')).toEqual(['Ostrel Assistant', 'Start a workflow', 'Popular templates']);
    // The pressed control went with its row, so the focus has to be on one that is still there.
    expect(document.activeElement?.textContent.trim()).toBe('See all templates');
  });
});
