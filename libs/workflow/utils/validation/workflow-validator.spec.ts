/*
 * Pins down what validateWorkflow reports for whole chains of steps, with each issue flattened to
 * one line of level, index and message. A large table covers the rules for single steps and for
 * their order. After it come a step without a known block, a comparison of the Redact rule with
 * real runs of the fixture, and a limit on the computing time for a long chain.
 */
import type { WorkflowIssue } from '@orvend/core-utils';
import { StepOutputType, TOOL_CATALOG } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import type { Steps } from '../runner/testing/run-fixture';
import { useRunFixture, workflow } from '../runner/testing/run-fixture';
import type { UnknownStep } from './opened-step';
import type { ValidationContext } from './workflow-validator';
import { validateWorkflow } from './workflow-validator';

/**
 * It has no block, only the method and name it was saved with. The method is that of the Merge
 * step on purpose, to show that such a step isn't taken for one.
 */
const UNKNOWN: UnknownStep = {
  id: 'u',
  blockMethod: 'merge',
  blockName: 'Merge videos',
  parameterValues: { a: '{{x}}' },
};

/**
 * Its {{Name}} is compared with the columns only where a row passes dataColumns; without them, the
 * row with two of these steps reports no unknown variable.
 */
const DATA = ['import-data', { dataSourcePath: '/clients.csv', namingTemplate: '{{Name}}' }] as const;
const PII = ['extract-pii', { piiTypes: 'NAME' }] as const;
const WORDS = ['extract-text-bounding-boxes', { texts: 'paid' }] as const;
const LOCKED = ['protect-pdf', { ownerPassword: 'x' }] as const;
/**
 * The ending in capitals shows that the image format is compared without regard to case.
 */
const STAMP = ['watermark-pdf', { secondFilePath: '/a/logo.PNG', boundingBox: '1,2,3,4' }] as const;
const naming = (namingTemplate: string) => ['import-data', { dataSourcePath: '/clients.csv', namingTemplate }] as const;
/**
 * Makes names "0.pdf", "1.pdf" and so on, for the rules that only look at how many source files
 * there are.
 */
const files = (count: number) => ({ sourceFileNames: Array.from({ length: count }, (_, i) => `${i}.pdf`) });

/**
 * An index of -1 stands for the workflow as a whole, as in "error -1: The workflow has no steps."
 */
const asLine = ({ level, stepIndex, message }: WorkflowIssue) => `${level} ${stepIndex}: ${message}`;
/**
 * No source files unless a row names some, since the given context is spread over the default.
 */
const judge = (steps: Parameters<typeof validateWorkflow>[0], context: Partial<ValidationContext> = {}) =>
  validateWorkflow(steps, { sourceFileNames: [], ...context }).map(asLine);

const LEAVES_FOLDER = 'error 0: Naming template must not contain path traversal segments or absolute paths.';

