/*
 * Tests export and import of workflows from the handler to the written file, the toasts and the
 * saved list. The handlers come from the app's own configuration and open real dialogs in the
 * document, while a scripted main process stands behind file and picker requests. A test therefore
 * starts a handler without awaiting it, waits for the dialog, presses a button and only then
 * awaits the end. Awaiting the handler first would hang wherever a dialog opens, since it ends
 * only after the dialog is closed.
 */
import { TestBed } from '@angular/core/testing';
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { Router } from '@angular/router';
import { NotificationStore } from '@orvend/core-data-access';
import { WORKFLOW_EXPORT_HANDLER, WORKFLOW_IMPORT_HANDLER, WorkflowManagerService } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess } from '../../../../../libs/bridge/data-access/testing/main-process';
import { appConfig } from '../app.config';

const flatten = { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} };
/**
 * Carries one parameter that must stay out of a file, the password, and one that must survive the
 * round trip, the permissions.
 */
const protect = {
  blockMethod: 'protect',
  blockName: 'Protect PDF',
  parameterValues: { userPassword: 'secret', permissions: 'print' },
};
const entry: SavedWorkflowEntry = {
  id: 'w',
  name: 'Audit Flow',
  stepCount: 2,
  lastSavedAt: '',
  sourceFolder: '/in',
  destFolder: '/out',
  document: {
    id: 'w',
    name: 'Audit Flow',
    description: '',
    steps: [flatten, protect],
    schemaVersion: 3,
    createdAt: '',
    updatedAt: '',
  },
};

let main: MainProcess;
let workflows: WorkflowManagerService;

// The windows are loaded late, which takes a while only once.
beforeAll(async () => {
  await import('@orvend/workflow-ui');
});
beforeEach(() => {
  // By default the save dialog returns a path, and the size of 100 lets an import go on to read
  // the file.
  main = new MainProcess({
    'settings:get': null,
    'dialog:save-file': '/exports/a.json',
    'file:size': 100,
  });
  // Later providers win over earlier ones for the same token, so these overrides must follow the
  // app's own. The router is replaced by a mock that only records where it was sent.
  TestBed.configureTestingModule({
    providers: [
      ...appConfig.providers,
      { provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } },
      { provide: Router, useValue: { navigate: vi.fn() } },
    ],
  });
  workflows = TestBed.inject(WorkflowManagerService);
});

/**
 * Promise.resolve makes the result awaitable whether or not the handler returns a promise.
 */
const exportWorkflow = (what = entry) => Promise.resolve(TestBed.inject(WORKFLOW_EXPORT_HANDLER)(what));
const importWorkflow = () => Promise.resolve(TestBed.inject(WORKFLOW_IMPORT_HANDLER)());
const toasts = () =>
  TestBed.inject(NotificationStore)
    .notifications()
    .map(({ kind, message }) => `${kind}: ${message}`);
/**
 * The latest write, or undefined if nothing was written, which the tests of cancelled and refused
 * exports rely on.
 */
const written = () => main.sent('file:write-text').at(-1) as { filePath: string; content: string } | undefined;

/** The window once it is open, with the focus where it belongs. */
const opened = async () => {
  await vi.waitFor(() => expect(document.activeElement?.closest('mat-dialog-container')).toBeTruthy());
  const host = document.querySelector<HTMLElement>('mat-dialog-container')!;
  // Collected in document order and compared as a whole in most tests, so an extra or missing
  // notice fails them.
  const texts = [...host.querySelectorAll('h2, .name, .line, .note, [role=alert]')].map((one) =>
    one.textContent.trim(),
  );
  return { texts, box: host.querySelector('input')! };
};
const press = async (label: string) => {
  // Remembered before the click, because the button may lead straight to another dialog; the wait
  // below is for this very element to leave the document.
  const pressed = document.querySelector('mat-dialog-container');
  const buttons = [...document.querySelectorAll<HTMLButtonElement>('mat-dialog-actions button')];
  expect(buttons[0]?.textContent).toBe('Cancel');
  buttons.find((button) => button.textContent === label)!.click();
  await vi.waitFor(() => expect(pressed?.isConnected).toBe(false));
};
const type = (box: HTMLInputElement, text: string) => {
  // Setting the value from a script fires no event, so the dialog would not notice the text
  // without the one below.
  box.value = text;
  box.dispatchEvent(new Event('input'));
};

