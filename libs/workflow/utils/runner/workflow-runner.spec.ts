/*
 * Runs workflows from the first event to the files in the results folder and checks what a caller
 * can see: events, counts, failures, names and contents. A test may first replace parts of the
 * shared fixture's host, namely the engine for local steps, the cloud's answers, the file
 * operations or the page sizes, and then calls run before it reads the folder. File contents are
 * the history of a document, so 'ocr(flatten(a))' tells which steps ran and in what order.
 * Failures are compared as a code and a reason in one string.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { describe, expect, it, vi } from 'vitest';
import { Secrets } from './secrets';
import type { Steps } from './testing/run-fixture';
import { only, useRunFixture } from './testing/run-fixture';
import type { RunRequest } from './workflow-runner.service';

/**
 * Tests replace members of its host and expect a results folder with nothing but their own files,
 * so each test needs a fixture that starts over.
 */
const fixture = useRunFixture();
const MIB = 1024 * 1024;

it('takes every document through a step before any takes the next, and says so in order', async () => {
  const { events, counts } = await fixture.run(['flatten-pdf', 'ocr-pdf'], ['a.pdf', 'b.pdf']);
  // An event without an index yields false here, which is dropped below. The comparison is with
  // false and not for truth, since index 0 is a real value that has to stay in 'fileStarted 0'.
  const lines = events
    .filter(({ type }) => type !== 'stepProgress')
    .map((event) => [event.type, 'stepIndex' in event && event.stepIndex, 'fileIndex' in event && event.fileIndex]);
  expect(lines.map((line) => line.filter((part) => part !== false).join(' '))).toEqual([
    ...['runStarted', 'fileStarted 0', 'fileStarted 1'],
    ...['batchStepStarted 0', 'stepStarted 0 0', 'stepCompleted 0 0', 'stepStarted 0 1', 'stepCompleted 0 1'],
    ...['batchStepCompleted 0', 'batchStepStarted 1', 'stepStarted 1 0', 'stepCompleted 1 0', 'stepStarted 1 1'],
    ...['stepCompleted 1 1', 'batchStepCompleted 1', 'fileCompleted 0', 'fileCompleted 1', 'runCompleted'],
  ]);
  // First come the documents that succeeded, second those that failed, third those that end
  // without a result, such as one that was merely searched.
  expect(counts).toEqual([2, 0, 0, 0]);
  expect(only(events, 'stepCompleted').map(({ executedLocally }) => executedLocally)).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(only(events, 'stepCompleted').map(({ isSaved }) => isSaved)).toEqual([undefined, undefined, true, true]);
  expect(only(events, 'stepProgress').map(({ progress }) => progress)).toEqual([0.5, 0.5, 0.5, 1, 0.5, 1]);
  // Two requests go out per document in the OCR step, the first with an id that begins with
  // 'async', the second with none. Flattening adds no request, as it ran locally.
  expect(fixture.host.requests.map(({ requestId }) => requestId?.replace(/-.*/, ''))).toEqual([
    ...['async', undefined, 'async', undefined],
  ]);
});

// Split results count as saved at the split itself, even with a flatten step listed behind it. A
// merge reports one saved result under index 2, one past the two documents 0 and 1 that went into
// it.
it.each<[string, Steps, string[]]>([
  ['one that is split, at once', ['split-pdf', 'flatten-pdf'], ['split 0']],
  ['none that was only searched', ['extract-pii'], []],
  ['those that were merged, all together', ['flatten-pdf', 'merge-pdfs'], ['merge 2']],
])('says which documents have their results: %s', async (_, steps, saved) => {
  const { cloud } = fixture.host;
  // The original function is kept in a constant, because the replacement would call itself without
  // end if it went through host.cloud.
  fixture.host.cloud = (step) => (step.method === 'pii-bounding-boxes' ? { PIIBoxes: [] } : cloud(step));
  const names = steps.includes('merge-pdfs') ? ['a.pdf', 'b.pdf'] : ['a.pdf'];
  const { events } = await fixture.run(steps, names);
  const told = only(events, 'stepCompleted').filter(({ isSaved }) => isSaved);
  expect(told.map(({ blockId, fileIndex }) => `${blockId.replace(/-.*/, '')} ${fileIndex}`)).toEqual(saved);
});

