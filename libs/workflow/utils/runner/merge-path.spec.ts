/*
 * Runs whole workflows with a merge or a data file through a fixture whose engine and cloud are
 * fakes. A fake result contains the history of its document, so that
 * "merge(flatten(a)+flatten(b))" tells which steps ran, on what and in which order. Tests replace
 * parts of the fixture's host to provoke failures, start a run, and then compare its events, its
 * counts and the contents of the output folder.
 */
import { rmSync, truncateSync, writeFileSync } from 'node:fs';
import type { PdfProblem } from '@orvend/bridge-contract';
import { unfinishedRunFileNames } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import type { Steps } from './testing/run-fixture';
import { only, useRunFixture } from './testing/run-fixture';

const fixture = useRunFixture();
const MERGE = 'merge-pdfs';

describe('merging', () => {
  // A row holds the steps, the source names, the expected output, the counts and the failures. The
  // counts begin with succeeded, failed and declined documents, and sources that were merged are
  // counted one by one: five merged files give [5, 0, 0, 0] although there is one result. When a
  // later step fails or declines the merged document, both of its sources count as failed or
  // declined.
  it.each<[string, Steps, string[], Record<string, string>, number[], string[]]>([
    [
      'by name',
      [MERGE],
      ['C.pdf', 'a.pdf', 'file10.pdf', 'B.pdf', 'file2.pdf'],
      { 'merged.pdf': 'merge(a+B+C+file10+file2)' },
      [5, 0, 0, 0],
      [],
    ],
    [
      'by number',
      [[MERGE, { mergeOrder: 'natural' }]],
      ['f10.pdf', 'f2.pdf'],
      { 'merged.pdf': 'merge(f2+f10)' },
      [2, 0, 0, 0],
      [],
    ],
    [
      'backwards',
      [[MERGE, { mergeOrder: 'desc' }]],
      ['Report (2022).pdf', 'Report.pdf', 'Report (2023).pdf', 'a.pdf'],
      { 'merged.pdf': 'merge(Report (2023)+Report (2022)+Report+a)' },
      [4, 0, 0, 0],
      [],
    ],
    [
      'between other steps',
      ['flatten-pdf', MERGE, 'ocr-pdf'],
      ['a.pdf', 'b.pdf'],
      { 'merged.pdf': 'ocr(merge(flatten(a)+flatten(b)))' },
      [2, 0, 0, 0],
      [],
    ],
    ['what can be merged', [MERGE], ['a.pdf', 'n.docx', 'odd.xyz'], { 'merged.pdf': 'merge(a+odd)' }, [2, 0, 1, 0], []],
    [
      'what is left',
      ['flatten-pdf', MERGE],
      ['a.pdf', 'bad.pdf', 'c.pdf', 'n.docx'],
      { 'merged.pdf': 'merge(flatten(a)+flatten(c))' },
      [2, 1, 1, 0],
      ['cloud_api ostrel-failed'],
    ],
    ['nothing that fits', [MERGE], ['a.docx', 'b.xlsx'], {}, [0, 0, 2, 0], ['input_unusable step-refused']],
    ['nothing that is left', ['flatten-pdf', MERGE], ['bad.pdf'], {}, [0, 1, 0, 0], ['cloud_api ostrel-failed']],
    [
      'for a step that fails',
      [MERGE, ['rotate-pdf', { amount: 'x' }]],
      ['a.pdf', 'b.pdf'],
      {},
      [0, 2, 0, 0],
      ['config_invalid step-refused'],
    ],
    ['for a step that declines', [MERGE, 'office-to-pdf'], ['a.pdf', 'b.pdf'], {}, [0, 0, 2, 0], []],
  ])('%s', async (_, steps, names, results, counts, failures) => {
    // Kept before the replacement below, which passes on to it whatever isn't bad.
    const { cloud } = fixture.host;
    const refuseBad = (history: string) => (history.includes('bad') ? Promise.reject(new Error('No')) : [history]);
    // Engine and cloud both have to refuse the bad document, or the second would make up for the
    // failure of the first.
    fixture.host.engine = (_request, history) => refuseBad(history);
    fixture.host.cloud = (step) => (step.history.includes('bad') ? { status: 422, ok: false, body: '' } : cloud(step));
    const ending = await fixture.run(steps, names);
    expect([ending.counts, ending.failures]).toEqual([counts, failures]);
    expect(fixture.contentOf('out')).toEqual(results);
  });

  it('goes to the cloud when the engine fails, and takes a free name', async () => {
    // The names differ in case alone and still count as the same, so the result has to move on to
    // "merged (2).pdf" and the older file keeps its content.
    writeFileSync(fixture.at('out', 'Merged.pdf'), 'older');
    // An engine that answers without any file has failed too, which sends the merge to the cloud.
    fixture.host.engine = () => [];
    const { events, counts } = await fixture.run([MERGE], ['b.pdf', 'a.pdf']);
    expect(fixture.contentOf('out')).toEqual({ 'Merged.pdf': 'older', 'merged (2).pdf': 'merge(a+b)' });
    // The numbers in the keys follow the merge order, not the order of the sources: b.pdf came
    // first in the run but is sent as files[1].
    expect(fixture.host.requests[0]?.formDataEntries?.map(({ key, value }) => `${key} ${value}`)).toEqual([
      ...['method merge', 'files[0] a.pdf', 'files[1] b.pdf'],
    ]);
    expect(only(events, 'runLog')[0]?.message).toContain('LOCAL_OP_FAILED: Local merge produced no output file.');
    // The sources have the indexes 0 and 1, so the merged document reports its events under 2.
    expect(only(events, 'stepCompleted')).toMatchObject([{ fileIndex: 2, outputBytes: null, executedLocally: false }]);
    expect(only(events, 'fileCompleted')).toMatchObject([{ fileIndex: 2, fileName: 'merged.pdf', success: true }]);
    expect(counts).toEqual([2, 0, 0, 0]);
  });

  it.each([
    [25, [25, 0, 0, 0], []],
    [36, [0, 36, 0, 0], ['Merges up to 25 files. This folder had 36.']],
  ])('of %i documents', async (count, counts, sentences) => {
    const names = Array.from({ length: count }, (_, i) => `${i}.pdf`);
    const ending = await fixture.run(['flatten-pdf', MERGE], names);
    expect(ending.counts).toEqual(counts);
    expect(only(ending.events, 'stepFailed').map(({ error }) => error)).toEqual(sentences);
    // With 25 documents there are 25 flatten steps and one merge, 26 in all. With 36 the run fails
    // before the first flatten, so no work is done for a merge that can't follow.
    expect(fixture.host.localSteps).toHaveLength(sentences.length > 0 ? 0 : 26);
  });

  it.each(['local', 'cloud'] as const)(
    'names the documents that keep the others from being merged (%s)',
    async (executionMode) => {
      const problems: Record<string, PdfProblem> = { 'b.pdf': 'form-without-pages', 'c.pdf': 'damaged-file' };
      fixture.host.pdfProblem = (path, password) => {
        const name = path.split('/').at(-1) ?? '';
        // d.pdf is a problem only when the question comes with an empty password; asked in any
        // other way, it passes. This tells a document that opens for reading from one that can be
        // merged.
        const mayOnlyRead = name === 'd.pdf' && password === '';
        return Promise.resolve(mayOnlyRead ? 'password-needed' : (problems[name] ?? null));
      };
      fixture.host.engine = () =>
        // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- crosses the bridge as plain data
        Promise.reject({ code: 'LOCAL_OP_FAILED', message: '', reason: 'password-protected' });
      fixture.host.cloud = () => ({ status: 422, ok: false, body: '' });
      const names = ['a.pdf', 'b.pdf', 'c.pdf', 'd.pdf'];
      const { events, counts } = await fixture.run([MERGE], names, { executionMode });
      // a.pdf has no fault of its own, so no failed step names it.
      expect(only(events, 'stepFailed').map(({ fileIndex, reasonId }) => [fileIndex, reasonId])).toEqual([
        [1, 'form-without-pages'],
        [2, 'damaged-file'],
        [3, 'password-protected'],
      ]);
      // Without a merged document a.pdf is unfinished as well, which makes four failed documents
      // from three reported failures.
      expect([counts, unfinishedRunFileNames(events, names).length]).toEqual([[0, 4, 0, 0], 4]);
    },
  );

  // Growing a file with truncateSync gives it the size without writing that much data. The change
  // is made to the second source after both exist, so the failure has to carry index 1.
  it.each<['local' | 'cloud', string, (path: string) => void]>([
    ['cloud', 'file-too-large', (path) => truncateSync(path, 101 * 1024 * 1024)],
    ['local', 'step-refused', (path) => truncateSync(path, 151 * 1024 * 1024)],
    ['cloud', 'file-missing', rmSync],
  ])('names the document that can’t be merged in %s mode: %s', async (executionMode, reasonId, change) => {
    const sourceFiles = fixture.sources('a.pdf', 'b.pdf');
    change(sourceFiles[1]!);
    const { events } = await fixture.run([MERGE], [], { executionMode, sourceFiles });
    expect(only(events, 'stepFailed')).toMatchObject([{ fileIndex: 1, reasonId }]);
  });

  it('fails when the result finds no place, and says so once for all', async () => {
    // The original function is kept because other moves in the run still have to work; only the
    // one to the final name is refused.
    const { move } = fixture.host.files;
    fixture.host.files.move = (source, target) =>
      target.endsWith('merged.pdf')
        ? Promise.reject(new Error("Error invoking remote method 'file:move': Error: EROFS: read-only"))
        : move(source, target);
    const { events, counts, error } = await fixture.run([MERGE], ['a.pdf', 'b.pdf']);
    // The message loses the prefix that the remote call put before it. One event stands for both
    // sources, and the run itself ends without an error because the failure belongs to the
    // document.
    expect(only(events, 'stepFailed')).toMatchObject([{ error: 'EROFS: read-only', reasonId: 'folder-not-writable' }]);
    expect([counts, error]).toEqual([[0, 2, 0, 0], undefined]);
  });
});

