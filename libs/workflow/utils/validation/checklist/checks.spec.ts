/*
 * Feeds the facts about a workflow into checks and compares the rows that come back, their wording
 * and fixes included. The facts helper starts from a workflow that raises no row, so each case
 * names just what differs from it, and rowsOf flattens the three lists into short arrays. Further
 * tests cover what these arrays leave out: the other choice offered and the card of a misplaced
 * step. One group applies the suggested moves to pairs of tools from the catalog and checks that a
 * single move settles the matter.
 */
import type { RunFixAction } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { buildDefaultParams } from '../../documents/workflow-document';
import type { Steps } from '../../runner/testing/run-fixture';
import { workflow } from '../../runner/testing/run-fixture';
import { moveForFix, movedSteps } from '../step-moves';
import { checks, hasRunBlockers, runChecklistHeading } from './checks';
import type { RunCheckItem, RunCheckWorkflow } from './run-checks';

const MIB = 1024 * 1024;
/**
 * Carries a password, so that no row about a missing one gets in the way of the order under test.
 */
const LOCKED = ['protect-pdf', { ownerPassword: 'x' }] as const;
const DATA = ['import-data', { dataSourcePath: '/clients.csv', namingTemplate: '{{Name}}' }] as const;
const FIND = ['extract-text-bounding-boxes', { texts: 'Ellison' }] as const;
const PROTECTED = "Can't change protected files. Move Protect PDF to the end.";

/**
 * Thirty files are more than a merge takes (25) and more than import-data wants (1), so cases with
 * these steps set a smaller folder unless the number is their subject or the run is automatic.
 * Steps are converted last, because a case gives them in the short form.
 */
const facts = ({ steps = ['flatten-pdf'], ...changes }: Changes): RunCheckWorkflow => ({
  sourceFolder: '/Users/vud/Invoices/Incoming',
  sourceScan: { exists: true, supported: 30, unsupported: 0 },
  destFolder: '/Users/vud/Processed',
  destExists: true,
  ...changes,
  steps: workflow(steps),
});
type Changes = Partial<Omit<RunCheckWorkflow, 'steps'>> & { readonly steps?: Steps };
/**
 * A negative number stands for a folder that isn't there: folder(-1) gives exists false, folder(0)
 * an existing folder without a supported file. The four unsupported files must not count as
 * documents.
 */
const folder = (supported: number) => ({ sourceScan: { exists: supported >= 0, supported, unsupported: 4 } });
const large = (...names: string[]) =>
  names.map((name) => ({ name, sizeBytes: 200 * MIB, limitBytes: 100 * MIB, scope: 'cloud' as const }));

const open = (target: 'source' | 'output', label: string): RunFixAction => ({ kind: 'choose-folder', label, target });
/**
 * The step number is fixed at 1, so a case about a later step writes its action out in full.
 */
const setting = (label: string, field?: string): RunFixAction => ({
  kind: 'open-setting',
  label,
  stepNumber: 1,
  ...(field && { field }),
});

/** All that a row says, in the order of the lists. */
const rowsOf = (changes: Changes, auto: boolean) => {
  // The auto flag goes in beside the facts, as the same facts can block an automatic run and be a
  // mere choice in one started by hand.
  const { blockers, worthChecking, choices } = checks(facts(changes), auto);
  // A row without a fix gives three entries. A fourth one holding undefined would make the array
  // longer, and toEqual would not accept it for the shorter one.
  return [...blockers, ...worthChecking, ...choices].map(({ severity, id, title, explanation, fix }) => [
    `${severity}: ${id}`,
    title,
    explanation,
    ...(fix ? [fix] : []),
  ]);
};