describe('what comes out', () => {
  // Each row gives the steps, the documents, the expected folder as name and content, and the
  // counts. In the third row image-to-pdf declines a.docx and office-to-pdf takes it, while b.csv,
  // which neither takes, ends in the third count. Once properties are read out, the OCR step
  // behind them changes nothing.
  it.each<[string, Steps, string[], Record<string, string>, number[]]>([
    ['hands results on', ['flatten-pdf', 'ocr-pdf'], ['a.PDF'], { 'a.pdf': 'ocr(flatten(a))' }, [1, 0, 0, 0]],
    ['converts', [['pdf-to-office', { to: 'xlsx' }]], ['a.pdf'], { 'a.xlsx': 'to-xlsx(a)' }, [1, 0, 0, 0]],
    [
      'lets a later step take what an earlier one declined',
      ['image-to-pdf', 'office-to-pdf'],
      ['a.docx', 'b.csv'],
      { 'a.pdf': 'to-pdf(a)' },
      [1, 0, 1, 0],
    ],
    [
      'ends with the data that a step reads out',
      ['flatten-pdf', 'extract-pdf-properties', 'ocr-pdf'],
      ['a.pdf'],
      { 'a_properties.json': '{\n  "pages": 1\n}' },
      [1, 0, 0, 0],
    ],
    ['writes nothing for a search alone', ['extract-pii'], ['a.pdf'], {}, [0, 0, 1, 0]],
  ])('%s', async (_, steps, names, results, counts) => {
    const { cloud } = fixture.host;
    fixture.host.cloud = (step) => {
      if (step.method === 'pii-bounding-boxes') return { PIIBoxes: [] };
      return step.method === 'properties' ? { pages: 1 } : cloud(step);
    };
    expect((await fixture.run(steps, names)).counts).toEqual(counts);
    expect(fixture.contentOf('out')).toEqual(results);
  });

  it('is everything that becomes of a document, or nothing', async () => {
    const { host } = fixture;
    const toImages = ['pdf-to-image', { to: 'png' }] as const;
    host.engine = (_, history) => [`${history} 1`, `${history} 2`];
    await fixture.run([['split-pdf', { pageIndices: '0|1' }]], ['a.pdf']);
    host.cloud = ({ history }) => host.severalFiles(`${history} 1`, `${history} 2`);
    await fixture.run([toImages], ['b.pdf']);
    const complete = {
      'a_part1.pdf': 'split(a) 1',
      'a_part2.pdf': 'split(a) 2',
      'b_part1.png': 'to-png(b) 1',
      'b_part2.png': 'to-png(b) 2',
    };
    expect(fixture.contentOf('out')).toEqual(complete);

    // The next step would take one of the pages and lose the other.
    const { failures } = await fixture.run([toImages, 'image-to-pdf'], ['c.pdf']);
    expect(failures).toEqual(['input_unusable step-refused']);
    const sent = host.cloudSteps.length;
    // Two known page sizes tell beforehand that the conversion would give two images, so the same
    // refusal comes without a further cloud step.
    host.pageSizes = Array(2).fill({ width: 612, height: 792 });
    expect((await fixture.run([toImages, 'image-to-pdf'], ['c.pdf'])).failures).toEqual(failures);
    expect(host.cloudSteps).toHaveLength(sent);
    host.pageSizes = [];
    host.cloud = () => ({ files: [host.oneFile('1'), { URL: 'https://cloud.test/gone' }] });
    expect((await fixture.run([toImages], ['c.pdf'])).failures).toEqual(['cloud_response ostrel-failed']);
    const { move } = host.files;
    host.cloud = () => host.severalFiles('1', '2');
    // The second image is refused while the first goes through, as when a disk fills up between
    // them.
    host.files.move = (source, target) =>
      target.endsWith('2.png') ? Promise.reject(new Error('ENOSPC: full')) : move(source, target);
    expect((await fixture.run([toImages], ['c.pdf'])).failures).toEqual(['unknown disk-full']);
    // Still the four files of a and b: if the first image of c had already arrived, it must have
    // been taken away again.
    expect(fixture.contentOf('out')).toEqual(complete);
  });

  // The document has four pages. Three groups in '0|1|2' ask for three files, no page range asks
  // for an image per page and so four, and '2-3, 9' asks for two, since there is no page 9.
  it.each<[Steps, results: number]>([
    [[['split-pdf', { pageIndices: '0|1|2' }]], 3],
    [[['pdf-to-image', { to: 'png' }]], 4],
    [[['pdf-to-image', { to: 'png', pageRange: '2-3, 9' }]], 2],
    // One address alone may come in the form of a single file.
    [[['pdf-to-image', { to: 'png', pageRange: '2' }]], 1],
  ])('is nothing at all when the cloud names fewer files than %j asks for', async (steps, results) => {
    const { host } = fixture;
    host.pageSizes = Array(4).fill({ width: 612, height: 792 });
    // One result comes in the form of a single file, more of them as a list. In the '2-3, 9' row
    // the short answer is therefore a lone file, and it has to be refused as well.
    const answers = (count: number) => () =>
      count === 1 ? host.oneFile('1') : host.severalFiles(...Array.from({ length: count }, (_, i) => `${i}`));
    const request = { executionMode: 'cloud' } as const;
    if (results > 1) {
      host.cloud = answers(results - 1);
      expect((await fixture.run(steps, ['a.pdf'], request)).failures).toEqual(['cloud_response ostrel-failed']);
      expect(fixture.contentOf('out')).toEqual({});
    }
    host.cloud = answers(results);
    expect((await fixture.run(steps, ['a.pdf'], request)).failures).toEqual([]);
    expect(Object.keys(fixture.contentOf('out'))).toHaveLength(results);
  });

  // Common file systems take 255 bytes for a name, and Ж needs two in UTF-8. The name of 125
  // letters with '.pdf' is 254 bytes long, so it just fits, and a longer ending costs letters of
  // the name.
  it('has a name that fits, however long that of its document is', async () => {
    const { host } = fixture;
    const name = 'Ж'.repeat(125);
    host.engine = ({ op }, history) => (op === 'split' ? ['1', '2'] : [history]);
    const split = ['split-pdf', { pageIndices: '0|1' }] as const;
    const convert = ['pdf-to-office', { to: 'docx' }] as const;
    for (const step of ['flatten-pdf', 'flatten-pdf', split, convert, 'extract-pdf-properties']) {
      expect((await fixture.run([step], [`${name}.pdf`])).failures).toEqual([]);
    }
    // Each expected name is as long as the limit allows: 123 letters and ' (2).pdf' make 246 + 8 =
    // 254 bytes, 122 and '_part1.pdf' 254, 119 and '_properties.json' 254, and 125 with '.docx'
    // exactly 255. One more letter would go over.
    const cut = (length: number, ending: string) => name.slice(0, length) + ending;
    expect(Object.keys(fixture.contentOf('out')).sort()).toEqual(
      [
        `${name}.pdf`,
        cut(123, ' (2).pdf'),
        cut(122, '_part1.pdf'),
        cut(122, '_part2.pdf'),
        cut(125, '.docx'),
        cut(119, '_properties.json'),
      ].sort(),
    );
  });

  // The box is 120 wide and 36 high. On the first page, 595 by 842, it stays as given. On the
  // second, 842 by 595, its vertical values 732 and 768 exceed the height, so it moves to
  // 698,535,818,571: the same size, and 24 from both far edges (842 - 818 and 595 - 571).
  it.each(['local', 'cloud'] as const)('has its stamp in place on pages of any size: %s', async (executionMode) => {
    const { host } = fixture;
    host.pageSizes = [
      { width: 595, height: 842 },
      { width: 842, height: 595 },
    ];
    const secondFilePath = fixture.sources('logo.png')[0] ?? '';
    const step = ['watermark-pdf', { secondFilePath, boundingBox: '451,732,571,768' }] as const;
    const { counts } = await fixture.run([step], ['a.pdf'], { executionMode });
    expect(counts).toEqual([1, 0, 0, 0]);
    const stamps = [
      { boundingBox: [451, 732, 571, 768], pageIndices: [0] },
      { boundingBox: [698, 535, 818, 571], pageIndices: [1] },
    ];
    // The engine gets both stamps in one step. The cloud gets a step for each, the second working
    // on the result of the first, so its content shows two nested watermarks.
    if (executionMode === 'local') expect(host.localSteps).toMatchObject([{ params: { stamps } }]);
    else expect(host.cloudSteps.map(({ params }) => params)).toEqual(stamps);
    const once = 'watermark(a+logo)';
    const content = executionMode === 'local' ? once : `watermark(${once}+logo)`;
    expect(fixture.contentOf('out')).toEqual({ 'a.pdf': content });
  });

  it('never replaces a file, whatever the folder holds, whoever is faster, and without a list of its names', async () => {
    const { host, at } = fixture;
    const names = ['Report.pdf', 'report.docx', 'b.pdf'];
    writeFileSync(at('in', 'Report (2).pdf'), 'older');
    const { move } = host.files;
    // Writing to the target right before the real move takes a name that looked free. 'b (2).pdf'
    // keeps the text 'faster', and the result has to go on to 'b (3).pdf'.
    host.files.move = async (source, target) => {
      // Two are taken between the listing and the result.
      if (/\bb( \(2\))?\.pdf$/.test(target)) writeFileSync(target, 'faster');
      await move(source, target);
    };
    const steps = [
      'office-to-pdf',
      ['watermark-pdf', { secondFilePath: fixture.sources('logo.png')[0] ?? '' }],
    ] as const;
    await fixture.run(steps, names, { destDir: at('in') });
    // A listing that never settles must not hold up the run. With (2) and (3) taken by now, the
    // flattened b lands at 'b (4).pdf'.
    host.files.list = () => new Promise(() => undefined);
    await fixture.run(['flatten-pdf'], ['b.pdf'], { destDir: at('in') });
    // The PDF of report.docx differs from Report.pdf in case alone, which counts as the same name.
    // As Report (2) and Report (3) are taken too, it gets number 4 but keeps its own spelling.
    expect(fixture.contentOf('in')).toEqual({
      'Report (2).pdf': 'older',
      'Report (3).pdf': 'watermark(Report+logo)',
      'Report.pdf': 'Report',
      'b (2).pdf': 'faster',
      'b (3).pdf': 'watermark(b+logo)',
      'b (4).pdf': 'flatten(b)',
      'b.pdf': 'b',
      'logo.png': 'logo',
      'report (4).pdf': 'watermark(to-pdf(report)+logo)',
      'report.docx': 'report',
    });
  });
});

