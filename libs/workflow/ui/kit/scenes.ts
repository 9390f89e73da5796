/*
 * Describes named states of the workflow screen as plain input values for its toolbar and canvas.
 * Scenes at rest come from `atRest`, which lays changes over ordinary values, runs the checks on
 * the result and feeds both parts from the same findings. Scenes of a run come from `running`,
 * which does without the checks and shows fixed progress. All of them are built while the module
 * loads, so a constant that the helpers read must stand above the first call that needs it.
 */
import type { FileRunState, RunSummary, WorkflowIssue } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';
import type { OpenedStep, PagedList, RunBannerView, RunChecks } from '@orvend/workflow-utils';
import { checks, hasRunBlockers, INITIAL_RUN_STATE, stepFixCallouts } from '@orvend/workflow-utils';
import { step } from '../builder/testing/step';
import type { WorkflowCanvasComponent, WorkflowToolbarComponent } from '../index';

/**
 * Keeps the public members of a component that can be called without arguments, as signal inputs
 * can, and maps each to the type it returns: an `input('')` becomes an optional `string`. Outputs
 * drop out because they aren't callable. A public method without parameters would pass the filter
 * too.
 */
export type Inputs<T> = {
  -readonly [K in keyof T as T[K] extends () => unknown ? K : never]?: T[K] extends () => infer V ? V : never;
};

export interface Scene {
  readonly toolbar?: Inputs<WorkflowToolbarComponent>;
  readonly canvas?: Inputs<WorkflowCanvasComponent>;
  readonly isAssistantOpen?: boolean;
}

/**
 * Written out by hand, without the `block` that a step made by `step` carries.
 */
const UNKNOWN_STEP: OpenedStep = {
  id: 'unknown',
  blockMethod: 'translate',
  blockName: 'Translate PDF',
  parameterValues: {},
};

/**
 * Has its password filled in, unlike the bare `protect-pdf` steps in some scenes below.
 */
const PROTECT = step('protect-pdf', { ownerPassword: 'secret' });
const STEPS = [step('flatten-pdf'), step('ocr-pdf'), step('optimize-pdf', { profile: 'archive' })];

/**
 * `satisfies` checks the values but keeps their own types. With an annotation, each property would
 * count as possibly undefined, and `shown.steps.length` or the output folder of `SUMMARY` would no
 * longer compile.
 */
const ORDINARY = {
  steps: STEPS,
  sourceFolder: '/home/karin/Documents/Invoices/Incoming',
  sourceScan: { exists: true, supported: 30, unsupported: 2 },
  destFolder: '/home/karin/Documents/Invoices/Processed',
  destExists: true,
} satisfies Scene['canvas'];

/** A workflow that isn't running, with its problems computed as in the application. */
function atRest(canvas: Inputs<WorkflowCanvasComponent> = {}, toolbar: Scene['toolbar'] = {}): Scene {
  // A given key replaces the ordinary value even when it is empty or null. That is how the scene
  // `new` gets rid of the steps and folders.
  const shown = { ...ORDINARY, ...canvas };
  const automatic = shown.runMode === 'auto';
  const found = checks(
    { ...shown, sourceScan: shown.sourceScan ?? null, destExists: shown.destExists ?? null },
    automatic,
  );
  // The given toolbar values are spread last and so win over the derived ones. The "Manual" label
  // depends on blockers alone, not on the run mode, which is why the watching scenes pass a label
  // of their own.
  return {
    toolbar: {
      workflowName: 'Incoming invoices',
      sourceFolder: shown.sourceFolder,
      destFolder: shown.destFolder,
      hasSteps: shown.steps.length > 0,
      automatic,
      watchOn: shown.watchEnabled ?? false,
      watchAvailable: !hasRunBlockers(found),
      hasBlockers: hasRunBlockers(found),
      checks: found,
      ...(!hasRunBlockers(found) && { statusLabel: 'Manual', statusTone: 'neutral' }),
      ...toolbar,
    },
    canvas: { ...shown, issues: issuesOf(found), stepFixCallouts: stepFixCallouts(found.blockers) },
  };
}

/**
 * Turns the findings into the canvas's map from step index to issues. Findings that belong to no
 * step, such as those without a `stepIndex`, are left out here but still reach the toolbar through
 * `checks`.
 */
