/*
 * Builds small run results by hand and checks what the grouping makes of them: keys, order,
 * counts, headings and the offered retry. The helpers at the top fill in a whole result, so that a
 * test states only what matters to it. Nothing is mocked, so titles and action labels come from
 * the real reasons and the real catalogue of steps, and a change of wording there shows up here.
 * The second block of tests adds facts of the run, which decide the file names that a retry gets.
 */
import { describe, expect, it } from 'vitest';
import type { RunFileResult } from '../models/run-history';
import {
  groupRunFailures,
  leadingRunFailureGroup,
  reclassifiedFailures,
  runProblemCounts,
  runProblemHeading,
} from './failure-groups';
import type { RunReasonId } from './run-reasons';

/**
 * Shared by the whole file, so default names don't repeat. `fileIndex` is read before the
 * increment: the third result built has index 2 and the name `2.pdf`.
 */
let next = 0;
const file = (more: Partial<RunFileResult>): RunFileResult => ({
  fileIndex: next,
  fileName: `${next++}.pdf`,
  outcome: 'saved',
  outputPaths: [],
  ...more,
});
/**
 * Without a reason id the property is absent, not undefined, and the grouping falls back to the
 * general reason. The spread is shallow: a `failure` in `more` replaces this one as a whole.
 */
const failed = (reasonId?: RunReasonId, more: Partial<RunFileResult> = {}) =>
  file({
    outcome: 'failed',
    failure: { stepIndex: 1, stepName: 'OCR', kind: 'cloud_api', ...(reasonId && { reasonId }), error: 'Password?' },
    ...more,
  });
/**
 * It has no kind either, so without an id the reason is the one that `reasonForSkip` gives for an
 * unknown kind. The empty sentence leaves the file without a `detail`.
 */
const skipped = (reasonId?: RunReasonId) =>
  file({ outcome: 'skipped', skip: { ...(reasonId && { reasonId }), reason: '' } });

const keysOf = (...files: RunFileResult[]) => groupRunFailures(files).map(({ key }) => key);