it('gives its results plain names where a disk refuses those of the documents', async () => {
  const { move } = fixture.host.files;
  fixture.host.files.move = async (source, target) => {
    const name = basename(target);
    const isRefused = /[:?]/.test(name) || Buffer.byteLength(name) > 143;
    if (isRefused) throw Object.assign(new Error('EINVAL'), { code: 'name-refused' });
    await move(source, target);
  };
  // 100 letters make 200 bytes, over the 143 that this disk takes. The plain name keeps 60
  // letters, which with '.pdf' come to 124 bytes.
  const long = 'Ж'.repeat(100);
  await fixture.run(['flatten-pdf'], ['Scan 12:30.pdf', 'Scan 12?30.pdf', `${long}.pdf`]);
  const names = ['Scan 12_30 (2).pdf', 'Scan 12_30.pdf', `${long.slice(0, 60)}.pdf`];
  expect(Object.keys(fixture.contentOf('out'))).toEqual(names);
});

describe('a failure', () => {
  // Each row gives the cloud's answer, the expected code and reason, and the sentence told for the
  // step. The status alone does not decide: an error or a RateLimitExceeded type in the body
  // counts as a failure even behind status 200. The last row fails on its unresolved variable,
  // whatever the cloud would answer.
  it.each<[string, Steps, unknown, string, string]>([
    [
      'a usage limit',
      ['ocr-pdf'],
      { status: 429, ok: false },
      'cloud_rate_limited usage-limit',
      "You've reached the Ostrel usage limit. Try again later.",
    ],
    [
      'a failed job',
      ['ocr-pdf'],
      { status: 200, ok: false, body: '{"error":{"title":"OCR failed"}}' },
      'cloud_response ostrel-failed',
      'API call failed: OCR failed.',
    ],
    [
      'a success without a result',
      ['ocr-pdf'],
      { status: 202, body: '' },
      'cloud_response ostrel-failed',
      'API call failed.',
    ],
    [
      'an answer without an address',
      ['ocr-pdf'],
      {},
      'cloud_response ostrel-failed',
      'No file URL found in API response.',
    ],
    [
      'parts without an address',
      [['split-pdf', { pageIndices: '0|1' }]],
      { files: [{ URL: 'https://cloud.test/1' }, {}] },
      'cloud_response ostrel-failed',
      'No file URL found in API response.',
    ],
    [
      'parts that share an address',
      [['split-pdf', { pageIndices: '0|1' }]],
      { files: [{ URL: 'https://cloud.test/1' }, { URL: 'https://cloud.test/1' }] },
      'cloud_response ostrel-failed',
      'Two files of the API response have the same URL.',
    ],
    [
      'a failure behind a success',
      ['extract-pdf-properties'],
      { status: 200, body: '{"error":{"title":"Out of order"}}' },
      'cloud_response ostrel-failed',
      'API call failed: Out of order.',
    ],
    [
      'a usage limit behind a success',
      ['extract-pdf-properties'],
      { status: 200, body: '{"type":"RateLimitExceeded","title":"Slow down"}' },
      'cloud_rate_limited usage-limit',
      "You've reached the Ostrel usage limit. Try again later.",
    ],
    [
      'an answer without data',
      ['extract-pdf-properties'],
      { status: 200, body: 'null' },
      'cloud_response ostrel-failed',
      'The answer holds no data.',
    ],
    [
      'a download that is gone',
      ['ocr-pdf'],
      { file: { URL: 'https://cloud.test/gone' } },
      'cloud_api ostrel-failed',
      'File download failed (404).',
    ],
    [
      'a missing column',
      [['extract-tables', { pageRange: '{{Pages}}' }]],
      {},
      'config_invalid unresolved-variable',
      'Unresolved variable in parameter "pageRange": {{Pages}}. Check that all {{variables}} match columns in the Import data source.',
    ],
  ])('names its reason: %s', async (_, steps, answer, failure, sentence) => {
    fixture.host.cloud = () => answer as object;
    const request = { executionMode: 'cloud' } as const;
    const { events, failures, counts } = await fixture.run(steps, ['a.pdf'], request);
    expect([failures, counts]).toEqual([[failure], [0, 1, 0, 0]]);
    expect(only(events, 'stepFailed')[0]?.error).toBe(sentence);
    expect(only(events, 'fileCompleted')).toMatchObject([{ success: false, outputPaths: [], fileName: 'a.pdf' }]);
  });

  // Properties of a document may themselves include a type and a title. These are the same keys as
  // in the usage limit's body, so it takes the type RateLimitExceeded, not a title, to make a
  // failure of them.
  it('is no title of a document, whatever else the service tells of it', async () => {
    fixture.host.cloud = () => ({ status: 200, body: '{"type":"Letter","title":"Out of order"}' });
    const { counts } = await fixture.run(['extract-pdf-properties'], ['a.pdf'], { executionMode: 'cloud' });
    expect(counts).toEqual([1, 0, 0, 0]);
  });

  it('learns the size of all documents at once: a question for each would hold up thousands', async () => {
    const names = ['a.pdf', 'b.pdf', 'c.pdf'];
    const { counts } = await fixture.run(['ocr-pdf'], names, { concurrency: 3 });
    const sources = fixture.sources(...names);
    expect([counts, fixture.host.sizesAsked.filter((path) => sources.includes(path))]).toEqual([[3, 0, 0, 0], []]);
  });

  it.each<[string, () => Promise<ApiCallResponse>]>([
    ['connection', () => Promise.reject(Object.assign(new Error('Lost'), { code: 'no-connection' }))],
    ['name server', () => Promise.resolve({ status: 0, headers: {}, body: '', ok: false, failure: 'no-connection' })],
  ])('of the %s while a result is fetched does not cost it', async (_, fail) => {
    const [apiCall, ...others] = fixture.host.capabilities;
    // One failure is in store. Downloads alone use it up, as the check for downloadToFilePath
    // comes first, so the first download fails and the next goes through.
    let failures = 1;
    const broken = (request: ApiCallRequest) =>
      request.downloadToFilePath !== undefined && failures-- > 0 ? fail() : apiCall(request);
    Object.assign(fixture.host, { capabilities: [broken, ...others] });
    const { counts } = await fixture.run(['flatten-pdf'], ['a.pdf'], { executionMode: 'cloud' });
    // One cloud step in the end: the download was repeated, not the step itself.
    expect([counts, fixture.host.cloudSteps.length]).toEqual([[1, 0, 0, 0], 1]);
  });

  it('stops one document only, and refuses what is too large before it is sent', async () => {
    const names = ['a.pdf', 'large.pdf', 'c.pdf'];
    // truncateSync also makes a file longer, here to one byte more than 100 MiB, without that much
    // content being written.
    truncateSync(fixture.sources(...names)[1] ?? '', 100 * MIB + 1);
    const { events, counts, failures } = await fixture.run(['ocr-pdf'], names, { concurrency: 3 });
    expect([counts, failures]).toEqual([[2, 1, 0, 0], ['input_unusable file-too-large']]);
    expect(fixture.host.cloudSteps.map(({ history }) => history)).toEqual(['ocr(a)', 'ocr(c)']);
    expect(only(events, 'batchStepCompleted')).toMatchObject([{ succeededCount: 2, failedCount: 1, skippedCount: 0 }]);
  });
});

