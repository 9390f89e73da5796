/*
 * Pins down title, body, tone and buttons of the banner for runs that ended in different ways, and
 * the label that counts saved files. `bannerOf` makes a summary from a total and a short tuple of
 * counts, lays the options of the case over it and describes it at once, so the big table holds
 * finished banners beside the parts expected of them. `failures` and `skips` make up the
 * documents' results, which `withSentence` and `atFirstStep` then vary.
 */
import type { RunFileResult, RunReasonId, RunSummary } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import type { RunBannerView } from './run-banner';
import { describeRunBanner, savedFilesLabel } from './run-banner';
import type { RunBannerInput } from './run-banner-input';

/**
 * Counts left out are zero, so [28, 0, 2] means 28 saved, none failed and 2 skipped. They need not
 * add up to the total: [12] of 30 describes a run that never came to the other 18.
 */
type Counts = readonly [saved: number, failed?: number, skipped?: number, excluded?: number];

/**
 * The phase follows from the counts. One failure is enough for 'failed', even with 27 of 30 saved,
 * and so is having saved nothing; skips and exclusions alone give 'completedWithIssues'. Cases
 * that need another phase pass it to `bannerOf`.
 */
const summaryOf = (totalFiles: number, [saved, failed = 0, skipped = 0, excluded = 0]: Counts): RunSummary => ({
  phase: failed > 0 || saved === 0 ? 'failed' : skipped + excluded > 0 ? 'completedWithIssues' : 'completed',
  totalFiles,
  succeededFiles: saved,
  failedFiles: failed,
  skippedFiles: skipped,
  excludedFiles: excluded,
  lastRunAt: '',
  outputFolder: '/home/me/Processed',
});

/**
 * A `stepIndex` of 1 is the "step 2" of the expected texts. `from` moves the document indexes:
 * failures(2, 'damaged-file', 3) makes documents 3 and 4, to follow three others. In a merge of
 * five, whose documents are 0 to 4, index 5 stands for the merged document. Without a `reasonId`
 * the property is left out altogether.
 */
const failures = (count: number, reasonId?: RunReasonId, from = 0): RunFileResult[] =>
  Array.from({ length: count }, (_, i) => ({
    fileIndex: from + i,
    fileName: `${from + i}.pdf`,
    outcome: 'failed',
    outputPaths: [],
    failure: { stepIndex: 1, stepName: 'OCR', kind: 'cloud_api', ...(reasonId && { reasonId }), error: '' },
  }));
/**
 * Skips are recorded under `skip` and have no failure. Their reason can stay blank, since no case
 * here expects it in the banner.
 */
const skips = (count: number): RunFileResult[] =>
  Array.from({ length: count }, (_, fileIndex) => ({
    fileIndex,
    fileName: `${fileIndex}.docx`,
    outcome: 'skipped',
    outputPaths: [],
    skip: { stepIndex: 1, reason: '' },
  }));

/**
 * `phase` is taken out because it belongs in the summary, where it replaces the one derived from
 * the counts. Everything else goes on the input itself and can override `singleFile` and
 * `firstManualRun`. The latter is true by default, so a row expecting no offer of automation shows
 * that the outcome of the run prevented it.
 */
const bannerOf = (total: number, counts: Counts, { phase, ...more }: Partial<RunBannerInput & RunSummary> = {}) =>
  describeRunBanner({
    summary: { ...summaryOf(total, counts), ...(phase && { phase }) },
    singleFile: false,
    firstManualRun: true,
    ...more,
  });

/**
 * A finding and then the advice. When `changedSince` is given, the finding stays and the advice
 * gives way to that sentence.
 */
const PROTECTED = "Step 2 can't change protected files. Add Unprotect PDF first, with their password.";
/**
 * The new step goes before the one that failed, so this is the failures' `stepIndex` of 1 counted
 * from one.
 */
const addUnprotect = {
  kind: 'add-step',
  label: 'Add Unprotect PDF',
  blockName: 'Unprotect PDF',
  beforeStepNumber: 2,
};
const SENTENCE = 'There is no page 2; the document has 1.';
/**
 * Copies the result and its failure, and leaves a result without a failure as it is. Used on
 * failures without a `reasonId`, where the sentence becomes the whole body.
 */
const withSentence = (result: RunFileResult): RunFileResult => ({
  ...result,
  ...(result.failure && { failure: { ...result.failure, serviceSentence: SENTENCE } }),
});
/**
 * Makes failures that differ in their step from the others. With three at step 2 and two at step
 * 1, the title can no longer name a step and ends at "All 5 documents failed."
 */