describe('an export', () => {
  // Slashes and colons are removed, then outer spaces: “  Q3/board: pack ” becomes “Q3board pack”.
  // An ending in any case is cut before “.json” is added, so it never doubles. “///” leaves
  // nothing and falls back to “workflow”.
  it.each([
    ['Audit Flow.json', 'Audit Flow.json'],
    ['  Q3/board: pack ', 'Q3board pack.json'],
    ['Board pack.JSON', 'Board pack.json'],
    ['///', 'workflow.json'],
  ])('named %s proposes the file %s', async (typed, proposed) => {
    const done = exportWorkflow();
    const { texts, box } = await opened();
    expect(texts).toEqual(['Export workflow', 'Steps and settings', 'Not included: documents, folders or passwords']);
    expect([document.activeElement, box.value]).toEqual([box, 'Audit Flow.json']);
    type(box, typed);
    await press('Export');
    await done;
    const filters = [{ name: 'Workflow files', extensions: ['json'] }];
    expect(main.sent('dialog:save-file')).toEqual([{ defaultPath: proposed, filters }]);
    // The file goes to the path that the save dialog returned, not to the proposed name.
    expect(written()?.filePath).toBe('/exports/a.json');
    // The entry holds the password and both folders, so this shows that none of them reaches the
    // file.
    expect(written()?.content).not.toMatch(/secret|\/in|\/out/);
    expect(toasts()).toEqual(['success: Exported workflow']);
  });

  it('needs a name, and Enter does the same as its button', async () => {
    const done = exportWorkflow();
    const { box } = await opened();
    const enter = () => box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    type(box, '  ');
    enter();
    // The button is disabled only after the view has been updated, so this waits; finding it at
    // all shows that Enter left the dialog open.
    await vi.waitFor(() => expect(document.querySelector<HTMLButtonElement>('.button.primary')?.disabled).toBe(true));
    type(box, 'a');
    enter();
    await done;
    // Arrays must match in length here too, so the first Enter must not have opened a save dialog.
    expect(main.sent('dialog:save-file')).toMatchObject([{ defaultPath: 'a.json' }]);
  });

  it('writes nothing when it is cancelled or has nothing to write', async () => {
    const first = exportWorkflow();
    await opened();
    await press('Cancel');
    await first;
    // Null stands for a save dialog closed without a choice. Of the two exports so far only the
    // second gets that far, hence one request below.
    main.answer('dialog:save-file', null);
    const second = exportWorkflow();
    await opened();
    await press('Export');
    await second;
    expect([main.sent('dialog:save-file').length, written(), toasts()]).toEqual([1, undefined, []]);
    // Neither this export nor the next opens a dialog, so both can be awaited directly.
    await exportWorkflow({ id: 'new', name: 'Untitled workflow', stepCount: 0, lastSavedAt: '' });
    // With 101 such small steps the text stays far below the limit of 1000000 characters; the
    // refusal comes from the check of the content, not of its length.
    await exportWorkflow({ ...entry, document: { ...entry.document!, steps: Array(101).fill(flatten) } });
    expect([toasts(), written()]).toEqual([
      [
        'warning: This workflow has no saved content to export.',
        'warning: “Audit Flow” is too large for a file: nobody could import it again.',
      ],
      undefined,
    ]);
  });

  it('that failed can be tried again, with what was saved meanwhile', async () => {
    const failure = "Error invoking remote method 'x': Error: Failed to write file: ENOSPC: no space left on device";
    // The failure arrives wrapped in technical text; the toast is to keep only a plain sentence
    // about the disk.
    main.answer('file:write-text', new Error(failure));
    const done = exportWorkflow();
    await opened();
    await press('Export');
    await done;
    expect(toasts()).toEqual(['error: Couldn’t export “Audit Flow”. There’s no space left on the disk.']);

    main.answer('file:write-text', undefined);
    // The retry still holds the entry of the first attempt but looks up its id among the saved
    // workflows, so it must write this newer description.
    workflows.savedWorkflows.set([{ ...entry, document: { ...entry.document!, description: 'Saved since' } }]);
    TestBed.inject(NotificationStore).notifications()[0]!.action!.run();
    await opened();
    await press('Export');
    // The toast's action returns nothing that could be awaited, so the outcome is polled. The list
    // has to be exact: success also removes the toast about the failure.
    await vi.waitFor(() => expect(toasts()).toEqual(['success: Exported workflow']));
    expect(written()?.content).toContain('Saved since');
  });
});