describe('a results folder', () => {
  const names = Array.from({ length: 8 }, (_, i) => `${i}.pdf`);
  const failing = (code: string) => () => Promise.reject(new Error(`${code}: no`));

  // With each move refused from the start, the run has to find out before the first cloud step, so
  // none of the eight documents is sent.
  it('that takes no files costs nothing', async () => {
    fixture.host.files.move = failing('EACCES');
    const { counts, failures } = await fixture.run(['ocr-pdf', 'flatten-pdf'], names);
    expect([counts, new Set(failures)]).toEqual([[0, 8, 0, 0], new Set(['unknown folder-not-writable'])]);
    expect([fixture.host.cloudSteps, fixture.contentOf('out')]).toEqual([[], {}]);
  });

  // Each row gives the error code, the names refused and the number of cloud steps sent. On the
  // full disk 0 and 1 are saved, 2 and 3 refused, and the other four not sent, which makes 4. In
  // the folder that has gone, names with a leading dot are refused too, and the refusal of 2 is
  // enough, which makes 3. Where just 2 is refused, the run goes on to the end.
  it.each([
    // Small files fit for long, so only the results tell.
    ['is full', 'ENOSPC', /^[2-7]/, 4],
    ['has gone', 'ENOENT', /^[2-7.]/, 3],
    ['was away for a moment', 'ENOENT', /^2/, 8],
  ])('that %s costs no more than it has to', async (_, code, refused, sent) => {
    const { host } = fixture;
    const { move } = host.files;
    // Moves succeed until the first cloud step has been sent, so the folder looks usable at the
    // start of the run.
    host.files.move = (source, target) =>
      host.cloudSteps.length > 0 && refused.test(basename(target)) ? failing(code)() : move(source, target);
    const { counts } = await fixture.run(['ocr-pdf'], names);
    const saved = Object.keys(fixture.contentOf('out')).length;
    expect([host.cloudSteps.length, counts]).toEqual([sent, [saved, 8 - saved, 0, 0]]);
  });
});