const atFirstStep = (result: RunFileResult): RunFileResult => ({
  ...result,
  ...(result.failure && { failure: { ...result.failure, stepIndex: 0 } }),
});
/**
 * One action under several labels. Its number covers failed documents as well as those not
 * reached, but not skipped or excluded ones: with 1 failed, 4 skipped and 1 excluded of 30, it is
 * 30 - 4 - 1 = 25.
 */
const retry = (label: string) => ({ kind: 'run-the-rest', label });
const details = (label: string) => ({ kind: 'see-details', label });

// Documents with nothing to redact count as processed although they are recorded as failed: 26
// saved and 4 of those make "30 documents processed", and one saved, one of those and one skipped
// make "2 of 3". A failed merge has a single result but concerns all its documents, so the retry
// label says 5 files. If the merged document had nothing to redact, just the one damaged source of
// the five counts as failed.
it.each<[string, RunBannerView | undefined, Partial<Record<keyof RunBannerView, unknown>>]>([
  [
    'a word that one of several documents lacks',
    bannerOf(3, [3], { missingWords: [{ fileName: 'b.pdf', words: ['Falcon', 'Ellison'] }] }),
    {
      tone: 'warning',
      title: '3 documents processed · Saved to Processed',
      body: 'Not found: “Falcon”, “Ellison” in b.pdf. Check before you share them.',
      secondary: details('See which files'),
      offerAutomation: false,
    },
  ],
  [
    'a clean run',
    bannerOf(30, [30]),
    {
      tone: 'success',
      title: '30 documents processed · Saved to Processed',
      body: '',
      open: 'folder',
      openLabel: 'Open folder',
      offerAutomation: true,
    },
  ],
  ['one document', bannerOf(1, [1]), { title: '1 document processed · Saved to Processed' }],
  [
    'a merge',
    bannerOf(5, [5], { singleFile: true }),
    { title: '5 documents merged into 1 PDF · Saved to Processed', open: 'file', openLabel: 'Open merged PDF' },
  ],
  ['a merge without a result', bannerOf(1, [0, 1], { singleFile: true }), { open: 'folder', openLabel: '' }],
  [
    'failures without their reasons',
    bannerOf(30, [27, 3], { fileResults: [] }),
    {
      tone: 'warning',
      title: '27 of 30 documents processed. 3 failed.',
      body: '',
      fix: undefined,
      secondary: details('See details'),
      offerAutomation: false,
    },
  ],
  [
    'some failures',
    bannerOf(30, [27, 3], { fileResults: failures(3, 'password-protected') }),
    { body: PROTECTED, fix: addUnprotect, secondary: details('See details') },
  ],
  [
    'some failures that a changed workflow may take',
    bannerOf(30, [27, 3], { fileResults: failures(3, 'password-protected'), changedSince: 'Mended.' }),
    { body: "Step 2 can't change protected files. Mended.", fix: retry('Retry the 3 files') },
  ],
  [
    'some failures that were bad luck',
    bannerOf(30, [27, 3], { fileResults: failures(3, 'ostrel-timeout') }),
    { fix: retry('Retry the 3 files') },
  ],
  [
    'a refusal that only the service can explain',
    bannerOf(30, [27, 3], { fileResults: failures(3).map(withSentence) }),
    { body: SENTENCE, fix: { kind: 'open-setting', label: 'Check step 2', stepNumber: 2 } },
  ],
  [
    'nothing but failures',
    bannerOf(30, [0, 30], { fileResults: failures(30, 'password-protected') }),
    {
      tone: 'error',
      title: 'Nothing was saved. All 30 documents failed at step 2.',
      fix: addUnprotect,
    },
  ],
  [
    'failures for different reasons, at different steps',
    bannerOf(5, [0, 5], {
      fileResults: [...failures(3, 'password-protected'), ...failures(2, 'damaged-file', 3).map(atFirstStep)],
    }),
    {
      title: 'Nothing was saved. All 5 documents failed.',
      body: `${PROTECTED} Some failed for other reasons.`,
      fix: addUnprotect,
    },
  ],
  [
    'nothing but one failure',
    bannerOf(1, [0, 1], { fileResults: failures(1, 'wrong-password') }),
    { title: 'Nothing was saved. The document failed at step 2.' },
  ],
  [
    'a failed merge, which is one failure of all documents',
    bannerOf(5, [0, 5], { fileResults: failures(1, 'ostrel-timeout', 5) }),
    { title: 'Nothing was saved. All 5 documents failed at step 2.', fix: retry('Retry the 5 files') },
  ],
  [
    'skips',
    bannerOf(30, [28, 0, 2], { fileResults: skips(2) }),
    {
      tone: 'warning',
      title: '28 of 30 documents processed. 2 skipped.',
      fix: { kind: 'show-in-folder', label: 'Show in folder' },
      secondary: details('See which files'),
    },
  ],
  ['exclusions', bannerOf(30, [29, 0, 0, 1]), { tone: 'warning', title: '29 of 30 documents processed.' }],
  [
    'failures before more skips',
    bannerOf(30, [20, 2, 8], { fileResults: [...skips(8), ...failures(2, 'damaged-file')] }),
    { body: "The file couldn't be opened. It may be corrupted or saved with the wrong extension." },
  ],
  [
    'nothing to redact in some',
    bannerOf(30, [26, 4], { fileResults: failures(4, 'nothing-to-redact') }),
    {
      tone: 'warning',
      title: '30 documents processed. 4 had nothing to redact.',
      fix: { kind: 'open-setting', label: 'Check what step 2 looks for', stepNumber: 2 },
      secondary: details('See which files'),
    },
  ],
  [
    'nothing to redact beside a skip',
    bannerOf(3, [1, 1, 1], { fileResults: [...failures(1, 'nothing-to-redact'), ...skips(1)] }),
    { title: '2 of 3 documents processed. 1 skipped.' },
  ],
  [
    'nothing to redact in the merged document',
    bannerOf(5, [0, 5], { fileResults: [...failures(1, 'damaged-file'), ...failures(1, 'nothing-to-redact', 5)] }),
    { title: '4 of 5 documents processed. 1 failed.', openLabel: 'Open folder' },
  ],
  [
    'a document that has gone',
    bannerOf(2, [1, 1], { fileResults: failures(1, 'file-missing'), sourceFolder: '/home/me/Scans' }),
    { body: 'It was no longer in Scans when its turn came.', fix: undefined },
  ],
  [
    'a run that somebody stopped',
    bannerOf(30, [12], { phase: 'cancelled' }),
    {
      tone: 'neutral',
      title: 'You stopped the run. 12 of 30 documents were processed.',
      body: "The other 18 weren't touched. Results so far are in Processed.",
      fix: retry('Run the other 18'),
    },
  ],
  [
    'a stopped run with documents that need no second go',
    bannerOf(30, [0, 1, 4, 1], { phase: 'cancelled' }),
    { body: "The other 25 weren't touched.", fix: retry('Run the other 25') },
  ],
  ['a run stopped at its end', bannerOf(3, [3], { phase: 'cancelled' }), { body: '', fix: undefined }],
  [
    'no credits',
    bannerOf(30, [18], { stop: 'out-of-credits' }),
    {
      tone: 'error',
      title: "The run stopped after 18 documents. You're out of credits.",
      body: "The other 12 weren't processed. Add credits, then run the rest.",
      fix: { kind: 'add-credits', label: 'Add credits' },
      secondary: retry('Run the other 12'),
    },
  ],
  [
    'no connection, whoever stopped the run',
    bannerOf(30, [8], { stop: 'offline', phase: 'cancelled' }),
    {
      title: 'The connection to Ostrel was lost after 8 of 30 documents.',
      fix: retry('Run the other 22'),
      secondary: undefined,
    },
  ],
  [
    'a crash after the last document',
    bannerOf(3, [3], { stop: 'crashed' }),
    { fix: undefined, secondary: { kind: 'export-diagnostics', label: 'Export diagnostics' } },
  ],
])('tells of %s', (_, banner, view) => {
  // The banner is spread on both sides, so fields that a row doesn't name are compared with
  // themselves and pass. A field named with undefined must be unset. A missing banner still fails,
  // because the expected side is an object even then.
  expect(banner).toEqual({ ...banner, ...view });
});

it('says nothing before the run has ended', () => {
  // All three documents are saved in the first case, so it is the phase and not the counts that
  // keeps the banner away.
  expect([bannerOf(3, [3], { phase: 'running' }), bannerOf(3, [0], { phase: 'idle' })]).toEqual([undefined, undefined]);
});

it('counts the files that a run has saved, not the documents that went in', () => {
  // Borrows a failed result and gives it paths. Its outcome stays 'failed', so the label has to go
  // by the files and not by the outcome.
  const result = (...names: string[]): RunFileResult => ({ ...failures(1)[0]!, outputPaths: names });
  // Lists 5 paths but reports 12 files; the count has to win over the length of the list.
  const split: RunFileResult = { ...result('1', '2', '3', '4', '5'), outputCount: 12 };
  // The last run adds up to 12 + 1 + 0 = 13. The first two saved no file and get no label, rather
  // than one that says zero.
  const runs = [[], failures(2), [result('merged.pdf')], [split, result('a.pdf'), ...failures(1)]];
  expect(runs.map(savedFilesLabel)).toEqual([undefined, undefined, '1 file saved', '13 files saved']);
});
