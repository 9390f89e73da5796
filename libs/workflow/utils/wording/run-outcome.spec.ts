/*
 * Plays workflows through the run fixture with a replaced cloud, and checks that the banner, the
 * history, the list of leftovers and the files to retry agree about each run. Most cases go
 * through tell, which derives all four from the same events and returns them as a row of texts to
 * compare. The last cases use a data file with five rows and also run the rest, to see that the
 * two runs together make every document. The cloud sits on the shared fixture host, so it has to
 * be replaced before the run starts.
 */
import { writeFileSync } from 'node:fs';
import type { RunHistoryEntry } from '@orvend/core-utils';
import {
  leftoversOf,
  unfinishedFilesFrom,
  buildRunResultDetail,
  groupRunFailures,
  RunDigest,
  unfinishedRunFileNames,
} from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { reduceRunEvent, startedRunState } from '../run-state';
import type { Steps } from '../runner/testing/run-fixture';
import { useRunFixture, workflow } from '../runner/testing/run-fixture';
import { describeRunBanner } from './run-banner';
import { recordedRun } from './run-banner-input';

const fixture = useRunFixture();
/**
 * tell answers the search with no text boxes, so the redaction finds nothing to black out. It
 * takes two places: with a merge in front, the redaction is step 3, and a merge behind it is step
 * 3 as well.
 */
const REDACT: Steps = [['extract-text-bounding-boxes', { texts: 'paid' }], 'redact-pdf'];
const PDFS = ['a.pdf', 'b.pdf', 'c.pdf'];

/**
 * With neither of these set, a call fails only if "broken" is in the history of its step.
 */
interface Trouble {
  /** What the cloud is asked for when the person presses Stop. */
  readonly stopAt?: string;
  /** A method that the cloud can't do today. */
  readonly failing?: string;
}

/** Everything that a real run says of itself afterwards, which has to fit together. */
async function tell(steps: Steps, names: string[], { stopAt, failing }: Trouble = {}) {
  const cancelToken = { cancelled: false };
  // Kept before the replacement below, which passes other calls on to it. Read from the host at
  // that time, it would call itself.
  const { cloud } = fixture.host;
  fixture.host.cloud = async (step) => {
    // The call that triggers the stop is still answered as usual, yet its document counts as left:
    // a stop at "ocr(b)" leaves b and c.
    if (step.history === stopAt) cancelToken.cancelled = true;
    // The history of a merge names its inputs, as in "merge(ocr(a)+ocr(b)+ocr(c))", so one broken
    // file makes the whole merge fail.
    if (step.history.includes('broken') || step.method === failing) return { status: 500, ok: false };
    return step.method.endsWith('bounding-boxes') ? { textBoxes: [] } : cloud(step);
  };
  const { events } = await fixture.run(steps, names, { cancelToken, executionMode: 'cloud' });
  const sourceFiles = names.map((name) => fixture.at('in', name));
  const detail = buildRunResultDetail(events, { sourceFiles, steps: workflow(steps) });
  const started = {
    stepCount: steps.length,
    fileCount: names.length,
    firstStepName: '',
    sourceFolder: '',
    outputFolder: '',
    startedAt: '',
  };
  // The summary is folded from the same events that the detail is built from, so the banner can't
  // be fed from two different runs.
  const { summary } = events.reduce(reduceRunEvent, startedRunState(started));
  const left = unfinishedRunFileNames(events, sourceFiles);
  const { fileResults } = detail;
  const banner =
    summary &&
    describeRunBanner({
      summary,
      singleFile: detail.mergedToSingleFile,
      firstManualRun: false,
      fileResults,
    });
  const run = { filesProcessed: names.length, ...(left.length > 0 && { unfinishedFiles: unfinishedFilesFrom(left) }) };
  // History is compared only for runs that left something over; a clean run skips this check.
  if (summary && left.length > 0) {
    const { succeededFiles: succeeded, failedFiles: failed, skippedFiles: skipped } = summary;
    // Holds just the fields filled in here, and the cast hides that from the type check. If
    // recordedRun comes to read another one, it gets undefined until it is added to this row.
    const row = { ...run, fileResults, succeeded, failed, skipped, destFolder: '' } as unknown as RunHistoryEntry;
    // History tells the same of the run as the builder did at its end.
    expect(describeRunBanner(recordedRun(row))?.title).toBe(banner?.title);
  }
  // Collects what the failures themselves offer to retry. After a stop nothing has failed, so this
  // is empty although files are left.
  const retried = groupRunFailures(fileResults, run).flatMap(({ fix }) =>
    fix?.kind === 'run-the-rest' ? (fix.fileNames ?? []) : [],
  );
  // The order that the table below expects: title, label of the fix, files left, files to retry.
  // Names are joined by spaces, so the names in the cases shouldn't contain any.
  return [banner?.title, banner?.fix?.label, left.join(' '), retried.join(' ')];
}