it('keeps passwords out of everything that it tells, also when a service quotes them', async () => {
  const userPassword = 'Sömmer "2026"';
  const ownerPassword = 'a';
  // Four forms of quoting: as typed, escaped within JSON, encoded for a URL, and the owner
  // password as a lone letter.
  const quotes = `Can't use ${userPassword}, ${JSON.stringify({ userPassword })}, ${encodeURIComponent(userPassword)} or a`;
  const body = JSON.stringify({ error: { type: quotes, title: quotes, detail: quotes } });
  fixture.host.engine = () => Promise.reject(Object.assign(new Error(quotes), { code: 'LOCAL_OP_FAILED' }));
  fixture.host.cloud = () => ({ status: 400, ok: false, body });
  const { events, failures } = await fixture.run([['protect-pdf', { userPassword, ownerPassword }]], ['a.pdf']);
  expect(failures).toHaveLength(1);
  // The one-letter password is replaced where it stands as a word of its own. The a in "Can't"
  // stays, or messages would become unreadable.
  const said = 'Can\'t use (password), {"userPassword":"(password)"}, (password) or (password)';
  expect(only(events, 'stepFailed')).toMatchObject([{ error: `API call failed (400): ${said}.` }]);
  expect(only(events, 'runLog')).toMatchObject([{ message: expect.stringContaining(said) }]);
  expect(JSON.stringify(events)).not.toContain('Sömmer');
});

