/*
 * Checks what the assistant is told it can use: the tools for each set of features, the blocks
 * built from the catalogue, and the text of the card for an added step. Declarations are also held
 * against executeAssistantTool, so that a declared tool has a handler and an offered block can be
 * added. Several expectations compare with ASSISTANT_TOOLS, which is built from the default
 * feature flags.
 */
import { DATA_STEP_IDS, TOOL_CATALOG } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { describeAddedStep } from './added-step';
import { buildAssistantBlocks } from './assistant-blocks';
import { ASSISTANT_TOOLS, assistantToolsFor } from './assistant-tools';
import { executeAssistantTool } from './execute-tool';
import { step, workflowOf } from './testing/workflow';
import { isAsyncTool } from './tool-names';

describe('the declared tools', () => {
  const namesFor = (...flags: boolean[]) => assistantToolsFor(...flags).map(({ name }) => name);
  const DATA_TOOLS = ['configure_data_source', 'set_output_naming'];

  // Each row lists just the names that come on top of the usual ones, in the order of declaration.
  // Merge order alone adds nothing, because the review tool is dropped before that flag is looked
  // at.
  it.each<[boolean, boolean, boolean, string[]]>([
    [false, false, false, []],
    [false, false, true, []],
    [true, false, false, DATA_TOOLS],
    [false, true, false, ['set_pause_for_review']],
    [true, true, true, ['set_pause_for_review', ...DATA_TOOLS]],
  ])('with data steps %s, pauses %s and merge order %s are the usual ones and %j', (data, pause, order, more) => {
    const usual = ASSISTANT_TOOLS.map(({ name }) => name);
    expect(namesFor(data, pause, order).filter((name) => !usual.includes(name))).toEqual(more);
  });

  it('speak of nothing that the build hides', () => {
    expect(JSON.stringify(ASSISTANT_TOOLS)).not.toMatch(/pause.?for.?review|review pause|reviewMergeOrder/i);
    // The first and third lists have the same flags, with the full variant built in between. Their
    // equality shows that building the full variant leaves the shorter one unchanged.
    const [first, full, third] = [false, true, false].map((order) => assistantToolsFor(false, true, order));
    expect(JSON.stringify(first)).not.toContain('reviewMergeOrder');
    expect(JSON.stringify(full)).toContain('Use `reviewMergeOrder` (merge steps only)');
    expect(third).toEqual(first);
  });

  it('can all be called', () => {
    // Async tools are left out because executeAssistantTool isn't the function that runs them.
    const direct = assistantToolsFor(true, true, true).filter(({ name }) => !isAsyncTool(name));
    for (const { name } of direct) {
      // Empty input may well make a tool fail, so the label is compared and not isError.
      expect(executeAssistantTool(name, {}, workflowOf(), true, true, true).label).not.toBe('Unknown tool');
    }
  });
});

describe('the declared blocks', () => {
  const blocks = buildAssistantBlocks(TOOL_CATALOG, true);
  const blockOf = (id: string) => blocks.find((block) => block.id === id);

  it('are the steps that somebody can add', () => {
    expect(blocks).toHaveLength(TOOL_CATALOG.length);
    // Marks the third block as custom and leaves the data steps off. The expected length therefore
    // drops by the data steps and by one more, which holds as long as the third block isn't a data
    // step itself.
    const offered = buildAssistantBlocks(TOOL_CATALOG.map((block, index) => ({ ...block, isCustom: index === 2 })));
    expect(offered).toHaveLength(TOOL_CATALOG.length - DATA_STEP_IDS.length - 1);
    for (const { id } of offered) {
      expect(executeAssistantTool('add_step', { blockId: id }, workflowOf()).isError).toBe(false);
    }
  });

  it.each<[string, object]>([
    [
      'import-data',
      { outputs: ['Data-driven files'], placement: 'first', cardinality: 'one-to-many', maxOccurrences: 1 },
    ],
    ['extract-pii', { inputs: ['PDF'], outputs: ['PDF', 'PII Bounding Boxes'] }],
    ['redact-pdf', { inputs: ['PDF', 'PII Bounding Boxes', 'Text Bounding Boxes'], outputs: ['PDF'] }],
    ['merge-pdfs', { outputs: ['PDF'], cardinality: 'many-to-one', maxOccurrences: 1 }],
    ['split-pdf', { outputs: ['PDF'], placement: 'last', cardinality: 'one-to-many' }],
    ['image-to-pdf', { inputs: ['GIF', 'JPEG', 'PNG', 'SVG', 'TIFF'], outputs: ['PDF'], placement: 'first' }],
    ['pdf-to-image', { outputs: ['Image Files'], placement: 'last' }],
    ['extract-tables', { outputs: ['Tables JSON'], placement: 'last' }],
  ])('%s is declared with %j', (id, expected) => {
    expect(blockOf(id)).toMatchObject(expected);
  });

  it('show a person’s choices, and no setting that has only one', () => {
    expect(blockOf('pdf-to-pdfa')?.params).toMatchObject([{ name: 'conformance', type: 'choice', default: '2b' }]);
    expect(blockOf('ocr-pdf')?.params?.[0]?.allowed).toContainEqual({ value: 'english', label: 'English' });
    expect(blockOf('unprotect-pdf')?.params).toEqual([{ name: 'password', label: 'Password', type: 'password' }]);
  });

  it('have no member that says nothing: the service would refuse them all', () => {
    const isEmpty = (value: unknown) =>
      value === null || value === undefined || value === '' || (Array.isArray(value) && value.length === 0);
    const empty: string[] = [];
    // The replacer is called for nested members too, including undefined ones that the JSON text
    // would leave out. Returning the value unchanged lets the walk go deeper.
    JSON.stringify(blocks, (key, value: unknown) => {
      if (isEmpty(value)) empty.push(key);
      return value;
    });
    expect(empty).toEqual([]);
  });
});

// Stored values become readable here: pageIndices "0,2" counts from 0 and reads "Pages 1, 3". The
// unknown conformance "9z" is shown as it is, and the password doesn't appear in its card.
it.each([
  ['ocr-pdf', {}, { name: 'OCR', detail: 'English' }],
  ['unprotect-pdf', { password: 'hunter2' }, { name: 'Unprotect PDF', detail: 'Protect' }],
  ['pdf-to-pdfa', { conformance: '9z' }, { name: 'PDF to PDF/A', detail: '9z' }],
  ['delete-pages', { pageIndices: '0,2' }, { name: 'Delete pages', detail: 'Pages 1, 3' }],
  ['rotate-pdf', {}, { name: 'Rotate pages', detail: 'All pages · 90° clockwise' }],
  ['watermark-pdf', {}, { name: 'Watermark PDF', detail: 'All pages' }],
  [
    'extract-pii',
    { piiTypes: 'EMAIL,PHONE' },
    { name: 'Find personal information', detail: 'Contact details · 2 types' },
  ],
])('the card for %s with %j says %j', (blockId, values, row) => {
  expect(describeAddedStep(step(blockId, values))).toEqual(row);
});