function issuesOf({ blockers, worthChecking }: RunChecks): ReadonlyMap<number, readonly WorkflowIssue[]> {
  return new Map(
    [...blockers, ...worthChecking].flatMap(({ stepIndex, explanation, card, severity }) => {
      const level = severity === 'blocker' ? IssueLevel.ERROR : IssueLevel.INFO;
      const issue = { level, message: card?.line ?? explanation, stepIndex: stepIndex ?? -1 };
      // `flatMap` removes one level of arrays: the empty array vanishes, and the outer brackets of
      // the other leave an [index, issues] pair for the map.
      return stepIndex === undefined ? [] : [[stepIndex, [issue]]];
    }),
  );
}

const FILE_NAMES = [
  'Aldermoor Paper 2291.pdf',
  'Brightwater Energy March.pdf',
  'Castell & Daughters 0087, second reminder with all attachments and the signed delivery notes of the quarter.docx',
  'Delivery note 5512.pdf',
  'Eastgate Office Rent Q2.pdf',
  '請求書 2026-04 みどり製作所.pdf',
];

/**
 * Makes `count` file states, with `look` deciding everything but the name. Names come from the
 * list first and are then numbered by position: index 6 is "Scan 7.pdf".
 */
function files(count: number, look: (index: number) => Omit<FileRunState, 'fileName'>): PagedList<FileRunState> {
  let list = INITIAL_RUN_STATE.fileStates;
  for (let i = 0; i < count; i++) {
    // The list that `with` returns is carried into the next round, so the result doesn't rely on a
    // change to the list in `INITIAL_RUN_STATE`.
    list = list.with(i, { fileName: FILE_NAMES[i] ?? `Scan ${i + 1}.pdf`, ...look(i) });
  }
  return list;
}

/**
 * The scene `running-every-look` repeats these six in turn over 1000 files: index 6 is "succeeded"
 * again, and the last, index 999, is "excluded" (999 % 6 = 3).
 */
const EVERY_LOOK: readonly Omit<FileRunState, 'fileName'>[] = [
  { status: 'succeeded' },
  { status: 'failed', error: 'API call failed: The document is protected with a password.' },
  { status: 'skipped', skipReason: 'Optimize PDF can’t read Word files. Add “Word to PDF” before it.' },
  { status: 'excluded' },
  { status: 'processing', currentStep: 'OCR' },
  { status: 'pending' },
];

const SUMMARY: RunSummary = {
  phase: 'running',
  totalFiles: 12,
  succeededFiles: 0,
  failedFiles: 0,
  skippedFiles: 0,
  excludedFiles: 0,
  lastRunAt: '2026-05-04T09:00:00Z',
  outputFolder: ORDINARY.destFolder,
};

function running(canvas: Inputs<WorkflowCanvasComponent> = {}): Scene {
  // Read before the spread below, so that the step count in the progress follows a scene's own
  // steps: 4 in `running-every-look`, otherwise 3.
  const steps = canvas.steps ?? STEPS;
  // The run states line up with the steps by position: flattening is done, OCR at index 1 is
  // running and optimizing waits. A scene that passes other steps should pass matching states as
  // well.
  return {
    toolbar: { workflowName: 'Incoming invoices', isRunning: true, statusLabel: 'Running', statusTone: 'info' },
    canvas: {
      ...ORDINARY,
      readonly: true,
      runSummary: SUMMARY,
      stepRunStates: [{ status: 'success' }, { status: 'running', progress: 0.46 }, { status: 'idle' }],
      runProgress: {
        ...{ stepIndex: 1, stepCount: steps.length, stepName: 'OCR', fileIndex: 0, fileName: FILE_NAMES[0] ?? '' },
        ...{ fileCount: 12, filesInStep: 12, filesDone: 5, fileShare: 0.5 },
      },
      fileStates: files(12, (i) => ({ status: 'processing', currentStep: i < 5 ? 'OCR' : 'Flatten PDF' })),
      ...canvas,
    },
  };
}

/**
 * The numbers are plain text and have to be kept in step by hand: 29 and 1 make up the 30
 * supported files of `ORDINARY`.
 */
const BANNER: RunBannerView = {
  tone: 'warning',
  title: '29 of 30 documents processed. 1 failed.',
  body: "Something went wrong on Ostrel's side. This is usually temporary.",
  fix: { kind: 'run-the-rest', label: 'Retry this file' },
  secondary: { kind: 'see-details', label: 'See details' },
  open: 'folder',
  openLabel: 'Open folder',
  offerAutomation: false,
};

