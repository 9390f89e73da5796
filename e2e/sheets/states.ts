/*
 * Maps the name of each picture to the state that the program is brought into before it is drawn:
 * an address or a builder scene, prepared answers of the main process, and an action on the page.
 * Small curried helpers such as `press` and `hover` make the actions, and factories such as
 * `building`, `listing` and `recorded` join answers and actions, so that an entry names only what
 * differs. Where answers are spread together the later ones win, which lets a state replace a
 * shared answer. `STATES` calls the factories while the module loads, so the constants they read
 * have to be initialised above it.
 */
import type { AuthStatus } from '@orvend/bridge-contract';
import { DEFAULT_APP_SETTINGS, getBlockById } from '@orvend/core-utils';
import type { Locator, Page } from 'playwright-core';
import { ASSISTANT_SCENES, openPreviousChats, stage, write } from './assistant-states';
import { DOCUMENT_STATES } from './document-states';
import { SECURE_STATES } from './secure-states';
import type { Answers } from './stand-in';
import type { State } from './state';
import { EVERY_STATUS, MANY_RUNS, RUNS, SIX_RUNS } from './stored-runs';
import { step, STORED_WORKFLOWS, WATCHES, workflow } from './stored-workflows';
import { halfway, INVOICE_CHAT } from './working-run';

/**
 * Sets every field, so that the locked and the refused variants below only have to spread it and
 * replace `error` and `reason`.
 */
const SIGNED_OUT: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
const SIGNED_IN: AuthStatus = {
  ...SIGNED_OUT,
  state: 'signedIn',
  user: { userId: '7', name: 'Karin Lind', email: 'karin.lind@example.com' },
};

/**
 * Called without a key it answers with the complete settings, and with a key it answers null, as
 * if nothing were stored there. `changes` is spread last, which is how `setup` turns
 * `onboardingCompleted` back to false. Use `stored` or a handler of its own where a single key
 * needs a value.
 */
const settings = (changes: object) => (key?: string) =>
  key === undefined ? { ...DEFAULT_APP_SETTINGS, onboardingCompleted: true, ...changes } : null;
/** Answers with these lists in the settings file. */
const stored = (lists: Readonly<Record<string, unknown>>, changes: object = {}): Answers => ({
  'settings:get': (key) => (key === undefined ? settings(changes)() : (lists[key] ?? null)),
});
/**
 * The promise never settles, which holds the page in the state between a request and its answer
 * for as long as the picture takes. It serves as an answer itself, as for 'temp:create', or is
 * called inside a handler that holds back one key only, as in 'history-loading'.
 */
const never = () => new Promise<never>(() => undefined);
/** The import of a workflow file with this content. */
const importing = (fileName: string, file: string, answers: Answers = {}): State => ({
  at: '/home',
  answers: { 'dialog:open-files': [`/home/karin/Downloads/${fileName}`], 'file:read-text': file, ...answers },
  // The menu item leads to the file dialog, which is answered with the path above, and the content
  // comes from 'file:read-text'. The wait at the end is needed because the click returns before
  // the file has been read and the dialog is open. It applies to a refused file too.
  then: async (page) => {
    await press('New workflow')(page);
    await page.getByRole('menuitem', { name: 'Import workflow…' }).click();
    await page.getByRole('dialog').waitFor();
  },
});
/**
 * Builds the JSON text of a workflow file from block ids. Method and name are looked up, so the
 * file follows the current block list. An id without a block yields undefined for both, which
 * `JSON.stringify` leaves out, so that step becomes `{}`; `step` in the stored workflows throws
 * instead.
 */
const workflowFile = (name: string, ...blockIds: string[]) => {
  const steps = blockIds.map((id) => ({ blockMethod: getBlockById(id)?.method, blockName: getBlockById(id)?.name }));
  return JSON.stringify({ id: 'w', name, steps });
};
/** Presses Enter on a button, which also works if the button looks disabled. */
const pressKey = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).press('Enter');
/**
 * Returns a function of the page, so the result fits `then` directly; inside a longer action it is
 * called at once, as in `hover(row)(page)`. With `exact` the whole name has to match, otherwise a
 * name that is part of another one could find two buttons, and Playwright refuses to act on more
 * than one.
 */