// The rows to expect follow the two arguments; a case without any must come back empty. Null
// stands for a fact not known yet and blocks nothing, unlike false. A merge takes 25 files and is
// refused with 26. Two oversized files out of 2 block the run, while the same two out of 9 can be
// skipped. Incoming and INCOMING are one folder: a blocker for automatic runs, a choice otherwise.
it.each<[Changes, boolean, ...[id: string, title: string, explanation: string, fix?: RunFixAction][]]>([
  [{}, false],
  [{ sourceScan: null, destExists: null, destReadable: null }, true],
  [
    { sourceFolder: '', sourceScan: null },
    false,
    ['blocker: documents-folder', 'Documents', 'Choose the folder with the documents.', open('source', 'Choose')],
  ],
  [
    folder(-1),
    false,
    [
      'blocker: documents-folder-missing',
      "Can't find Incoming",
      'It may have been moved or renamed.',
      open('source', 'Choose again'),
    ],
  ],
  [
    folder(0),
    false,
    [
      'blocker: no-files-to-process',
      'No files to process',
      'Incoming has no supported files.',
      open('source', 'Choose another'),
    ],
  ],
  // Waiting for files is what such a workflow does.
  [folder(0), true],
  [
    { steps: [] },
    false,
    ['blocker: steps', 'Steps', 'Add at least one step.', { kind: 'add-step', label: 'Add step' }],
  ],
  [
    { steps: [LOCKED, 'delete-pages'] },
    false,
    [
      'blocker: step-after-protect',
      'Step 2 · Delete pages',
      PROTECTED,
      { kind: 'move-step', label: 'Move Protect last', stepNumber: 1 },
    ],
    [
      'blocker: step-field-error',
      'Step 2 · Delete pages',
      'Type at least one page number.',
      { kind: 'open-setting', label: 'Edit', stepNumber: 2, field: 'pageIndices' },
    ],
  ],
  [
    { steps: [['protect-pdf', { permissions: 'print' }]] },
    false,
    ['blocker: protect-needs-password', 'Step 1 · Protect PDF', 'Needs a password.', setting('Add', 'ownerPassword')],
  ],
  [
    { steps: ['protect-pdf'] },
    true,
    [
      'blocker: protect-needs-password',
      'Step 1 · Protect PDF',
      "Needs a password. Automatic runs can't ask for one.",
      setting('Add', 'ownerPassword'),
    ],
  ],
  [
    { steps: ['redact-pdf'] },
    false,
    [
      'blocker: redact-needs-source',
      'Step 1 · Redact PDF',
      'Needs something to find first. Add “Find personal information” or “Find words to redact” before it.',
      setting('Fix'),
    ],
  ],
  [
    { steps: ['set-pdf-properties', 'unprotect-pdf'] },
    false,
    [
      'worth-checking: set-properties-empty',
      'Step 1 · Set PDF properties',
      "Nothing is filled in, so it won't change the files.",
    ],
    [
      'worth-checking: unprotect-no-password',
      'Step 2 · Unprotect PDF',
      'No password, so it will fail on protected files.',
    ],
  ],
  [
    { steps: [FIND, 'merge-pdfs', 'redact-pdf'], ...folder(2) },
    false,
    [
      'blocker: redact-needs-source',
      'Step 3 · Redact PDF',
      'A step above moves what was found to other places. Redact it first.',
      { kind: 'move-step', label: 'Move up', stepNumber: 3, beforeStepNumber: 2 },
    ],
  ],
  [
    { steps: [FIND, 'redact-pdf', 'merge-pdfs', 'redact-pdf'], ...folder(2) },
    false,
    [
      'blocker: redact-needs-source',
      'Step 4 · Redact PDF',
      'Needs something to find first. Add “Find personal information” or “Find words to redact” before it.',
      { kind: 'open-setting', label: 'Fix', stepNumber: 4 },
    ],
  ],
  [
    { steps: ['flatten-pdf', ['pdf-to-office', { to: 'docx' }], 'rotate-pdf'] },
    false,
    [
      'blocker: step-cannot-open-input',
      'Step 3 · Rotate pages',
      "Can't open Word files from the steps above. Move this step higher up.",
      { kind: 'move-step', label: 'Move up', stepNumber: 3, beforeStepNumber: 2 },
    ],
  ],
  [
    { steps: [LOCKED, ['unprotect-pdf', { password: 'x' }], LOCKED] },
    false,
    ['worth-checking: two-protect-steps', 'Two Protect PDF steps', "Only the last one's passwords apply."],
  ],
  [
    { steps: [DATA], unreadableDataFile: 'clients.csv', ...folder(1) },
    false,
    [
      'blocker: data-file-unreadable',
      'Step 1 · Import data',
      "Ostrel Orvend can't read clients.csv.",
      { kind: 'choose-file', label: 'Choose another file', purpose: 'data-source' },
    ],
  ],
  [
    { steps: [DATA], unreadableFiles: ['/clients.csv'], ...folder(1) },
    true,
    [
      'blocker: data-file-unreadable',
      'Step 1 · Import data',
      "Ostrel Orvend can't read clients.csv.",
      { kind: 'choose-file', label: 'Choose another file', purpose: 'data-source' },
    ],
  ],
  [
    { steps: [['watermark-pdf', { secondFilePath: ' /logo.png ' }]], unreadableFiles: ['/logo.png'] },
    false,
    [
      'blocker: picture-unreadable',
      'Step 1 · Watermark PDF',
      "Ostrel Orvend can't read logo.png. Choose the picture again.",
      setting('Choose', 'secondFilePath'),
    ],
  ],
  [
    { steps: [DATA] },
    false,
    [
      'blocker: import-data-one-file',
      'Import data',
      'It uses your document as the template, so the folder must hold just that one file. Incoming has 30.',
      open('source', 'Choose another folder'),
    ],
  ],
  [{ steps: [DATA, 'merge-pdfs'], ...folder(25) }, false],
  [{ steps: ['merge-pdfs'] }, true],
  [{ steps: [DATA], sourceFileCount: 1 }, true],
  [
    { steps: ['flatten-pdf', 'merge-pdfs'], ...folder(26) },
    false,
    [
      'blocker: merge-over-limit',
      'Step 2 · Merge PDFs',
      'Merges up to 25 files. This folder has 26.',
      open('source', 'Choose another folder'),
    ],
  ],
  [
    { destFolder: '', destExists: null },
    false,
    ['blocker: results-folder', 'Save results to', 'Choose where the processed files go.', open('output', 'Choose')],
  ],
  [
    { destExists: false, destReadable: false },
    false,
    [
      'blocker: results-folder-missing',
      "Can't find Processed",
      'It may have been moved or renamed, or its drive is disconnected.',
      open('output', 'Choose again'),
    ],
  ],
  [
    { destReadable: false },
    false,
    [
      'blocker: results-folder-unreadable',
      "Can't open Processed",
      "Ostrel Orvend doesn't have permission to read it. Choose another folder.",
      open('output', 'Choose again'),
    ],
  ],
  [
    { destFolder: '/Users/vud/Invoices/INCOMING' },
    true,
    [
      'blocker: results-in-watched-folder',
      'Results go into the watched folder',
      'Every result would be processed again. Choose another folder for results.',
      open('output', 'Change'),
    ],
  ],
  [
    { destFolder: '/Users/vud/Invoices/INCOMING' },
    false,
    [
      'choice: results-in-source-folder',
      'Results go into INCOMING',
      'Mixed in with the originals, and picked up again if it runs automatically.',
      open('output', 'Change'),
    ],
  ],
  [
    { steps: [['split-pdf', { pageIndices: '1|2' }], 'flatten-pdf', 'rotate-pdf'] },
    false,
    [
      'blocker: step-out-of-place',
      'Step 1 · Split PDF',
      'Makes several files of each document, so no step can follow it. Move it to the end.',
      { kind: 'move-step', label: 'Move last', stepNumber: 1 },
    ],
  ],
  [
    { steps: ['merge-pdfs', DATA], ...folder(2) },
    true,
    [
      'blocker: step-out-of-place',
      'Step 2 · Import data',
      'The other steps use its data, so it has to be the first one.',
      { kind: 'move-step', label: 'Move first', stepNumber: 2, beforeStepNumber: 1 },
    ],
  ],
  [{ oversized: large('a.pdf'), sourceFileCount: 1 }, true],
  [
    { oversized: large('a.pdf', 'b.pdf'), sourceFileCount: 2 },
    false,
    [
      'blocker: all-files-over-limit',
      'All files are over 100 MB',
      'Choose another folder.',
      open('source', 'Choose another'),
    ],
  ],
  [
    { oversized: large('a.pdf') },
    false,
    [
      'choice: files-over-limit',
      '1 file over 100 MB',
      "a.pdf can't be processed. Select to skip it and run.",
      { kind: 'skip-files', label: 'Skip them', fileNames: ['a.pdf'] },
    ],
  ],
  [
    { oversized: large('a.pdf', 'b.pdf'), sourceFileCount: 9 },
    false,
    [
      'choice: files-over-limit',
      '2 files over 100 MB',
      "They can't be processed. Select to skip them and run.",
      { kind: 'skip-files', label: 'Skip them', fileNames: ['a.pdf', 'b.pdf'] },
    ],
  ],
  [
    { destInUseBy: 'Weekly pack' },
    true,
    [
      'blocker: results-folder-in-use',
      'Another workflow is saving here',
      'Weekly pack is running and saving into Processed right now. Choose another folder for results.',
      open('output', 'Choose another folder'),
    ],
  ],
  [
    { destInUseBy: 'Weekly pack' },
    false,
    [
      'choice: results-folder-in-use',
      'Another workflow is saving here',
      'Weekly pack is running and saving into Processed right now, so results from both workflows would end up mixed together.',
      open('output', 'Choose another folder'),
    ],
  ],
])('%j, automatic: %s', (changes, auto, ...rows) => {
  // The whole list is compared, so a case also fails on a row that should not be there.
  expect(rowsOf(changes, auto)).toEqual(rows);
});