const LONG_NAME = 'Contracts for Brandt & Söhne, signed and countersigned, with all their amendments since 2019';
/**
 * Shared by two scenes, which differ only in whether the assistant is open.
 */
const PROBLEMS = atRest({ steps: [PROTECT, ...STEPS.slice(2)], destFolder: '' });
const PAIR = [step('ocr-pdf'), step('extract-pii', { piiTypes: 'EMAIL,PHONE' }), step('redact-pdf'), PROTECT];

export const SCENES: Readonly<Record<string, Scene>> = {
  ready: atRest(),
  library: atRest({ toolPanelOpen: true }),
  new: atRest({ steps: [], sourceFolder: '', sourceScan: null, destFolder: '', destExists: null }),
  pair: atRest({ steps: PAIR, selectedIndex: 1 }),
  problems: PROBLEMS,
  'problems-narrow': { ...PROBLEMS, isAssistantOpen: true },
  'steps-with-problems': atRest({
    steps: [
      step('watermark-pdf', { secondFilePath: '' }),
      UNKNOWN_STEP,
      step('set-pdf-properties'),
      step('redact-pdf'),
      step('protect-pdf'),
    ],
  }),
  'steps-apart': atRest({ steps: [step('office-to-pdf'), step('image-to-pdf')] }),
  'folders-missing': atRest({ sourceScan: { exists: false, supported: 0, unsupported: 0 }, destExists: false }),
  'folders-unusable': atRest({ sourceScan: { exists: true, supported: 0, unsupported: 4 }, destReadable: false }),
  choice: atRest({ destFolder: ORDINARY.sourceFolder }, { checklistOpen: true }),
  watching: atRest(
    { runMode: 'auto', watchEnabled: true, sourceScan: { exists: true, supported: 0, unsupported: 0 } },
    { statusLabel: 'Runs automatically', statusTone: 'success' },
  ),
  'watching-held': atRest(
    { runMode: 'auto', watchEnabled: true, watchPaused: true },
    { statusLabel: 'Paused', statusTone: 'neutral' },
  ),
  'automatic-blocked': atRest({ runMode: 'auto', steps: [step('protect-pdf')] }),
  'long-name': { ...atRest({}, { workflowName: LONG_NAME }), isAssistantOpen: true },
  assistant: atRest({ steps: STEPS.slice(0, 1), pendingStepCount: 2, sourceScan: null, destExists: null }),
  added: atRest({ highlightedStepId: STEPS[1]?.id ?? null }),
  'data-rows': atRest({
    steps: [step('import-data', { dataSourcePath: '/a.csv', namingTemplate: 'a' }), ...STEPS, step('merge-pdfs')],
    fanOutRowCount: 120,
  }),
  starting: running({ runProgress: null, stepRunStates: [], fileStates: files(1, () => ({ status: 'pending' })) }),
  running: running(),
  'running-narrow': { ...running(), isAssistantOpen: true },
  'running-every-look': running({
    steps: [...STEPS, PROTECT],
    stepRunStates: [
      { status: 'skipped' },
      { status: 'failed', error: 'API call failed: The document is protected with a password.' },
      { status: 'running' },
      { status: 'idle' },
    ],
    fileStates: files(1000, (i) => EVERY_LOOK[i % EVERY_LOOK.length] ?? { status: 'pending' }),
  }),
  finished: atRest(
    {
      runBanner: BANNER,
      savedNote: '29 files saved',
      stepRunStates: [
        { status: 'success' },
        { status: 'failed', error: 'API call failed: The document is protected with a password.' },
        { status: 'skipped', skipReason: 'Only Word files came here, and Optimize PDF reads PDFs.' },
      ],
    },
    { statusLabel: 'Last run failed', statusTone: 'error' },
  ),
  'finished-well': atRest({
    runBanner: {
      tone: 'success',
      title: '30 documents processed · Saved to Processed',
      body: '',
      open: 'folder',
      openLabel: 'Open folder',
      offerAutomation: true,
    },
    savedNote: '30 files saved',
    stepRunStates: STEPS.map(() => ({ status: 'success' })),
  }),
};
