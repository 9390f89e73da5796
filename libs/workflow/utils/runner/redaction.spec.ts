/*
 * Runs whole workflows against a fake host to check what a search step hands to the redaction step
 * after it. `answerSearches` replaces the host's cloud answers, `fixture.run` drives the steps,
 * and `sentBoxes` reads back what reached the redact call. A test must set its answers before it
 * runs. Apart from the boxes, the tests compare counts, failures, log events and the contents of
 * the output folder.
 */
import { expect, it } from 'vitest';
import type { Steps } from './testing/run-fixture';
import { only, useRunFixture } from './testing/run-fixture';

const fixture = useRunFixture();

const WORDS = ['extract-text-bounding-boxes', { texts: 'paid' }] as const;
const PII = ['extract-pii', { piiTypes: 'EMAIL, NAME' }] as const;
const REDACT = 'redact-pdf';
const box = (...boundingBox: unknown[]) => ({ pageIndex: 0, boundingBox });
/**
 * One entry for each searched text, in the order typed: the first has a match with the given
 * boxes, the second has none. Called without boxes, it is still a well-formed answer that found
 * nothing.
 */
const words = (...boxes: object[]) => ({ textBoxes: [{ matches: [{ boxes, groups: ['ignored'] }] }, { matches: [] }] });

/** Answers searches with `found` and everything else with a document. */
function answerSearches(found: object): void {
  // Taken before the replacement below; reading `fixture.host.cloud` inside the new function would
  // make it call itself.
  const { cloud } = fixture.host;
  fixture.host.cloud = (step) => (step.method.endsWith('bounding-boxes') ? found : cloud(step));
}

const sentBoxes = () => fixture.host.cloudSteps.flatMap(({ method, params }) => (method === 'redact' ? [params] : []));

// A box given as text, "5", is sent as a number. The AGE box is dropped because the step asks for
// EMAIL and NAME only, and flattening in between doesn't invalidate the boxes. On a page of 200 by
// 300, the corners 0.5, 0.5, 1, 1 become origin 100, 150 and size 100, 150.
it.each<[string, Steps, object, unknown[]]>([
  [
    'words over two lines',
    [WORDS, REDACT],
    words(box(1, 2, 3, 4), box('5', 6, 7, 8)),
    [
      [1, 2, 3, 4],
      [5, 6, 7, 8],
    ],
  ],
  [
    'the chosen kinds',
    [PII, 'flatten-pdf', REDACT],
    {
      piiBoxes: [
        { ...box(1, 2, 3, 4), PIIType: 'EMAIL' },
        { ...box(5, 6, 7, 8), PIIType: 'AGE' },
      ],
    },
    [[1, 2, 3, 4]],
  ],
  ['fractions of the real page', [WORDS, REDACT], words(box(0.5, 0.5, 1, 1)), [[100, 150, 100, 150]]],
])('redacts what was found: %s', async (_, steps, found, boxes) => {
  fixture.host.pageSizes = [{ width: 200, height: 300 }];
  answerSearches(found);
  expect((await fixture.run(steps, ['a.pdf'])).counts).toEqual([1, 0, 0, 0]);
  expect(sentBoxes()).toEqual([{ redactions: boxes.map((boundingBox) => ({ pageIndex: 0, boundingBox })) }]);
});

it('redacts what each of several searches found', async () => {
  const { cloud } = fixture.host;
  const found: Record<string, object> = {
    'text-bounding-boxes': words(box(1, 2, 3, 4)),
    'pii-bounding-boxes': { PIIBoxes: [{ ...box(5, 6, 7, 8), PIIType: 'EMAIL' }] },
  };
  fixture.host.cloud = (step) => found[step.method] ?? cloud(step);
  expect((await fixture.run([WORDS, PII, REDACT], ['a.pdf'])).counts).toEqual([1, 0, 0, 0]);
  // Both searches end in a single redact call, in the order of the steps; a later search adds to
  // the earlier boxes and doesn't replace them.
  expect(sentBoxes()).toEqual([{ redactions: [box(1, 2, 3, 4), box(5, 6, 7, 8)] }]);
});