// A row holds the chain, the context and the exact lines in order. Some rows sit on or near a
// limit: 25 files merge without complaint, and 30 lead to "remove 5"; 100 data rows are silent,
// and 250 give a warning. Variable names are case-sensitive, so {{name}} is unknown beside a
// column "Name". They are reported without inner blanks and with repeats, so "{{ X }} {{X}}"
// appears as {{X}} twice. Of the two passwords with unknown names, only the first is reported.
it.each<[Steps, Partial<ValidationContext>, string[]]>([
  [[], {}, ['error -1: The workflow has no steps.']],
  [
    ['rotate-pdf', 'ocr-pdf', 'optimize-pdf'],
    { executionMode: 'local' },
    [1, 2].map((i) => `error ${i}: This step requires the Ostrel cloud and can't run in Local only mode.`),
  ],
  [[DATA, DATA], {}, ['error 1: Only one Import data step is allowed per workflow.']],
  [
    ['flatten-pdf', 'import-data'],
    { ...files(2), dataColumns: [], dataRowCount: 250 },
    [
      'error 1: Import data must be the first step in the workflow.',
      'error 1: Import data needs a data source file (CSV or JSON).',
      'error 1: Import data without a Merge step requires exactly one source file (the template).',
      'error 1: An output naming template is required.',
      'warning 1: The data source has 250 rows — this will make many API calls and may take a long time.',
    ],
  ],
  ...[' ../{{Name}}', '/root', 'C:\\{{Name}}', '..\\{{Name}}', '{{Name}}/./x', '\\\\server\\x'].map(
    (template): [Steps, object, string[]] => [[naming(template)], {}, [LEAVES_FOLDER]],
  ),
  [[naming('Acme..Ltd/{{Name}}/{{   }}')], { ...files(1), dataColumns: ['Name'], dataRowCount: 100 }, []],
  [
    [
      naming('{{name}} {{Name}} {{ X }} {{X}}'),
      ['protect-pdf', { ownerPassword: '{{Bad}}', userPassword: '{{Worse}}' }],
    ],
    { dataColumns: ['Name'] },
    [
      'error 0: Naming template references unknown variable(s): {{name}}, {{X}}, {{X}}.',
      'error 1: Step "Protect PDF" references unknown variable(s): {{Bad}}.',
    ],
  ],
  [['delete-pages'], {}, ['error 0: Delete pages needs at least one page index.']],
  [
    [['delete-pages', { pageIndices: '0,, 2-4,x' }]],
    {},
    ['error 0: Delete pages page indices must be whole numbers (got "2-4").'],
  ],
  [['split-pdf'], {}, ['error 0: Split needs page ranges.']],
  [
    [['split-pdf', { pageIndices: '0,1' }], 'flatten-pdf'],
    {},
    [
      "warning 0: Split has a single range — use '|' to separate ranges into multiple files.",
      'error 0: Split produces multiple files and must be the last step.',
    ],
  ],
  [
    [['protect-pdf', { permissions: 'print' }]],
    {},
    [
      'warning 0: Protect has no owner or user password — it will have no effect.',
      'error 0: Allowed Permissions require an Owner Password — set one, or clear the permissions.',
    ],
  ],
  [['unprotect-pdf'], {}, ['warning 0: Unprotect has no password — it will fail on password-protected PDFs.']],
  [['redact-pdf'], {}, ['error 0: Redact needs either an upstream Extract step or manual redactions.']],
  [
    [PII, ['redact-pdf', { redactions: '0,1,2,3,4' }]],
    {},
    ['info 1: Redact has both upstream boxes and manual redactions — the manual ones are ignored.'],
  ],
  [['set-pdf-properties'], {}, ['warning 0: Set Properties has no values — it will have no effect.']],
  [
    ['watermark-pdf'],
    { fileExists: () => false },
    [
      'error 0: Watermark needs an image file.',
      'warning 0: Watermark has no bounding box — placement may be unpredictable.',
    ],
  ],
  [[STAMP], {}, []],
  [
    [['watermark-pdf', { secondFilePath: '/a/logo.webp', boundingBox: '1,2,3,4' }]],
    { fileExists: (path) => path !== '/a/logo.webp' },
    [
      'warning 0: Watermark image ".webp" may not be a supported image format.',
      'error 0: Watermark image file was not found.',
    ],
  ],
  [
    ['extract-text-bounding-boxes'],
    {},
    [
      'error 0: Find words to redact needs at least one search string.',
      'info 0: No Redact step follows — the captured boxes will not be used.',
    ],
  ],
  [
    ['extract-pii'],
    {},
    [
      'error 0: Find personal information needs at least one PII type selected.',
      'info 0: No Redact step follows — the detected PII will not be redacted.',
    ],
  ],
  [
    ['merge-pdfs', 'merge-pdfs'],
    files(30),
    [
      'error 0: Merge accepts at most 25 files — remove 5 to continue.',
      'error 1: Only one Merge step is supported per workflow.',
      'error 1: Merge accepts at most 25 files — remove 5 to continue.',
    ],
  ],
  [[DATA, 'merge-pdfs', LOCKED], { ...files(25), dataColumns: ['Name'] }, []],
  [['extract-tables', 'flatten-pdf'], {}, ['error 0: "Extract tables" produces JSON and must be the last step.']],
  [
    [LOCKED, LOCKED, ['pdf-to-image', { to: 'png' }], 'optimize-pdf', 'optimize-pdf'],
    {},
    [
      'warning -1: Multiple Protect steps — only the last password set will apply; the earlier ones waste credits.',
      'error 3: "Optimize PDF" cannot process .png files (accepts: PDF) — "PDF to images" produces .png files.',
    ],
  ],
])('%j with %j', (steps, context, issues) => {
  // Equality of the whole list means that an extra issue, or the same ones in another order, fails
  // the row too.
  expect(judge(workflow(steps), context)).toEqual(issues);
});