it('quotes no document that a service answers with in place of a result', async () => {
  fixture.host.cloud = () => ({ status: 200, ok: true, body: 'Dear Mrs Dorn' });
  const { events } = await fixture.run(['extract-tables'], ['a.pdf'], { executionMode: 'cloud' });
  expect(only(events, 'stepFailed')).toMatchObject([{ error: 'The API response is not valid JSON.' }]);
});

it('takes no longer over a failure because each row of a data file had a password of its own', () => {
  const secrets = new Secrets();
  const start = process.cpuUsage();
  // The password of row 0, 'Secret-0-0', still has to be taken out when 249 more are known. Asking
  // after each new row makes work that grows with the number of passwords add up.
  for (let row = 0; row < 250; row++) {
    secrets.learn({ userPassword: `Secret-${row}-${row * 7919}` });
    const error = `${row} was refused: Secret-0-0`;
    expect(secrets.takenOutOf({ error })).toEqual({ error: `${row} was refused: (password)` });
  }
  // CPU time in microseconds, so the limit is one second. Unlike the time on a clock, it does not
  // grow while other programs keep the machine busy.
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000);
});

it('keeps the half of a password to itself with which a long answer was cut off', async () => {
  const userPassword = 'correct horse battery';
  // 17 times 11 characters put 187 ahead of the password, which covers characters 188 to 208. The
  // cut leaves a mere part of it standing, which a search for the whole password in the shortened
  // text would miss.
  fixture.host.cloud = () => ({ status: 400, ok: false, body: `${'Come back. '.repeat(17)}${userPassword} is weak` });
  const { events } = await fixture.run([['protect-pdf', { userPassword }]], ['a.pdf'], { executionMode: 'cloud' });
  expect(only(events, 'stepFailed')).toMatchObject([{ error: expect.stringMatching(/Come back\. \(password\)\.$/) }]);
});