const hover = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).hover();
/**
 * Playwright's click waits until the button is enabled and would time out on one marked as
 * disabled. That is the case for `pressKey`.
 */
const press = (name: string) => (page: Page) => page.getByRole('button', { name, exact: true }).click();
/**
 * `fill` replaces whatever the box contains and doesn't submit it; the callers press 'Build
 * workflow' for that.
 */
const describe = (page: Page, text: string) =>
  page.getByRole('textbox', { name: 'Describe what should happen to your documents' }).fill(text);

/** Drags a step over another one, without dropping it. */
async function drag(page: Page, from: string, over: string): Promise<void> {
  // Both boxes are measured before the mouse button goes down, because steps may shift once a drag
  // is under way. The name matches as a part of the accessible name, so "Step 1" would also find a
  // step 10, and Playwright would then refuse to choose.
  const [source, target] = await Promise.all(
    [from, over].map((name) => page.getByRole('group', { name }).boundingBox()),
  );
  // `boundingBox` gives null for an element that isn't visible. Throwing here prevents a picture
  // that looks finished but shows no drag.
  if (!source || !target) throw new Error('Nothing to drag');
  // Takes hold 14 pixels to the left of the step's box, at half its height. For a box at x 100, y
  // 200 with a height of 60 that is the point (86, 230).
  await page.mouse.move(source.x - 14, source.y + source.height / 2);
  await page.mouse.down();
  // Moves straight up or down, as x stays the same, and ends 12 pixels below the middle of the
  // target: 142 for a target at y 100 with a height of 60. The ten steps send intermediate mouse
  // events as a hand would. The button is never released, so the drag is still going on when the
  // picture is taken.
  await page.mouse.move(source.x - 14, target.y + target.height / 2 + 12, { steps: 10 });
}

/** Drags a row of the library over an element, without dropping it. */
async function dragOver(page: Page, row: string, target: Locator): Promise<void> {
  // The box is in coordinates of the viewport and is null if the target isn't visible, in which
  // case there is no point to move to.
  const box = await target.boundingBox();
  if (!box) throw new Error('Nothing to drop on');
  // Hovering puts the pointer on the middle of the row's button, so the mouse goes down on that
  // row.
  await hover(row)(page);
  await page.mouse.down();
  // Goes to a point 40 pixels above the target first, which lets the drag begin outside it. For a
  // target at y 300 with a height of 20 the pointer stops at 260 here and at 310 in the end.
  await page.mouse.move(box.x + 200, box.y - 40, { steps: 5 });
  // Gives the page time to react to the start of the drag before the pointer enters the target.
  await page.waitForTimeout(100);
  // The mouse button stays down, as in `drag`, so the row hovers over the target and isn't added.
  await page.mouse.move(box.x + 200, box.y + box.height / 2, { steps: 5 });
}

/** The builder with a workflow whose folders exist and contain three documents. */
const building = (more: object, then?: State['then'], answers: Answers = {}): State => ({
  at: '/workflows',
  answers: {
    ...stored({ savedWorkflows: [workflow('Share safely', more)] }),
    'folder:check-run': { source: THREE_FILES, destExists: true, destReadable: true, sameFolder: false },
    'folder:exists': true,
    'folder:list-supported': (folder) => ['a', 'b', 'c'].map((name) => `${folder}/${name}.pdf`),
    'folder:file-sizes': [1, 1, 1],
    ...answers,
  },
  // Opens the workflow from the list and waits for the count of its documents before the state's
  // own action runs. Without that wait, an action such as 'Run workflow' could come before the
  // folder has been checked. An answer that changes the number of files would let the wait time
  // out.
  then: async (page) => {
    await page.getByText('Share safely').click();
    await page.getByText('3 files').waitFor();
    await then?.(page);
  },
});
/**
 * The temporary folder is still created, so a run gets as far as its first call to the service and
 * fails there; in 'build-failed' it is the folder that fails.
 */