// The third and fourth texts differ after a stop, where files are left but none is to be retried.
// A case without trouble leaves out the last entry.
it.each<[what: string, Steps, names: string[], told: (string | undefined)[], trouble?: Trouble]>([
  ['a clean run', ['ocr-pdf'], PDFS, ['3 documents processed', undefined, '', '']],
  [
    'a failure beside a skip',
    ['ocr-pdf'],
    ['a.pdf', 'broken.pdf', 'c.docx'],
    ['1 of 3 documents processed. 1 failed.', 'Retry this file', 'broken.pdf', 'broken.pdf'],
  ],
  [
    'a failure before a merge',
    ['ocr-pdf', 'merge-pdfs'],
    ['a.pdf', 'broken.pdf', 'c.pdf'],
    ['2 of 3 documents processed. 1 failed.', 'Retry this file', 'broken.pdf', 'broken.pdf'],
  ],
  [
    'a failed merge',
    ['merge-pdfs'],
    ['a.pdf', 'broken.pdf', 'c.docx'],
    [
      'Nothing was saved. All 3 documents failed at step 1.',
      'Retry the 2 files',
      'a.pdf broken.pdf',
      'a.pdf broken.pdf',
    ],
  ],
  [
    'nothing to merge',
    ['merge-pdfs'],
    ['a.docx'],
    ['0 of 1 documents processed. 1 skipped.', 'Add "Word, Excel or PowerPoint to PDF" first', '', ''],
  ],
  [
    'nothing to redact after a merge',
    ['merge-pdfs', ...REDACT],
    PDFS,
    ['3 documents processed. 3 had nothing to redact.', 'Check what step 3 looks for', '', ''],
  ],
  [
    'nothing to redact before a merge',
    [...REDACT, 'merge-pdfs'],
    PDFS,
    ['3 documents processed. 3 had nothing to redact.', 'Check what step 2 looks for', '', ''],
  ],
  [
    'nothing to redact before a failed merge',
    [...REDACT, 'merge-pdfs'],
    PDFS,
    [
      'Nothing was saved. All 3 documents failed at step 3.',
      'Retry the 3 files',
      'a.pdf b.pdf c.pdf',
      'a.pdf b.pdf c.pdf',
    ],
    { failing: 'merge' },
  ],
  [
    'a stop',
    ['ocr-pdf'],
    PDFS,
    ['You stopped the run. 1 of 3 documents were processed.', 'Run the other 2', 'b.pdf c.pdf', ''],
    { stopAt: 'ocr(b)' },
  ],
  [
    'a stop after nothing to redact',
    [...REDACT, 'ocr-pdf'],
    PDFS,
    ['You stopped the run. 1 of 3 documents were processed.', 'Run the other 2', 'b.pdf c.pdf', ''],
    { stopAt: 'ocr(b)' },
  ],
  [
    'a stop during a merge',
    ['ocr-pdf', 'merge-pdfs'],
    PDFS,
    ['You stopped the run. 0 of 3 documents were processed.', 'Run the other 3', 'a.pdf b.pdf c.pdf', ''],
    { stopAt: 'merge(ocr(a)+ocr(b)+ocr(c))' },
  ],
])('%s', async (_, steps, names, told, trouble) => {
  // A missing trouble arrives as undefined, for which tell falls back to its empty default.
  expect(await tell(steps, names, trouble)).toEqual(told);
});