describe('a data file', () => {
  // Writes the data file and returns the step that reads it, so it has to be called within a test,
  // where the fixture's folder can be used.
  const importData = (text: string, namingTemplate: string) => {
    const dataSourcePath = fixture.at('data.csv');
    writeFileSync(dataSourcePath, text);
    return ['import-data', { dataSourcePath, namingTemplate }] as const;
  };

  it.each<[string, string, Steps, string[], Record<string, string>, number[]]>([
    [
      'makes a document of each row',
      '{{Dept}}/{{Name}}',
      [['protect-pdf', { userPassword: '{{Pin}}' }]],
      ['form.pdf'],
      { 'Tax_Law/Ada (2).pdf': 'protect(form)', 'Tax_Law/Ada.pdf': 'protect(form)' },
      [2, 1, 0, 0],
    ],
    [
      'makes copies of a merged document',
      '{{Name}}',
      [MERGE],
      ['b.pdf', 'a.pdf', 'n.docx'],
      { 'Ada (2).pdf': 'merge(a+b)', 'Ada.pdf': 'merge(a+b)', 'Bob.pdf': 'merge(a+b)' },
      [3, 0, 1, 0],
    ],
    [
      'makes variants of a merged document',
      '{{Name}}',
      [MERGE, 'ocr-pdf'],
      ['a.pdf', 'b.pdf'],
      { 'Ada (2).pdf': 'ocr(merge(a+b))', 'Ada.pdf': 'ocr(merge(a+b))', 'Bob.pdf': 'ocr(merge(a+b))' },
      [3, 0, 0, 0],
    ],
  ])('%s', async (_, template, steps, names, results, counts) => {
    // Two rows share a name, so the second Ada becomes "Ada (2).pdf". The slash in "Tax/Law" is
    // data and turns into "_", while the one in the template makes a folder. Bob's blank Pin
    // leaves protect-pdf without a password, which fails that row and gives [2, 1, 0, 0].
    const data = importData('Name,Dept,Pin\nAda,Tax/Law,1\nAda,Tax/Law,2\nBob,Tax/Law, \n', template);
    const { events, ...ending } = await fixture.run([data, ...steps], names);
    expect(ending.counts).toEqual(counts);
    expect(fixture.contentOf('out')).toEqual(results);
    // The sources must survive the run unchanged; their content is their name up to the first dot.
    expect(fixture.contentOf('in')).toEqual(Object.fromEntries(names.map((name) => [name, name.replace(/\..*/, '')])));
    // The import is the first step to start and starts once: a second start would bring the
    // minimum of the others down to 0.
    const [imported, ...others] = only(events, 'stepStarted').map(({ stepIndex }) => stepIndex);
    expect([imported, Math.min(...others)]).toEqual([0, 1]);
    const rows = only(events, 'fileCompleted').filter(({ skipped }) => !skipped);
    // Rows are numbered after all other documents. With three sources the merged one has index 3
    // and the rows 4, 5 and 6, which gives 1, 2, 3 after subtracting 3. Without a merge, the rows
    // follow the single template directly as 1, 2, 3, so the 1 is added back.
    expect(rows.map(({ fileIndex }) => fileIndex - names.length + (steps[0] === MERGE ? 0 : 1))).toEqual([1, 2, 3]);
    // The import counts as a step, but its rows don't count as files of the run.
    expect(only(events, 'runStarted')).toMatchObject([{ fileCount: names.length, stepCount: steps.length + 1 }]);
  });

  it('ends the run when it is gone, or when there is no telling which document is the template', async () => {
    // Both cases end the whole run with an error instead of failing a document. In the second, the
    // counts stay empty because no document was started.
    const gone = ['import-data', { dataSourcePath: fixture.at('gone.csv') }] as const;
    expect((await fixture.run([gone, 'flatten-pdf'], ['a.pdf'])).error).toContain('ENOENT');
    const { error, counts } = await fixture.run([importData('Name\nAda\n', ''), 'flatten-pdf'], ['a.pdf', 'b.pdf']);
    expect([error, counts]).toEqual([
      'Import data without Merge requires exactly one source file as the template.',
      [],
    ]);
  });
});