it('refuses a step that it doesn’t know, and counts it as no Merge', () => {
  // Built as two steps and taken apart, so that the unknown one can be put between them; the
  // workflow helper gets only steps of known blocks here.
  const [data, merge] = workflow([DATA, 'merge-pdfs']);
  // Counted as a Merge, the unknown step would make the real one after it the second, with the
  // error "Only one Merge step is supported per workflow."
  expect(judge([data!, UNKNOWN, merge!], { dataColumns: ['Name'] })).toEqual([
    'error 1: Step "Merge videos" references unknown variable(s): {{x}}.',
    'error 1: Step has no associated tool.',
  ]);
});

describe('a Redact step', () => {
  const fixture = useRunFixture();
  // The catalog blocks that take PDF alone and pass files on, which is what can stand between a
  // Find step and a Redact step. Split is left out because it must be last. A block added to the
  // catalog with these traits joins the test by itself.
  const between = TOOL_CATALOG.filter(
    ({ outputType, inputTypes, method }) =>
      outputType === StepOutputType.FILE && inputTypes === 'PDF' && method !== 'split',
  );
  // One set of values for all the blocks in between, with the names that several of them need.
  const VALUES = { pageIndices: '0', to: 'pdfa', password: 'x', ownerPassword: 'x', secondFilePath: '' };

  // The generated rows put one block each between the search for words and a Redact step without
  // typed areas. The two extra rows give the last Redact step areas of its own.
  it.each<[string, Steps]>([
    ...between.map(({ id }): [string, Steps] => [id, [WORDS, [id, VALUES], 'redact-pdf']]),
    ['typed areas', [WORDS, ['delete-pages', VALUES], ['redact-pdf', { redactions: '0,1,2,3,4' }]]],
    ['typed areas after another one', [WORDS, 'redact-pdf', ['redact-pdf', { redactions: '0,1,2,3,4' }]]],
  ])('is refused exactly when every document would fail: %s', async (_, steps) => {
    // The answer for the search step: one match with one box on the first page, so that a Redact
    // step has something to work on if the boxes reach it.
    const found = { textBoxes: [{ matches: [{ boxes: [{ pageIndex: 0, boundingBox: [1, 2, 3, 4] }] }] }] };
    // The old handler is taken out before it is replaced. Read through fixture.host inside the new
    // one, it would be the new one itself, calling itself without end.
    const { cloud } = fixture.host;
    fixture.host.cloud = (step) => (step.method.endsWith('bounding-boxes') ? found : cloud(step));
    const { counts } = await fixture.run(steps, ['a.pdf', 'b.pdf']);
    // Looks for this one error only; other complaints about the chain, such as a missing watermark
    // image, don't count as a refusal here.
    const isRefused = judge(workflow(steps)).some((line) => line.includes('Redact needs'));
    // Both documents must land in the second count when the validator refuses the chain, and in
    // the first when it doesn't. A rule that is too strict fails this test just like one that is
    // too lax.
    expect(counts).toEqual(isRefused ? [0, 2, 0, 0] : [2, 0, 0, 0]);
  });
});

it('judges a hundred steps at once', () => {
  // One import and 33 rounds of three steps make the hundred. Each Redact step carries 1000
  // opening braces that are never closed, a hard input for a search for {{name}} that starts anew
  // at each brace.
  const steps = workflow([
    DATA,
    ...Array.from({ length: 33 }).flatMap(
      () => [PII, 'merge-pdfs', ['redact-pdf', { redactions: '{{'.repeat(500) }]] as Steps,
    ),
  ]);
  // User CPU time instead of the clock on the wall, so that waiting for other processes on the
  // machine doesn't count.
  const start = process.cpuUsage();
  for (let i = 0; i < 100; i++) validateWorkflow(steps, { ...files(30), dataColumns: ['Name'], dataRowCount: 1 });
  // cpuUsage counts in microseconds, so after division by the 100 rounds the limit is 15
  // milliseconds for one validation.
  expect(process.cpuUsage(start).user / 100).toBeLessThan(15_000);
});