it('tells which words a document lacks, when others were found and when none was', async () => {
  const missing = async (found: object, texts: string) => {
    answerSearches(found);
    const { events } = await fixture.run([['extract-text-bounding-boxes', { texts }], REDACT], ['a.pdf']);
    return only(events, 'runLog').map(({ message, notFound }) => [message, notFound?.terms]);
  };
  expect(await missing(words(box(1, 2, 3, 4)), 'Falcon, Flacon')).toEqual([
    ["Step 1: Find words to redact didn't find “Flacon” in a.pdf", ['Flacon']],
  ]);
  // The blank between the commas isn't a term, so two entries still pair up with "a" and "b". The
  // key is accepted in either case.
  expect(await missing({ TextBoxes: [{ matches: [] }, { matches: [] }] }, 'a,,b')).toMatchObject([
    [expect.stringContaining('“a”, “b”'), ['a', 'b']],
  ]);
  // Nobody can tell whose the only answer is.
  expect(await missing({ textBoxes: [{ matches: [] }] }, 'a,b')).toEqual([]);
});

// Finding nothing is reported as a failure, yet an output file is written. Steps after the
// redaction still run, which is why b.pdf arrives flattened.
it('saves a document unchanged in which there is nothing to redact, and leaves the original where it is', async () => {
  answerSearches(words());
  const last = await fixture.run([WORDS, REDACT], ['a.pdf']);
  const inBetween = await fixture.run([WORDS, REDACT, 'flatten-pdf'], ['b.pdf']);
  for (const { counts, failures, events } of [last, inBetween]) {
    expect([counts, failures]).toEqual([[0, 1, 0, 0], ['input_unusable nothing-to-redact']]);
    expect(only(events, 'fileCompleted')).toMatchObject([{ success: false, outputPaths: [expect.anything()] }]);
  }
  expect(fixture.contentOf('out')).toEqual({ 'a.pdf': 'a', 'b.pdf': 'flatten(b)' });
  expect(fixture.contentOf('in')).toEqual({ 'a.pdf': 'a', 'b.pdf': 'b' });
});

// Whatever casts doubt on the boxes must stop the run before the redact call and leave no output.
// The merged document and the Word file are refused although their searches name no boxes: an
// empty result holds only for the very document that was searched, and must not end as "nothing to
// redact".
it.each<[string, Steps, object, string[], string]>([
  ['an answer without a list', [WORDS, REDACT], {}, ['a.pdf'], 'cloud_response ostrel-failed'],
  [
    'a match without boxes',
    [WORDS, REDACT],
    { textBoxes: [{ matches: [{}] }] },
    ['a.pdf'],
    'cloud_response ostrel-failed',
  ],
  ['a box that is no number', [WORDS, REDACT], words(box(1, 2, 3, 'x')), ['a.pdf'], 'cloud_response ostrel-failed'],
  ['a box without its kind', [PII, REDACT], { PIIBoxes: [box(1, 2, 3, 4)] }, ['a.pdf'], 'cloud_response ostrel-failed'],
  ['fractions of an unknown page', [WORDS, REDACT], words(box(0, 0, 1, 1)), ['a.pdf'], 'input_unusable step-refused'],
  [
    'pages deleted since',
    [WORDS, ['delete-pages', { pageIndices: '0' }], REDACT],
    words(box(1, 2, 3, 4)),
    ['a.pdf'],
    'config_invalid step-refused',
  ],
  [
    'a document merged since',
    [WORDS, 'merge-pdfs', REDACT],
    words(),
    ['a.pdf', 'b.pdf'],
    'config_invalid step-refused',
  ],
  // The search declines the Word file, which then becomes a PDF that nobody has looked at.
  ['a document never searched', [WORDS, 'office-to-pdf', REDACT], words(), ['a.docx'], 'config_invalid step-refused'],
  ['areas typed wrongly', [[REDACT, { redactions: '0,1,2' }]], {}, ['a.pdf'], 'config_invalid step-refused'],
])('never lets a document pass for clean: %s', async (_, steps, found, names, failure) => {
  answerSearches(found);
  expect((await fixture.run(steps, names)).failures).toEqual([failure]);
  expect(fixture.contentOf('out')).toEqual({});
  expect(sentBoxes()).toEqual([]);
});