describe('on this computer', () => {
  const rotate = ['rotate-pdf', { page_index: '0', amount: '90' }] as const;
  const failWith = (error: object) => () => Promise.reject(error as Error);

  // The lists that end each row are the histories sent to the cloud, the contents saved and the
  // failures. The default mode falls back to the cloud after an engine error; local mode reports
  // the failure instead. A rotation by 45 is turned down as unsupported, the page list '0,2-4' as
  // a wrong setting.
  it.each<[string, Steps, Partial<RunRequest>, object | undefined, string[], string[], string[]]>([
    ['local', [rotate], { executionMode: 'local' }, undefined, [], ['rotate(a)'], []],
    ['cloud', [rotate], { executionMode: 'cloud' }, undefined, ['rotate(a)'], ['rotate(a)'], []],
    ['hybrid', [rotate], {}, { code: 'LOCAL_OP_FAILED', message: 'No' }, ['rotate(a)'], ['rotate(a)'], []],
    [
      'local',
      [rotate],
      { executionMode: 'local' },
      { code: 'LOCAL_TIMEOUT', message: 'Late' },
      [],
      [],
      ['local_timeout ostrel-timeout'],
    ],
    [
      'local',
      [['rotate-pdf', { amount: '45' }]],
      { executionMode: 'local' },
      undefined,
      [],
      [],
      ['local_unsupported step-refused'],
    ],
    [
      'local',
      [['delete-pages', { pageIndices: '0,2-4' }]],
      { executionMode: 'local' },
      undefined,
      [],
      [],
      ['config_invalid step-refused'],
    ],
  ])('in %s mode: %j %j %j', async (_, steps, request, error, cloud, results, failures) => {
    if (error) fixture.host.engine = failWith(error);
    expect((await fixture.run(steps, ['a.pdf'], request)).failures).toEqual(failures);
    expect(fixture.host.cloudSteps.map(({ history }) => history)).toEqual(cloud);
    expect(Object.values(fixture.contentOf('out'))).toEqual(results);
  });

  it.each(['local', 'cloud'] as const)(
    'blames the right file beside a watermark, in %s mode',
    async (executionMode) => {
      const picture = fixture.at('logo.png');
      const lost = fixture.at('lost.png');
      writeFileSync(picture, 'logo');
      fixture.sources('a.pdf');
      // Paths are passed as they are, since names given to the fixture are created as files and
      // gone.pdf has to be missing.
      const failuresWith = async (secondFilePath: string, name: string) => {
        const request = { executionMode, sourceFiles: [fixture.at('in', name)] };
        return (await fixture.run([['watermark-pdf', { secondFilePath, boundingBox: '210,10,290,60' }]], [], request))
          .failures;
      };
      expect(await failuresWith(lost, 'a.pdf')).toEqual(['config_invalid picture-unreadable']);
      expect(await failuresWith(picture, 'gone.pdf')).toEqual([expect.stringContaining('file-missing')]);
      expect(await failuresWith(picture, 'a.pdf')).toEqual([]);
    },
  );

  it('tells of each fallback, logs the first, and keeps the reason that only the engine knew', async () => {
    const onLocalFallback = vi.fn();
    fixture.host.engine = failWith({ code: 'LOCAL_OP_FAILED', message: 'Locked', reason: 'password-protected' });
    fixture.host.cloud = () => ({ status: 422, ok: false, body: '' });
    const { events, failures } = await fixture.run([rotate], ['a.pdf', 'b.pdf'], { onLocalFallback });
    const notice = { stepIndex: 0, blockId: 'rotate-pdf', localErrorCode: 'LOCAL_OP_FAILED' };
    // The callback is told of each document, while the log holds one line for the step, however
    // many documents fall back.
    expect(onLocalFallback.mock.calls).toEqual([[notice], [notice]]);
    expect(only(events, 'runLog').map(({ message }) => message)).toEqual([
      'Local execution of "Rotate pages" failed (LOCAL_OP_FAILED: Locked); retrying via the cloud.',
    ]);
    expect(failures).toEqual(['cloud_api password-protected', 'cloud_api password-protected']);
  });

  it('calls no document damaged that the cloud may yet mend', async () => {
    fixture.host.engine = failWith({ code: 'LOCAL_OP_FAILED', message: 'Unreadable', reason: 'damaged-file' });
    const failureFor = async (answer: Partial<ApiCallResponse>) => {
      fixture.host.cloud = () => ({ ok: false, body: '', ...answer });
      return (await fixture.run([rotate], ['a.pdf'])).failures;
    };
    // A lost connection and a usage limit say nothing about the document, so they replace the
    // engine's verdict. A 422 means that the cloud turned it down too, and then damaged-file
    // stands.
    expect(await failureFor({ status: 0, failure: 'no-connection' })).toEqual(['cloud_api no-connection']);
    expect(await failureFor({ status: 429 })).toEqual(['cloud_rate_limited usage-limit']);
    expect(await failureFor({ status: 422 })).toEqual(['cloud_api damaged-file']);
  });

  it('sends nothing to the cloud whose result would find no room here either', async () => {
    fixture.host.engine = failWith({ code: 'LOCAL_OP_FAILED', message: 'Full', fileError: 'no-room-to-work' });
    expect((await fixture.run([rotate], ['a.pdf'])).failures).toEqual(['local_engine no-room-to-work']);
    expect(fixture.host.cloudSteps).toEqual([]);
  });

  it('lets open documents through that lie among the protected ones', async () => {
    const { host } = fixture;
    // The engine refuses open.pdf with the reason not-protected, which the run takes as success:
    // the document goes on unchanged, with no attempt in the cloud.
    host.engine = ({ op, inputPaths }, history) =>
      op === 'unprotect' && inputPaths[0]?.endsWith('open.pdf')
        ? failWith({
            code: 'LOCAL_OP_FAILED',
            message: 'Document is not password protected',
            reason: 'not-protected',
          })()
        : [history];
    const unprotect = ['unprotect-pdf', { password: 'x' }] as const;
    const names = ['locked.pdf', 'open.pdf'];
    expect((await fixture.run([unprotect], names)).counts).toEqual([2, 0, 0, 0]);
    expect((await fixture.run([unprotect, 'merge-pdfs'], names)).counts).toEqual([2, 0, 0, 0]);
    expect(fixture.contentOf('out')).toEqual({
      'locked.pdf': 'unprotect(locked)',
      'merged.pdf': 'merge(unprotect(locked)+open)',
      'open.pdf': 'open',
    });
    // The result of open.pdf is the document itself, so the results folder needs a copy; moving it
    // would take the original out of its folder.
    expect([host.cloudSteps, fixture.contentOf('in')]).toEqual([[], { 'locked.pdf': 'locked', 'open.pdf': 'open' }]);
  });

  it('refuses a run that would need the cloud half-way', async () => {
    const { events, error } = await fixture.run([rotate, 'ocr-pdf'], ['a.pdf'], { executionMode: 'local' });
    // The refusal comes before the first event, so not even runStarted is sent, and no rotation is
    // done that the OCR step would then waste.
    expect([events, error]).toEqual([
      [],
      'This workflow cannot run in local-only mode — the following steps require the cloud: ' +
        'OCR (OCR requires the cloud text-recognition engine)',
    ]);
  });
});