const NO_CONNECTION: Answers = {
  'temp:create': '/tmp/run',
  'api:call': new Error('No connection'),
  'api:call-async': new Error('No connection'),
  'auth:verify-connection': { success: false, answered: false, error: null },
};
/**
 * The count has to agree with the three names in 'folder:list-supported' and with the text "3
 * files" that `building` waits for. `building` stands above this constant but reads it only when
 * called, which first happens in `STATES`.
 */
const THREE_FILES = { exists: true, supported: 3, unsupported: 0 };

/**
 * Replaces the document with one without steps, because `workflow` would otherwise put a
 * 'merge-pdfs' step into it. In 'at-work' the steps come from the chat.
 */
const INVOICES = {
  ...workflow('Supplier invoices', {
    sourceFolder: '/home/karin/Documents/Invoices/Incoming',
    destFolder: '/home/karin/Documents/Invoices/Archive',
  }),
  document: { id: 'Supplier invoices', name: 'Supplier invoices', steps: [] },
};

/** The list of workflows in the mode "Local only", in which some of them can't run. */
const listing = (then?: State['then']): State => ({
  at: '/workflows',
  answers: stored(STORED_WORKFLOWS, { executionMode: 'local', watchFolders: WATCHES }),
  ...(then && { then }),
});

/** History with these runs, or the page of one of them. */
const recorded = (runHistory: readonly object[], then?: State['then'], at = '/history'): State => ({
  at,
  answers: stored({ ...STORED_WORKFLOWS, runHistory }),
  ...(then && { then }),
});
/**
 * The history contains this run alone. Ids consist of the workflow's name and the run's age, so
 * they have spaces and letters outside ASCII and must be encoded: "Incoming invoices 420000"
 * becomes "Incoming%20invoices%20420000" in the address.
 */
const runPage = (entry: { readonly id: string; readonly workflowId: string }) =>
  recorded([entry], undefined, `/history/${encodeURIComponent(entry.id)}`);

/** The answers for a person who has finished the setup and is signed in. */
export const ORDINARY: Answers = {
  'settings:get': settings({}),
  'auth:status': SIGNED_IN,
  'auth:verify-connection': { success: true, answered: true, error: null },
  'watch:is-paused': false,
  'app:has-tray': true,
  'local:status': { available: true, queueDepth: 0 },
};

/**
 * Takes the place of two answers in `ORDINARY`. States of the setup with a signed-in person spread
 * this first and then set 'auth:status' again; the other way round they would be signed out.
 */
const setup = { 'settings:get': settings({ onboardingCompleted: false }), 'auth:status': SIGNED_OUT };