// One template and two rows count as two documents. Row b has no code for the password, so it
// fails, and the fix leads to the data file rather than to a retry; hence the last text is empty.
it('data rows, of which one lacks a value', async () => {
  const dataSourcePath = fixture.at('rows.json');
  writeFileSync(dataSourcePath, JSON.stringify([{ name: 'a', code: 'x' }, { name: 'b' }]));
  const steps: Steps = [
    ['import-data', { dataSourcePath, namingTemplate: '{{name}}' }],
    ['protect-pdf', { ownerPassword: '{{code}}' }],
  ];
  // The template stays, since the row can be made once it has its value.
  const told = ['1 of 2 documents processed. 1 failed.', 'Open the data file', 'template.pdf', ''];
  expect(await tell(steps, ['template.pdf'])).toEqual(told);
});

// The numbers at the end are the rows left over, counted from 0 without the header: 2, 3 and 4 are
// c, d and e.
it.each([
  ['a stop', 'You stopped the run. 2 of 5 documents were processed.', 'Run the other 3', [2, 3, 4]],
  ['an outage', '2 of 5 documents processed. 3 failed.', 'Retry the 3 files', [2, 3, 4]],
  ['one failure', '4 of 5 documents processed. 1 failed.', 'Retry this file', [2]],
])('%s among data rows, and the run of the rest', async (trouble, title, label, left) => {
  const dataSourcePath = fixture.at('rows.csv');
  writeFileSync(dataSourcePath, 'name\na\nb\nc\nd\ne\n');
  const steps: Steps = [['import-data', { dataSourcePath, namingTemplate: '{{name}}' }], 'ocr-pdf'];
  const { cloud } = fixture.host;
  const cancelToken = { cancelled: false };
  // Each row makes one OCR call, so the third call belongs to row c, at index 2.
  let calls = 0;
  fixture.host.cloud = (step) => {
    calls++;
    if (trouble === 'a stop' && calls === 3) cancelToken.cancelled = true;
    // An outage fails calls 3, 4 and 5 and leaves two of five documents; one failure hits call 3
    // alone and leaves four. A stop fails no call.
    const fails = trouble === 'an outage' ? calls >= 3 : trouble === 'one failure' && calls === 3;
    return fails ? { status: 500, ok: false } : cloud(step);
  };
  const { events } = await fixture.run(steps, ['template.pdf'], { cancelToken, executionMode: 'cloud' });
  // The file count is 1, for the one template, while the banner still has to speak of 5 documents.
  const started = { stepCount: 2, fileCount: 1, firstStepName: '', sourceFolder: '', outputFolder: '', startedAt: '' };
  const { summary } = events.reduce(reduceRunEvent, startedRunState(started));
  const { fileResults } = buildRunResultDetail(events, { sourceFiles: ['/in/template.pdf'], steps: workflow(steps) });
  const banner = describeRunBanner({ summary: summary!, singleFile: false, firstManualRun: false, fileResults });
  expect([banner?.title, banner?.fix?.label]).toEqual([title, label]);

  // The rows tell which documents are missing; the file list can name just the template that they
  // all share.
  const { dataRows } = leftoversOf(RunDigest.of(events), ['/in/template.pdf']);
  expect([dataRows?.rows, unfinishedRunFileNames(events, ['/in/template.pdf'])]).toEqual([left, ['template.pdf']]);
  // The usual cloud has to be back before the second run. The counter would go on from the first
  // one, and in an outage every further call would fail again.
  fixture.host.cloud = cloud;
  await fixture.run(steps, ['template.pdf'], { dataRows: dataRows?.rows, executionMode: 'cloud' });
  // Both runs write to the same folder. A row that was left out would be missing here, and one
  // made again under another name would add a sixth file.
  expect(Object.keys(fixture.contentOf('out'))).toEqual(['a.pdf', 'b.pdf', 'c.pdf', 'd.pdf', 'e.pdf']);
});