it('lists everything in one order', () => {
  // The paths '/in' and '/IN' count as one folder. A results folder that is missing, in use and
  // the same as the source gets a row for each of these, and none hides another.
  const everything: Changes = {
    steps: [DATA, LOCKED, ['pdf-to-image', { to: 'png' }], LOCKED, 'unprotect-pdf'],
    sourceFolder: '/in',
    destFolder: '/IN',
    destExists: false,
    ...folder(0),
    unreadableDataFile: 'clients.csv',
    oversized: large('a.pdf'),
    destInUseBy: 'Other',
  };
  const ids = (rows: readonly RunCheckItem[]) => rows.map(({ id }) => id);
  const { blockers, worthChecking, choices } = checks(facts(everything), false);
  // Documents come first, then the steps, then the results folder. step-after-protect stands
  // twice, as it gives a row for each step concerned and not one for the rule.
  expect(ids(blockers)).toEqual([
    'no-files-to-process',
    'step-after-protect',
    'step-after-protect',
    'step-cannot-open-input',
    'data-file-unreadable',
    'results-folder-missing',
  ]);
  expect(ids(worthChecking)).toEqual(['unprotect-no-password', 'two-protect-steps']);
  expect(ids(choices)).toEqual(['results-in-source-folder', 'files-over-limit', 'results-folder-in-use']);
  // Keeping things as they are is offered for the two folder rows. Files over the limit offer no
  // such thing, since they can't be processed either way.
  expect(choices.map(({ alt }) => alt)).toEqual([
    { kind: 'keep-as-is', label: 'Keep it', choice: 'results-in-source-folder' },
    undefined,
    { kind: 'keep-as-is', label: 'Run anyway', choice: 'results-folder-in-use' },
  ]);
});