describe('problem files', () => {
  it('are grouped by their reason, with its words and its fix', () => {
    const a = failed('password-protected');
    const b = failed('password-protected');
    // The saved and the excluded file are no problems and drop out. Step index 1 turns into step
    // number 2 in the fix.
    expect(groupRunFailures([a, file({}), b, file({ outcome: 'excluded' })])).toEqual([
      {
        key: 'failed:password-protected',
        outcome: 'failed',
        kind: 'cloud_api',
        reasonId: 'password-protected',
        title: 'Files are password protected',
        actionLabel: 'Add Unprotect PDF',
        fix: { kind: 'add-step', label: 'Add Unprotect PDF', blockName: 'Unprotect PDF', beforeStepNumber: 2 },
        informational: false,
        files: [a, b].map(({ fileName }) => ({ fileName, stepIndex: 1, stepName: 'OCR', detail: 'Password?' })),
      },
    ]);
  });

  it('read as the general reason when none was recorded', () => {
    const bare = file({ outcome: 'failed' });
    const skip = skipped();
    // The first two share the fallback reason and so one group. Its kind is that of its first
    // document, `unrecorded`, although the second one has `cloud_api`.
    expect(groupRunFailures([bare, failed(), skip])).toMatchObject([
      { key: 'failed:ostrel-failed', kind: 'unrecorded', files: [{ fileName: bare.fileName }, {}] },
      { key: 'skipped:format-not-supported:PDF', kind: 'unrecorded', files: [{ fileName: skip.fileName }] },
    ]);
    expect(groupRunFailures([file({ outcome: 'failed' })])[0]?.files[0]).not.toHaveProperty('stepIndex');
    expect([groupRunFailures(undefined), leadingRunFailureGroup([])]).toEqual([[], null]);
  });

  it('stand apart where the service said different things of them', () => {
    const refused = (serviceSentence: string): RunFileResult => {
      const result = failed('ostrel-failed');
      return { ...result, ...(result.failure && { failure: { ...result.failure, serviceSentence } }) };
    };
    // One reason makes three groups here, because the sentence is part of the key. The two single
    // ones tie on size, outcome and reason, so the stable sort leaves them in the order in which
    // they were met.
    const groups = groupRunFailures([refused('No page 2.'), refused('No page 3.'), refused('No page 2.'), failed()]);
    expect(
      groups.map(({ serviceSentence, files, actionLabel }) => [serviceSentence, files.length, actionLabel]),
    ).toEqual([
      ['No page 2.', 2, 'Check step 2'],
      ['No page 3.', 1, 'Check step 2'],
      [undefined, 1, 'Retry this one'],
    ]);
  });

  it('stand apart where a step could open none of several formats', () => {
    const of = (fileName: string): RunFileResult => ({
      ...skipped('format-not-supported'),
      fileName,
      skip: { reason: '', stepIndex: 0, stepName: 'Optimize PDF' },
    });
    // The format label is part of the key, and `.docx` and `.DOCX` have the same one. The advice
    // names a converter only because the declining step takes PDF.
    const groups = groupRunFailures([of('a.docx'), of('photo.png'), of('b.DOCX')]);
    expect(groups.map(({ title, files, actionLabel }) => [title, files.length, actionLabel])).toEqual([
      ["Skipped: step 1 can't open Word files", 2, 'Add "Word, Excel or PowerPoint to PDF" first'],
      ["Skipped: step 1 can't open image files", 1, 'Add "Image to PDF" first'],
    ]);
  });

  it('come in a total order', () => {
    const later = 'from-the-future' as RunReasonId;
    // Size comes first, then failures before skips, then the place in the catalogue. An id that
    // the catalogue lacks sorts behind the known ones, and it counts as failed even though the
    // document was recorded as skipped.
    expect(
      keysOf(skipped(later), skipped(), failed('file-in-use'), failed('damaged-file'), failed('file-in-use')),
    ).toEqual(['failed:file-in-use', 'failed:damaged-file', `failed:${later}`, 'skipped:format-not-supported:PDF']);
    // Two skips outrank one failure by size, yet the leading group below is still the failure.
    expect(keysOf(failed('damaged-file'), skipped(), skipped())[0]).toBe('skipped:format-not-supported:PDF');
    expect(leadingRunFailureGroup([failed('damaged-file'), skipped(), skipped()])?.reasonId).toBe('damaged-file');
  });

  it('count as skipped when their reason says so, whatever was recorded', () => {
    const files = [failed('nothing-to-redact'), failed('damaged-file'), failed('format-not-supported'), skipped()];
    // Three of the four are skips by their reason, although only one was recorded so. The
    // correction below looks at recorded failures alone and counts the informational one apart,
    // which leaves 1 and 1.
    expect(runProblemCounts(files)).toEqual({ failed: 1, skipped: 3, informational: 1 });
    expect(reclassifiedFailures(files)).toEqual({ informational: 1, skipped: 1 });
    expect(groupRunFailures([failed('nothing-to-redact')])).toMatchObject([
      { key: 'skipped:nothing-to-redact', informational: true },
    ]);
  });

  it.each([
    [[], ''],
    [[failed()], 'Failed files (1)'],
    [[skipped(), skipped()], 'Skipped files (2)'],
    [[skipped(), failed()], 'Failed and skipped files (2)'],
  ])('%# are headed "%s"', (files, heading) => {
    expect(runProblemHeading(groupRunFailures(files))).toBe(heading);
  });
});

describe('a group’s retry', () => {
  const run = { filesProcessed: 3, sourceFolder: 'C:\\Scans\\', destFolder: '/home/me/Done' };
  // The indexes are fixed because the shared counter could reach `filesProcessed`, and then these
  // would pass for merged documents.
  const timeouts = ['a.pdf', 'b.pdf'].map((fileName, fileIndex) => failed('ostrel-timeout', { fileIndex, fileName }));
  // Index 3 in a run of 3 files, numbered 0 to 2, marks the result of a merge.
  const merge = failed('ostrel-timeout', { fileIndex: 3, fileName: 'merged.pdf' });
  const unfinishedFiles = { fileNames: ['a.pdf', 'b.pdf', 'c.pdf'], count: 3 };

  it.each([
    ['runs exactly its documents', timeouts, run, 'Retry these 2', ['a.pdf', 'b.pdf']],
    ['counts one', timeouts.slice(1), run, 'Retry this one', ['b.pdf']],
    [
      'runs what is left, since no folder has a merged.pdf',
      [merge],
      { ...run, unfinishedFiles },
      'Retry these 3',
      unfinishedFiles.fileNames,
    ],
  ])('%s', (_, files, of, label, fileNames) => {
    const fix = { kind: 'run-the-rest', label, fileNames };
    // A partial match, since the fix also carries the run's source folder.
    expect(groupRunFailures(files, of)).toMatchObject([{ actionLabel: label, fix }]);
  });

  it('isn’t offered with nothing to run', () => {
    // Without `unfinishedFiles` a merged document has no names to fall back on, so both the fix
    // and its label are left out.
    expect(groupRunFailures([merge], run)[0]).not.toHaveProperty('fix');
  });

  it('stands under a title that names the run’s own folder', () => {
    expect(groupRunFailures([failed('folder-not-writable')], run)[0]?.title).toBe('Not allowed to save in Done');
  });
});