describe('an import', () => {
  const pick = (content: string | null | Error, ...names: string[]) => {
    // The default path mixes both kinds of separator, and the dialog must still show only “Archive
    // invoices.json”.
    main.answer('dialog:open-files', names.length > 0 ? names : ['/mails\\Archive invoices.json']);
    main.answer('file:read-text', content);
  };
  const exported = async () => {
    const done = exportWorkflow();
    await opened();
    await press('Export');
    await done;
    // Removes the toast of the export, so that a test can compare the complete list of those from
    // its import.
    TestBed.inject(NotificationStore).clear();
    return written()!.content;
  };

  it('brings an exported workflow back, under a free name and without what stayed behind', async () => {
    // Two files are picked, but only the first is read; the second leads to the last warning
    // below.
    pick(await exported(), '/mails\\Archive invoices.json', '/mails/another.json');
    // Saved only now, so that its name is taken when the import looks for a free one.
    workflows.savedWorkflows.set([entry]);
    const done = importWorkflow();
    const { texts } = await opened();
    expect(texts).toEqual([
      'Import workflow',
      'Archive invoices.json',
      '2 steps: Flatten PDF, Protect PDF',
      'Opens as "Audit Flow"',
      'A workflow called “Audit Flow” already exists, so this one will be added as “Audit Flow (imported)”.',
      "Protect PDF will ask for its password — passwords aren't saved in workflow files.",
    ]);
    expect(document.activeElement?.textContent).toBe('Import');
    // The preview alone must not add anything; that waits for the button.
    expect(workflows.savedWorkflows()).toEqual([entry]);
    await press('Import');
    await done;
    // The imported workflow is put at the front, and the existing one stays as it was.
    const [added, ...others] = workflows.savedWorkflows();
    expect(others).toEqual([entry]);
    // An import brings no folders along and starts in manual mode, so it can't run by itself on
    // somebody else's paths.
    expect(added).toMatchObject({ name: 'Audit Flow (imported)', sourceFolder: '', destFolder: '', mode: 'manual' });
    expect(added?.document).toMatchObject({
      id: added?.id,
      steps: [flatten, { ...protect, parameterValues: { permissions: 'print' } }],
    });
    // The document under its new name and id is left for the builder to load, and the router is
    // sent there.
    expect(workflows.pendingLoadDocument()).toEqual(added?.document);
    expect(TestBed.inject(Router).navigate).toHaveBeenCalledWith(['/build']);
    // One report is sent for the new workflow, with its block names in lower case, hyphenated and
    // joined by “>”.
    expect(main.events()).toMatchObject([
      { name: 'WorkflowStructureSaved', properties: { workflow_id: added?.id, step_chain: 'flatten-pdf>protect-pdf' } },
    ]);
    expect(toasts()).toEqual([
      'success: Imported "Audit Flow (imported)"',
      "warning: Protect PDF needs its password — passwords aren't saved in workflow files.",
      'warning: Workflows are imported one file at a time — import the others again.',
    ]);
  });

  it('says nothing of what a file does not need', async () => {
    const steps = [flatten];
    // The file is named like its workflow, that name is free and the step needs no password, so
    // the three notices about these drop out. The ending in capitals makes no difference.
    pick(JSON.stringify({ id: 'w', name: 'Audit Flow', steps }), '/Audit Flow.JSON');
    const done = importWorkflow();
    expect((await opened()).texts).toEqual(['Import workflow', 'Audit Flow.JSON', '1 step: Flatten PDF']);
    await press('Cancel');
    await done;
    expect([workflows.savedWorkflows(), toasts()]).toEqual([[], []]);
  });

  const UNREADABLE = 'This file could not be read, so it can’t be imported.';
  const NO_WORKFLOW = "This isn't a Ostrel workflow file, so it can't be imported.";

  // Null, an empty text and a failed read all give the same sentence without a detail, so nothing
  // is logged. The long text is one character over the limit, while the reported size of 100 bytes
  // lets it pass the earlier check. “{}” is valid JSON but lacks the fields of a workflow.
  it.each<[string, string | null | Error, string, string[]]>([
    ['is gone', null, UNREADABLE, []],
    ['is empty', '', UNREADABLE, []],
    ['may not be read', new Error('EACCES: Path not allowed'), UNREADABLE, []],
    [
      'is too long',
      'x'.repeat(1_000_001),
      NO_WORKFLOW,
      ['The file has 1000001 characters; 1000000 characters are the most'],
    ],
    ['is something else', '{}', NO_WORKFLOW, [expect.stringContaining('missing required fields')]],
  ])('of a file that %s leads to another choice', async (_, content, sentence, logged) => {
    pick(content);
    const done = importWorkflow();
    expect((await opened()).texts).toEqual(['Import workflow', 'Archive invoices.json', sentence]);
    expect(main.sent('log:line')).toEqual(
      logged.map((data) => ({ level: 'warn', message: 'Import rejected: not-a-workflow', data })),
    );
    // Set before the button is pressed, because the import then goes straight back to the picker
    // and reads again within the same call.
    pick(JSON.stringify({ id: 'w', name: 'W', steps: [flatten] }));
    await press('Choose another file');
    await opened();
    await press('Import');
    await done;
    expect(workflows.savedWorkflows()).toMatchObject([{ name: 'W' }]);
  });

  it('never reads a file that is far too large', async () => {
    pick('');
    // The limit is 1000000 characters at 3 bytes each, so 3000001 is the first size to be refused.
    // Had the empty text been read, the dialog would show the other sentence.
    main.answer('file:size', 3_000_001);
    const done = importWorkflow();
    expect((await opened()).texts).toContain(NO_WORKFLOW);
    await press('Cancel');
    await done;
    expect(main.sent('file:read-text')).toEqual([]);
  });

  it('ends quietly when nothing is picked', async () => {
    // An empty list has no first path, so the import returns before any dialog and can be awaited
    // directly.
    main.answer('dialog:open-files', []);
    await importWorkflow();
    expect([document.querySelector('mat-dialog-container'), toasts()]).toEqual([null, []]);
  });
});