it('gives the card of a misplaced step its own words', () => {
  // rotate-pdf gets two rows, one for the lock and one for the Word files, because moving Protect
  // PDF would not cure the second.
  const { blockers } = checks(facts({ steps: [LOCKED, ['pdf-to-office', { to: 'docx' }], 'rotate-pdf'] }), false);
  // stepIndex counts from 0, while the titles and the stepNumber of a fix count from 1: index 2
  // here is step 3.
  expect(blockers.map(({ stepIndex, blockId, card }) => [stepIndex, blockId, card])).toEqual([
    [1, 'pdf-to-office', expect.objectContaining({ line: 'Runs after Protect PDF' })],
    [
      2,
      'rotate-pdf',
      {
        line: 'Runs after Protect PDF',
        consequence:
          "Protect PDF locks your files, so the steps after it can't change them. Move Protect PDF to the end of the workflow.",
        fixLabel: 'Move Protect PDF to the end',
      },
    ],
    [
      2,
      'rotate-pdf',
      {
        line: "Can't open Word files",
        consequence:
          "After the steps above, your files are Word files, and this step can't use them. Move it higher up in the workflow.",
        fixLabel: 'Move it up',
      },
    ],
  ]);
});

describe('two misplaced steps', () => {
  // Default settings can also raise rows about empty fields or passwords. They are left out, as no
  // move could cure them.
  const MISPLACED = ['step-after-protect', 'step-out-of-place', 'step-cannot-open-input'];
  // Takes steps that are already converted, since those that come back from a move have that form
  // and are checked a second time.
  const misplacedIn = (steps: RunCheckWorkflow['steps']) =>
    checks({ ...facts({}), steps }, false).blockers.filter(({ id }) => MISPLACED.includes(id));

  const blocks = TOOL_CATALOG.map((block) => [block.id, buildDefaultParams(block)] as const);
  // Both orders of two tools and each tool with itself, so n tools give n * n pairs.
  const pairs = blocks.flatMap((one) => blocks.map((other) => [one, other]));
  it('are put right by one move, or told apart when no order helps', () => {
    // Collects the pairs that break the rule, so a failure prints them. A pair is in order when
    // nothing is misplaced, when its first fix leaves nothing misplaced, or when the row says that
    // the two can't go together.
    const endless = pairs.filter((pair) => {
      const steps = workflow(pair);
      const [problem] = misplacedIn(steps);
      if (!problem) return false;
      // Without a move to offer, the row has to say that the steps don't go together, and its card
      // must not carry a label for a fix that doesn't exist.
      if (problem.fix?.kind !== 'move-step') {
        return !problem.explanation.includes("can't stand in one workflow") || problem.card?.fixLabel !== undefined;
      }
      // The move that the fix stands for is applied and the result checked again. Were anything
      // still misplaced, one fix could lead to the next and send the steps back and forth.
      const move = moveForFix(steps, problem.fix);
      return !move || misplacedIn(movedSteps(steps, move)).length > 0;
    });
    expect(endless).toEqual([]);
  });

  // A step in between is not named: with split, flatten and protect, the split and the protect
  // step are the pair at odds. The names need not follow the order of the steps: office-to-pdf
  // before image-to-pdf names the image step first, while extract-tables before a split names
  // extract-tables first.
  it.each([
    [['office-to-pdf', 'image-to-pdf'], '“Image to PDF” and “Word, Excel or PowerPoint to PDF”'],
    [['image-to-pdf', 'rotate-pdf', 'office-to-pdf'], '“Word, Excel or PowerPoint to PDF” and “Image to PDF”'],
    [[LOCKED, ['split-pdf', { pageIndices: '1|2' }]], '“Split PDF” and “Protect PDF”'],
    [['image-to-pdf', 'image-to-pdf'], 'Two “Image to PDF” steps'],
    [[['split-pdf', { pageIndices: '1|2' }], 'flatten-pdf', LOCKED], '“Split PDF” and “Protect PDF”'],
    [['extract-tables', ['split-pdf', { pageIndices: '1|2' }]], '“Extract tables” and “Split PDF”'],
    [['merge-pdfs', 'flatten-pdf', 'merge-pdfs'], 'Two “Merge PDFs” steps'],
  ])('%j: %s', (steps, names) => {
    const explanation = `${names} can't stand in one workflow. Remove one of them, and build another workflow for it.`;
    const problems = misplacedIn(workflow(steps as Steps));
    // One row per workflow and not one for each of the two steps, without a fix, and with a card
    // that repeats the explanation word for word.
    expect(problems.map(({ card, ...row }) => [row.explanation, row.fix, card?.consequence])).toEqual([
      [explanation, undefined, explanation],
    ]);
  });
});

it('keeps a workflow with an unknown step from running', () => {
  // No tool of the catalog answers to this step, so its title has to come from blockName.
  const unknown = { id: 'u', blockMethod: 'merge', blockName: 'Merge videos', parameterValues: {} };
  const result = checks({ ...facts({}), steps: [unknown] }, true);
  expect(hasRunBlockers(result)).toBe(true);
  expect(result.blockers).toMatchObject([{ id: 'unknown-step', title: 'Step 1 · Merge videos', stepIndex: 0 }]);
});

describe('the heading', () => {
  // Blockers are counted as fixes, with 'automatically' added for automatic runs. Without blockers
  // the choices get a request to check, where their number decides between 'this' and 'these'.
  it.each<[Changes, boolean, string]>([
    [{ steps: [] }, false, '1 fix before running'],
    [{ steps: [], destFolder: '' }, true, '2 fixes before running automatically'],
    [{ destInUseBy: 'Other' }, false, 'Check this before running'],
    [{ destInUseBy: 'Other', oversized: large('a.pdf') }, false, 'Check these before running'],
  ])('of %j, automatic: %s', (changes, auto, heading) => {
    expect(runChecklistHeading(checks(facts(changes), auto), auto)).toBe(heading);
  });
});
