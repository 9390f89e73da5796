/*
 * Checks how a list of run events becomes the record kept in the history, and the uncapped list
 * beside it. The cases build events with the helpers in testing/run-events, and detailOf stamps
 * them with a time and hands them to buildRunResultDetail with the source paths and steps. FILES
 * holds two sources, so in the merge cases index 2 lies past the sources and stands for the merged
 * document.
 */
import { expect, it } from 'vitest';
import { buildRunResultDetail, listFileResults } from './run-result-detail';
import type { NewEvent } from './testing/run-events';
import { at, declined, ended, failed, nothingToRedact, started, withTimes } from './testing/run-events';

/**
 * The capital here makes the merge cases depend on a comparison that ignores letter case.
 */
const MERGE = { block: { method: 'Merge' } };
const SPLIT = { block: { method: 'split' } };
const FILES = ['/in/a.pdf', 'C:\\in\\b 1.pdf'];

const detailOf = (events: NewEvent[], steps: object[] = [], sourceFiles = FILES) =>
  buildRunResultDetail(withTimes(events), { sourceFiles, steps });

it('records each document under the name that a retry finds it by, with what became of it', () => {
  // b.pdf starts but has no end or failure, so index 1 is missing from the results. Document 0
  // fails at step 0 and again at step 1, and the failure of step 0 is the one expected. For
  // document 2, the reason in its end event wins over the one from the declined step.
  const { fileResults, ...run } = detailOf([
    ...started('a.pdf', 'b.pdf', 'c.docx', 'd.pdf', 'e.pdf'),
    failed(0, { error: 'x'.repeat(301) }),
    failed(0, { ...at(0, 1), reasonId: 'damaged-file' }),
    declined(2),
    ended(3, { outputPaths: Array.from({ length: 12 }, (_, part) => `/out/d ${part}.png`) }),
    ended(0, { success: false, outputPaths: [] }),
    ended(2, { success: false, skipped: true, skipReason: 'No step took it', outputPaths: [] }),
    ended(4, { excluded: true, outputPaths: [] }),
  ]);
  expect(fileResults).toEqual([
    {
      fileIndex: 0,
      fileName: 'a.pdf',
      outcome: 'failed',
      outputPaths: [],
      failure: {
        stepIndex: 0,
        stepName: 'OCR',
        kind: 'cloud_api',
        reasonId: 'ostrel-failed',
        error: `${'x'.repeat(299)}…`,
      },
    },
    {
      fileIndex: 2,
      fileName: 'c.docx',
      outcome: 'skipped',
      outputPaths: [],
      skip: {
        stepIndex: 0,
        stepName: 'OCR',
        kind: 'unsupported_format',
        reasonId: 'format-not-supported',
        reason: 'No step took it',
      },
    },
    {
      fileIndex: 3,
      fileName: 'd.pdf',
      outcome: 'saved',
      outputPaths: [0, 1, 2, 3, 4].map((part) => `/out/d ${part}.png`),
      outputCount: 12,
    },
    { fileIndex: 4, fileName: 'e.pdf', outcome: 'excluded', outputPaths: [] },
  ]);
  // Twelve paths fit the run's limit of 20. The `in` checks make sure that the two counts are
  // absent as keys, not merely undefined.
  expect([run.outputPaths.length, 'outputCount' in run, 'fileResultsOmitted' in run]).toEqual([12, false, false]);
});

it('keeps problems before results when there are too many, and the true numbers', () => {
  const indices = Array.from({ length: 500 }, (_, i) => i);
  const broken = [7, 450, 460, 470, 499];
  const events = indices.map((i) => (broken.includes(i) ? ended(i, { success: false, outputPaths: [] }) : ended(i)));
  const detail = detailOf(events);
  const kept = detail.fileResults.map(({ fileIndex }) => fileIndex);
  // The five problems take five of the 100 places, and the first 95 saved documents take the
  // others. Those are 0 to 95 without 7, which is itself a problem, so the list begins with 96
  // unbroken indices.
  expect(kept).toEqual([...indices.slice(0, 96), 450, 460, 470, 499]);
  // 500 less 100 gives 400 omitted. The 495 saved documents have one path each, of which 20 are
  // kept.
  expect([detail.fileResultsOmitted, detail.outputPaths.length, detail.outputCount]).toEqual([400, 20, 495]);
  expect(listFileResults(withTimes(events))).toHaveLength(500);
});