/** The states to draw, by the name of their picture. */
export const STATES: Readonly<Record<string, State>> = {
  kit: {},
  'kit-menu': { then: (page) => page.getByRole('button', { name: 'More actions' }).last().press('Enter') },
  'kit-choices': { then: (page) => page.getByRole('combobox', { name: 'Order' }).click() },
  'kit-confirm': { then: press('Delete…') },
  'kit-prompt': { then: press('Rename…') },
  'builder-new': { builder: 'new', then: hover('Run workflow') },
  'builder-ready': { builder: 'ready', then: press('More actions') },
  'builder-pair': { builder: 'pair' },
  // One step has the focus, one was just added, and one is under the pointer.
  'builder-steps': {
    builder: 'added',
    // Pressing a key focuses step 2 before the key is sent, and the hover that follows moves only
    // the pointer, so focus and pointer can be on different steps.
    then: async (page) => {
      await page.getByRole('group', { name: 'Step 2' }).press('ArrowUp');
      await page.getByRole('group', { name: 'Step 3' }).hover();
    },
  },
  // A step is being dragged upwards.
  'builder-dragging': { builder: 'ready', then: (page) => drag(page, 'Step 3', 'Step 2') },
  'builder-dragging-pair': { builder: 'pair', then: (page) => drag(page, 'Step 2', 'Step 1') },
  'builder-insert-point': {
    builder: 'pair',
    then: (page) => page.getByRole('button', { name: 'Add step here, after step 3' }).hover(),
  },
  'library-over-insert-point': {
    builder: 'library',
    // Finds the gap by its attribute. The start of the workflow has the number 0, so 1 is the next
    // gap after it.
    then: (page) => dragOver(page, 'Add Flatten PDF', page.locator('[data-gap="1"]')),
  },
  'library-over-start': {
    builder: 'library',
    then: (page) => dragOver(page, 'Add Flatten PDF', page.locator('[data-gap="0"]')),
  },
  'library-over-end': {
    builder: 'library',
    then: (page) => dragOver(page, 'Add Flatten PDF', page.locator('.add-step')),
  },
  library: { builder: 'library', then: hover('Add Word, Excel or PowerPoint to PDF') },
  'library-note': { builder: 'library', then: press('Find and redact') },
  'library-search': { builder: 'library', then: (page) => page.getByRole('textbox').fill('page') },
  'library-none': { builder: 'library', then: (page) => page.getByRole('textbox').fill('αρχειοθέτηση') },
  'library-keyboard': {
    builder: 'library',
    // Playwright focuses the button before it sends a key, and Shift alone doesn't activate a
    // button. The row therefore gets the focus without its step being added.
    then: (page) => page.getByRole('button', { name: 'Add Protect PDF' }).press('Shift'),
  },
  'builder-problems': { builder: 'problems', then: hover('Run workflow') },
  'builder-problems-narrow': { builder: 'problems-narrow', then: pressKey('Run workflow') },
  'builder-steps-with-problems': { builder: 'steps-with-problems' },
  'builder-steps-apart': { builder: 'steps-apart', then: hover('Run workflow') },
  'builder-folders-missing': { builder: 'folders-missing' },
  'builder-folders-unusable': { builder: 'folders-unusable' },
  'builder-choice': { builder: 'choice' },
  'builder-watching': { builder: 'watching' },
  'builder-watching-held': { builder: 'watching-held' },
  'builder-automatic-blocked': {
    builder: 'automatic-blocked',
    // A key press doesn't wait for the switch to be enabled, as a click would.
    then: (page) => page.getByRole('switch').press('Enter'),
  },
  'builder-long-name': { builder: 'long-name' },
  'builder-renaming': { builder: 'long-name', then: (page) => page.getByRole('button', { name: 'Rename' }).click() },
  'builder-assistant-at-work': { builder: 'assistant' },
  'builder-data-rows': { builder: 'data-rows' },
  'builder-starting': { builder: 'starting' },
  'builder-running': { builder: 'running' },
  'builder-running-narrow': { builder: 'running-narrow' },
  'builder-running-every-look': { builder: 'running-every-look' },
  'builder-finished': { builder: 'finished' },
  'builder-finished-well': { builder: 'finished-well' },
  ...SECURE_STATES,
  'settings-window-no-settings': { builder: 'settings-flatten-pdf' },
  ...DOCUMENT_STATES,
  'settings-window-other-data-file': { builder: 'settings-other-data-file' },
  'settings-window-data-file-no-headers': { builder: 'settings-data-file-without-headers' },
  'settings-window-data-rows': {
    builder: 'settings-other-data-file',
    then: (page) => page.getByRole('button', { name: 'Expand data preview' }).click(),
  },
  home: { at: '/home' },
  'home-recent': { at: '/home', answers: stored(STORED_WORKFLOWS, { watchFolders: WATCHES }) },
  'home-prompt': {
    at: '/home',
    answers: {
      ...stored(STORED_WORKFLOWS, { watchFolders: WATCHES }),
      'dialog:open-folder': '/home/karin/Documents/Reception scans',
      'folder:scan': { exists: true, supported: 48, unsupported: 0 },
    },
    // The folder chosen comes from 'dialog:open-folder' and its 48 documents from 'folder:scan'.
    // The description is only typed and not sent, so the picture still shows the home page.
    then: async (page) => {
      await press('Choose folder')(page);
      await describe(page, 'Make the scans searchable, remove the bank details and save one PDF per supplier');
    },
  },
  'home-locked': {
    at: '/home',
    answers: {
      ...stored(STORED_WORKFLOWS, { watchFolders: WATCHES }),
      'auth:status': { ...SIGNED_OUT, error: 'Locked', reason: 'locked' },
    },
  },
  'home-paused': { at: '/home', answers: { 'watch:is-paused': true } },
  'home-files-arrived': recorded(
    [{ ...RUNS.waiting, attempt: { ...RUNS.waiting.attempt, reason: 'not-now' } }],
    undefined,
    '/home',
  ),
  'new-workflow-menu': { at: '/home', then: press('New workflow') },
  import: importing('Audit Flow.json', workflowFile('Audit Flow', 'flatten-pdf', 'pdf-to-pdfa', 'ocr-pdf')),
  'import-notes': importing(
    'Archive invoices 2031-Q3 (copy from Kraków office).json',
    workflowFile('Archive invoices', 'ocr-pdf', 'optimize-pdf', 'set-pdf-properties', 'watermark-pdf', 'protect-pdf'),
    {
      'settings:get': (key) => (key === 'savedWorkflows' ? [{ id: 'w', name: 'Archive invoices' }] : settings({})(key)),
    },
  ),
  'import-refused': importing('package-lock.json', '{}'),
  export: listing(async (page) => {
    // The pattern spares the rest of the long name. It has to fit one row only, and "Contracts for
    // Brandt & Söhne…" is the only stored workflow that begins this way.
    await page.getByRole('button', { name: /^Actions for Contracts/ }).click();
    await page.getByRole('menuitem', { name: 'Export workflow' }).click();
    // The click on the menu item returns before the dialog is there, so the picture would
    // otherwise come too early.
    await page.getByRole('dialog').waitFor();
  }),
  'workflows-none': { at: '/workflows' },
  'workflows-one': { at: '/workflows', answers: stored({ savedWorkflows: [workflow('Compress and combine')] }) },
  workflows: listing(),
  'workflows-menu': listing((page) => page.getByRole('button', { name: /^Actions for Contracts/ }).press('Enter')),
  'workflows-rename': listing(async (page) => {
    await page.getByRole('button', { name: /^Actions for Contracts/ }).click();
    await page.getByRole('menuitem', { name: 'Rename' }).click();
  }),
  'workflows-delete': listing(async (page) => {
    await page.getByRole('button', { name: /^Actions for Contracts/ }).click();
    await page.getByRole('menuitem', { name: 'Delete' }).click();
  }),
  'workflows-no-match': listing((page) => page.getByRole('textbox').fill('lease')),
  'workflows-held-back': listing((page) => page.getByRole('switch', { name: /Share safely$/ }).hover()),
  templates: { at: '/workflows?tab=templates' },
  'templates-no-match': {
    at: '/workflows?tab=templates',
    then: (page) => page.getByRole('textbox').fill('lease'),
  },
  build: { at: '/build' },
  'build-settings': building({}, (page) => page.getByRole('group', { name: 'Step 1' }).click()),
  'build-question': building({ destFolder: '/home/karin/Documents/In' }, press('Run workflow')),
  'build-signed-out': building({}, press('Run workflow'), { 'auth:status': SIGNED_OUT }),
  'build-running': building({}, press('Run workflow'), { 'temp:create': never }),
  'build-settings-locked': building(
    {},
    async (page) => {
      // The order matters: the run has to be under way before the step is opened, as the picture
      // is about settings during a run. Since 'temp:create' never answers, the run can't end in
      // between.
      await press('Run workflow')(page);
      await page.getByRole('group', { name: 'Step 1' }).click();
    },
    { 'temp:create': never },
  ),
  'build-failed': building({}, press('Run workflow'), { 'temp:create': new Error('ENOSPC') }),
  'build-offline': building(
    { document: { id: 'Share safely', name: 'Share safely', steps: [step('ocr-pdf')] } },
    press('Run workflow'),
    NO_CONNECTION,
  ),
  // The toast offers to undo the deletion.
  'build-step-deleted': building({}, press('Delete step')),
  'build-stopped': building({ mode: 'auto', watchEnabled: false, watchStopped: 'folder-missing' }),
  'assistant-button': building({}),
  'assistant-empty': building({}, press('Ostrel Assistant')),
  'assistant-previous': building({}, openPreviousChats),
  'assistant-writing': building({}, write),
  ...Object.fromEntries(
    Object.entries(ASSISTANT_SCENES).map(([name, scene]) => [`assistant-${name}`, building({}, stage(scene))]),
  ),
  // The assistant is still busy with an earlier message, so this one waits.
  'assistant-waiting': {
    at: '/home',
    answers: { ...stored({ assistantConversations: [] }), 'llm:stream': never },
    // Sends two messages from the home page. 'llm:stream' never answers the first, so the second
    // finds the assistant busy. Each round waits until its message is in the log, because going
    // back to the home page sooner could interrupt the sending.
    then: async (page) => {
      for (const text of ['Merge my invoices', 'Make the scans searchable']) {
        await page.getByRole('link', { name: 'Home' }).click();
        await describe(page, text);
        await press('Build workflow')(page);
        await page.getByRole('log').getByText(text).waitFor();
      }
    },
  },
  'at-work': {
    at: '/workflows',
    answers: {
      ...stored({ savedWorkflows: [INVOICES] }),
      ...halfway(),
    },
    // Opens the workflow, lets the chat bring in its three steps, and only then starts the run.
    // The 12 files are the names listed with `halfway`.
    then: async (page) => {
      await page.getByText(INVOICES.name).click();
      await page.getByText('12 files').waitFor();
      await stage(INVOICE_CHAT)(page);
      // Clicks elsewhere, so that the picture shows no focus, selected step or tooltip.
      await page.getByText('Beta').click();
      await page.keyboard.press('Escape');
      // Starts the run from the keyboard. A click on the button would leave pointer and focus on
      // it, which the click elsewhere has just avoided.
      await page.keyboard.press('Control+Enter');
      // `halfway` stops answering during the second step, so this text stays once it has appeared
      // and the picture doesn't depend on timing.
      await page.getByText('Step 2 of 3').waitFor();
    },
  },
  history: recorded(EVERY_STATUS),
  'history-none': { at: '/history' },
  'history-loading': {
    at: '/history',
    answers: { 'settings:get': (key) => (key === 'runHistory' ? never() : settings({})(key)) },
  },
  'history-one': recorded([RUNS.well]),
  'history-six': recorded(SIX_RUNS),
  'history-many': recorded(MANY_RUNS),
  'history-attention': recorded(EVERY_STATUS, (page) => page.getByRole('tab', { name: /^Needs/ }).click()),
  'history-nothing-needed': recorded([RUNS.well], (page) => page.getByRole('tab', { name: /^Needs/ }).click()),
  'history-no-match': recorded(EVERY_STATUS, (page) => page.getByRole('textbox').fill('lease')),
  'history-clear': recorded(EVERY_STATUS, press('Clear')),
  run: runPage(RUNS.well),
  'run-failed': runPage(RUNS.failed),
  'run-asked-about': {
    at: `/history/${encodeURIComponent(RUNS.failed.id)}`,
    answers: { ...stored({ ...STORED_WORKFLOWS, runHistory: [RUNS.failed] }), 'llm:stream': never },
    // Waits for the question that the button writes into the chat. 'llm:stream' never answers, so
    // the picture shows the question without a reply, whenever it is taken.
    then: async (page) => {
      await press('Ask Ostrel Assistant to help fix this')(page);
      await page
        .getByRole('log')
        .getByText(/^My workflow/)
        .waitFor();
    },
  },
  'run-taken-up': runPage(RUNS.takenUp),
  'run-cut-off': runPage(RUNS.cutOff),
  'run-skipped': runPage(RUNS.skipped),
  'run-never-started': runPage(RUNS.neverStarted),
  'run-waiting': runPage(RUNS.waiting),
  'run-without-words': runPage(RUNS.withoutWords),
  'run-without-detail': runPage(RUNS.withoutDetail),
  'run-long-names': runPage(SIX_RUNS[5] ?? RUNS.well),
  'run-workflow-gone': runPage({ ...RUNS.failed, workflowId: 'gone' }),
  settings: { at: '/settings' },
  'settings-no-tray': { at: '/settings', answers: { 'app:has-tray': false } },
  'settings-signed-out': { at: '/settings', answers: { 'auth:status': SIGNED_OUT } },
  'settings-signing-in': {
    at: '/settings',
    answers: { 'auth:status': SIGNED_OUT, 'auth:login': never },
    // 'auth:login' never answers, which keeps the section in the middle of signing in after this
    // click.
    then: (page) => page.locator('orvend-account-section button').click(),
  },
  'settings-not-reached': {
    at: '/settings',
    answers: {
      'auth:verify-connection': {
        success: false,
        answered: true,
        error: 'This account is not authorized for the Ostrel API.',
      },
    },
  },
  'settings-not-saved': {
    at: '/settings',
    answers: { 'settings:set': new Error('ENOSPC: no space left on device') },
    // Any switch will do, since changing one saves the settings and 'settings:set' fails. `first`
    // is needed because Playwright refuses to click if several switches match.
    then: (page) => page.getByRole('switch').first().click(),
  },
  'settings-exported': {
    at: '/settings',
    answers: { 'diagnostics:export': '/home/karin/Documents/Ostrel Orvend diagnostics.txt' },
    then: press('Export…'),
  },
  toasts: {
    at: '/home',
    answers: {
      'settings:get': (key) =>
        key === 'loadWarning'
          ? 'Your settings file was damaged, so Ostrel Orvend restored the last good copy of it.'
          : settings({})(key),
      'auth:logout': new Error('The sign-in service did not answer.'),
    },
    // Two messages come together here: the warning about the settings file, which is read from the
    // key 'loadWarning', and the failure of signing out, which needs the visit to the settings.
    then: async (page) => {
      await page.getByRole('link', { name: 'Settings' }).click();
      await press('Sign out')(page);
    },
  },
  'setup-welcome': { at: '/onboarding', answers: setup },
  'setup-sign-in': { at: '/onboarding', answers: setup, then: press('Get Started') },
  'setup-signing-in': {
    at: '/onboarding',
    answers: { ...setup, 'auth:login': never },
    then: async (page) => {
      await press('Get Started')(page);
      await press('Sign in with Ostrel')(page);
    },
  },
  'setup-refused': {
    at: '/onboarding',
    answers: { ...setup, 'auth:login': { ...SIGNED_OUT, error: 'Sign-in was declined.', reason: 'signin-failed' } },
    // The refusal arrives as an ordinary answer, a signed-out status with an error and a reason,
    // and not as an `Error` like the failed logout in `toasts`.
    then: async (page) => {
      await press('Get Started')(page);
      await press('Sign in with Ostrel')(page);
    },
  },
  'setup-signed-in': { at: '/onboarding', answers: { ...setup, 'auth:status': SIGNED_IN }, then: press('Get Started') },
  'setup-done': {
    at: '/onboarding',
    answers: { ...setup, 'auth:status': SIGNED_IN },
    // With a signed-in status the page after the welcome is left with 'Continue', so no login has
    // to be answered.
    then: async (page) => {
      await press('Get Started')(page);
      await press('Continue')(page);
    },
  },
};