it('names the documents that lack a word, unless nothing was found in them at all', () => {
  const lacks = (fileIndex: number, ...terms: string[]): NewEvent => ({
    type: 'runLog',
    message: '',
    notFound: { stepIndex: 0, fileIndex, fileName: `${fileIndex}.pdf`, terms },
  });
  // The word 'a' is reported twice for document 0 but listed once. Document 1 drops out because
  // nothing was found in it.
  const { missingWords } = detailOf([lacks(0, 'a'), lacks(0, 'a', 'b'), lacks(1, 'a'), nothingToRedact(1)]);
  expect(missingWords).toEqual([{ fileName: '0.pdf', words: ['a', 'b'] }]);
});

it('counts a step by its own word, and a merge by its events', () => {
  const merge = at(2, 1, 'Merge PDFs');
  // The step's own word of 4 succeeded beats the single stepCompleted event. Its 3 failed include
  // the document with nothing to redact, which moves to skipped and leaves 2.
  const { stepResults } = detailOf([
    { type: 'stepCompleted', ...at(0), outputBytes: 1 },
    failed(1),
    nothingToRedact(2),
    { type: 'batchStepCompleted', stepIndex: 0, stepName: 'OCR', succeededCount: 4, failedCount: 3 },
    { type: 'stepCompleted', ...merge, outputBytes: null },
  ]);
  expect(stepResults).toEqual([
    { stepIndex: 0, stepName: 'OCR', succeeded: 4, failed: 2, skipped: 1 },
    { stepIndex: 1, stepName: 'Merge PDFs', succeeded: 1, failed: 0, skipped: 0 },
  ]);
});

// The booleans show that one output file is not enough: a split among the steps makes the flag
// false, and so does a merge that saved nothing.
it.each<[string, NewEvent[], object[], boolean, string[]]>([
  ['merged', [ended(2, { fileName: 'merged.pdf' })], [MERGE], true, ['merged.pdf saved']],
  ['merged and split', [ended(2, { fileName: 'merged.pdf' })], [SPLIT, MERGE], false, ['merged.pdf saved']],
  ['with nothing to merge', [failed(2)], [MERGE], false, ['merged.pdf failed']],
  ['failed before it started', [failed(1)], [MERGE], false, ['b 1.pdf failed']],
  ['stopped', [...started('a.pdf', 'b.pdf'), ended(0)], [], false, ['a.pdf saved']],
])('a run that was %s', (_, events, steps, mergedToSingleFile, files) => {
  const detail = detailOf(events, steps);
  expect(detail.mergedToSingleFile).toBe(mergedToSingleFile);
  expect(detail.fileResults.map(({ fileName, outcome }) => `${fileName} ${outcome}`)).toEqual(files);
});

it('says that there was nothing to redact only of a document that was saved, and not when it failed later', () => {
  const reasons = (...events: NewEvent[]) =>
    detailOf(events, [MERGE]).fileResults.map(({ fileIndex, failure }) => [fileIndex, failure?.reasonId]);
  const later = failed(0, { reasonId: 'disk-full' });
  expect(reasons(nothingToRedact(0), ended(0, { success: false }))).toEqual([[0, 'nothing-to-redact']]);
  expect(reasons(nothingToRedact(0), later, ended(0, { success: false }))).toEqual([[0, 'disk-full']]);
  // The end of the merged document counts for source 0 too, so its reason is kept.
  expect(reasons(nothingToRedact(0), ended(2))).toEqual([
    [0, 'nothing-to-redact'],
    [2, undefined],
  ]);
  // Stopped on its way, and lost in a merge.
  expect(reasons(nothingToRedact(0), ended(1))).toEqual([[1, undefined]]);
  expect(reasons(nothingToRedact(0), failed(2))).toEqual([[2, 'ostrel-failed']]);
});
