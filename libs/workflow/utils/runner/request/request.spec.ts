/*
 * Pins down how a step becomes a request: tokens are filled in from a data row, then the endpoint,
 * the method name, the output extension and the parameter JSON are derived from the filled step.
 * The blocks come from the real catalogue through `getBlockById`, so a changed block can fail a
 * test here. Tables list valid settings with the exact JSON they send, and settings that must be
 * refused before anything is sent. The last tests cover upload types and Office extensions, which
 * need no step.
 */
import type { ParameterValues, WorkflowStep, WorkflowVariables } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import {
  buildEndpointUrl,
  buildMethodName,
  buildParamsJson,
  getFileMimeType,
  getOutputExtension,
  hasUnresolved,
  isOfficeExtension,
  resolveStepValues,
  resolveTemplate,
} from './index';

/**
 * Throws for an unknown id, so that a mistyped one shows up under its own name instead of as an
 * undefined block.
 */
function step(id: string, parameterValues: ParameterValues = {}): WorkflowStep {
  const block = getBlockById(id);
  if (!block) throw new Error(`No block ${id}`);
  return { id: 's', block, parameterValues };
}

/**
 * Goes through `resolveStepValues` first, because the functions under test expect values without
 * tokens.
 */
function filledStep(id: string, values: ParameterValues, row: WorkflowVariables): WorkflowStep {
  return step(id, resolveStepValues(step(id, values), row));
}

describe('variables', () => {
  // The third row shows that one pass is made: the "{{B}}" that A brings in stays, although B has
  // a value, and "$&" isn't expanded as a replacement pattern. The last two show that a column has
  // to be the row's own property: the inherited `constructor` doesn't count, a column of that name
  // does.
  it.each<[string, WorkflowVariables, string]>([
    ['{{ First }} {{Tax ID #}}', { First: 'Ada', 'Tax ID #': '7' }, 'Ada 7'],
    ['[{{Empty}}] {{ Missing }}', { Empty: '' }, '[] {{ Missing }}'],
    ['{{A}}', { A: '{{B}} $&', B: 'x' }, '{{B}} $&'],
    ['{{constructor}}', {}, '{{constructor}}'],
    ['{{constructor}}', { constructor: 'Smith' }, 'Smith'],
  ])('%s with %j reads %s', (template, variables, text) => {
    expect(resolveTemplate(template, variables)).toBe(text);
  });

  it('answers at once for a token that never closes', () => {
    // Twenty openings, each followed by 50,000 blanks and no closing braces. Blanks match inside a
    // token, so a pattern that could run across the next opening would search the same text over
    // and over.
    const text = `{{${' '.repeat(50_000)}x`.repeat(20);
    // Measures the processor time of this process rather than the clock, so that a busy machine
    // doesn't fail the test. The figures are microseconds: the limit is half a second.
    const start = process.cpuUsage();
    expect([hasUnresolved(text), resolveTemplate(text, { x: '1' })]).toEqual([false, text]);
    expect(process.cpuUsage(start).user).toBeLessThan(500_000);
  });

  // The first row is empty, which skips the replacing altogether, yet the token left over is still
  // found. For the password, the expected message goes straight from the name to "Check", so a
  // value shown in between would fail the test.
  it.each<[string, ParameterValues, WorkflowVariables, string]>([
    [
      'set-pdf-properties',
      { title: 'No {{Name}}' },
      {},
      'Unresolved variable in parameter "title": No {{Name}}. Check',
    ],
    [
      'unprotect-pdf',
      { password: 'pre{{Name}}' },
      { Other: '1' },
      'Unresolved variable in parameter "password". Check',
    ],
    // The owner's password alone would let everybody open the file.
    ['protect-pdf', { userPassword: '{{Pin}}', ownerPassword: 'o' }, { Pin: ' ' }, 'no value for the parameter "userP'],
  ])('refuses %s with %j for the row %j', (id, values, row, message) => {
    // Matches a part of the message, but the kind and the reason in full.
    expect(() => resolveStepValues(step(id, values), row)).toThrow(
      expect.objectContaining({
        kind: 'config_invalid',
        reason: 'unresolved-variable',
        message: expect.stringContaining(message),
      }),
    );
  });

  // The blank owner password passes because it was blank in the step already; a blank is refused
  // where the step asked for a value and the row had none.
  it('fills in a row, and leaves a password alone that nobody set', () => {
    const protect = step('protect-pdf', { userPassword: '{{Pin}}', ownerPassword: '' });
    expect(resolveStepValues(protect, { Pin: '1234' })).toEqual({ userPassword: '1234', ownerPassword: '' });
  });
});

// The target is trimmed and lowered, so " XLSX " gives to-xlsx, and a blank one means pdf. A pdfa
// target shows up in the method's name but still writes a .pdf file.
it.each<[string, ParameterValues, string, string, string]>([
  ['rotate-pdf', {}, '/transformations', 'rotate', 'pdf'],
  ['delete-pages', {}, '/transformations', 'delete-pages', 'pdf'],
  ['pdf-to-pdfa', { to: 'pdfa' }, '/conversions', 'to-pdfa', 'pdf'],
  ['pdf-to-office', { to: ' XLSX ' }, '/conversions', 'to-xlsx', 'xlsx'],
  ['pdf-to-office', { to: '{{Format}}' }, '/conversions', 'to-pptx', 'pptx'],
  ['office-to-pdf', { to: ' ' }, '/conversions', 'to-pdf', 'pdf'],
  ['extract-pii', {}, '/extractions', 'pii-bounding-boxes', 'pdf'],
])('%s with %j goes to %s as %s and writes .%s', (id, values, path, method, extension) => {
  const row = { Format: 'pptx' };
  // The address depends on the block's family alone, so the step needs no values here. The slashes
  // at the end of the base are cut before the path is added.
  expect(buildEndpointUrl('https://api.example/v1///', step(id).block)).toBe(`https://api.example/v1${path}`);
  expect(buildMethodName(filledStep(id, values, row))).toBe(method);
  expect(getOutputExtension(filledStep(id, values, row))).toBe(extension);
});

describe('the parameters of a request', () => {
  // An expected "" stands for a request without parameters, which differs from the {} of a protect
  // step. The row used for filling holds Pages "4,6", and that is where the second delete case
  // gets [4, 6].
  it.each<[string, ParameterValues, unknown]>([
    ['flatten-pdf', {}, ''],
    ['rotate-pdf', {}, { rotations: [{ page_index: 0, amount: 90 }] }],
    ['rotate-pdf', { page_index: '-1', amount: '45' }, { rotations: [{ page_index: -1, amount: 45 }] }],
    ['delete-pages', {}, { pageIndices: [0] }],
    ['delete-pages', { pageIndices: '{{Pages}}' }, { pageIndices: [4, 6] }],
    ['split-pdf', {}, { pageIndices: [[0, 1], [2, 3]] }], // prettier-ignore
    ['protect-pdf', { ownerPassword: '', permissions: '' }, {}],
    [
      'protect-pdf',
      { ownerPassword: ' o ', permissions: 'print,,copy' },
      { ownerPassword: ' o ', permissions: ['print', 'copy'] },
    ],
    ['unprotect-pdf', {}, { password: '' }],
    ['set-pdf-properties', { title: 'T', author: '' }, { title: 'T' }],
    ['set-pdf-properties', { title: '' }, ''],
    ['optimize-pdf', {}, { profile: 'web' }],
    ['optimize-pdf', { profile: '' }, { profile: '' }],
    ['ocr-pdf', {}, { language: 'english', quality: 'high' }],
    [
      'ocr-pdf',
      { language: 'de', isOutputPDFEditable: 'false', compressionLevel: ' ', PDFVersion: '1.7', pageIndices: '0,2' },
      { language: 'german', quality: 'high', isOutputPDFEditable: false, PDFVersion: '1.7', pageIndices: [0, 2] },
    ],
    ['pdf-to-pdfa', { to: 'pdfa', conformance: '2b', imageQuality: 'abc' }, { conformance: '2b' }],
    ['pdf-to-pdfa', { to: 'pdfa', imageQuality: '0.8', copyMetadata: 'no' }, { imageQuality: 0.8, copyMetadata: true }],
    ['pdf-to-image', { to: 'png', pageRange: ' ' }, ''],
    ['pdf-to-image', { to: 'png', pageRange: '2–4' }, { pageRange: '2–4' }],
    ['extract-tables', { pageRange: '3' }, { pageRange: 3 }],
    [
      'watermark-pdf',
      { secondFilePath: '/a.png', boundingBox: '1,2,3,4.0', opacity: '1.0', rotation: '0', centerOnPage: 'false' },
      { boundingBox: [1, 2, 3, 4], opacity: 1 },
    ],
    ['watermark-pdf', { secondFilePath: '/a.png', boundingBox: '1,2,3', pageIndices: '' }, ''],
    ['extract-pii', { piiTypes: 'NAME' }, { language: 'en' }],
    ['extract-text-bounding-boxes', { texts: ' a b ,, c' }, { queries: [{ text: 'a b' }, { text: 'c' }] }],
    ['redact-pdf', {}, ''],
    [
      'redact-pdf',
      { redactions: '0,10,20.5,30,40;\r\n1,1,2,3,4,5' },
      {
        redactions: [
          { pageIndex: 0, boundingBox: [10, 20.5, 30, 40] },
          { pageIndex: 1, boundingBox: [1, 2, 3, 4] },
        ],
      },
    ],
    [
      'extract-form-fields',
      { a: '42', b: '-3.14', c: '042', d: '1.0', e: '12345678901234567890', f: ' ', secondFilePath: 'x' },
      { a: 42, b: -3.14, c: '042', d: '1.0', e: '12345678901234567890' },
    ],
  ])('%s with %j sends %j', (id, values, sent) => {
    // No boxes are pending, so the values themselves are encoded and nothing may be reported as
    // consumed.
    const { json, consumedBoxes } = buildParamsJson(filledStep(id, values, { Pages: '4,6' }), []);
    expect(consumedBoxes).toBe(false);
    // An empty text is compared as it is, since `JSON.parse` throws on "".
    expect(json && JSON.parse(json)).toEqual(sent);
  });

  // Whatever of these were sent would change other pages than those that were meant.
  it.each<[string, ParameterValues]>([
    ['delete-pages', { pageIndices: '0,2-4' }],
    ['delete-pages', { pageIndices: '' }],
    ['split-pdf', { pageIndices: '0,1|2-3' }],
    ['rotate-pdf', { page_index: 'two' }],
    ['watermark-pdf', { pageIndices: '1;2' }],
    ['ocr-pdf', { pageIndices: 'all' }],
    ['pdf-to-image', { to: 'png', pageRange: '1-9999999999' }],
    ['extract-tables', { pageRange: '4-2' }],
    ['redact-pdf', { redactions: '0,10,20,30,40;1,10,2O,30,40' }],
    ['redact-pdf', { redactions: '0,10,20' }],
  ])('%s with %j fails for its settings', (id, values) => {
    // Takes the step unfilled, so that the failure comes from the encoder and not from a missing
    // column.
    expect(() => buildParamsJson(step(id, values), [])).toThrow(expect.objectContaining({ kind: 'config_invalid' }));
  });

  it('asks for something to search', () => {
    // Blanks around a comma leave no search text, so the list is as empty as if nothing had been
    // typed.
    const search = step('extract-text-bounding-boxes', { texts: ' , ' });
    expect(() => buildParamsJson(search, [])).toThrow('Find words to redact requires at least one search string.');
  });

  // The areas "unread" couldn't be parsed, so the first call would throw if the step's own values
  // were looked at while boxes are pending.
  it('are the boxes found before, where the step takes any', () => {
    const boxes = [{ pageIndex: 1, x: 1, y: 2, width: 3, height: 4 }];
    const redactions = [{ pageIndex: 1, boundingBox: [1, 2, 3, 4] }];
    expect(buildParamsJson(step('redact-pdf', { redactions: 'unread' }), boxes)).toEqual({
      json: JSON.stringify({ redactions }),
      consumedBoxes: true,
    });
    // A step that takes no boxes must answer false, or its caller would take them for used before
    // a later step gets them.
    expect(buildParamsJson(step('optimize-pdf'), boxes)).toEqual({ json: '{"profile":"web"}', consumedBoxes: false });
  });
});

// An unknown extension and an empty path fall back to PDF instead of failing.
it.each([
  ['/a/b.PNG', 'image/png'],
  ['/a/b.docm', 'application/vnd.ms-word.document.macroEnabled.12'],
  ['/a/b.xyz', 'application/pdf'],
  ['', 'application/pdf'],
])('uploads %j as %s', (path, type) => {
  expect(getFileMimeType(path)).toBe(type);
});

// .csv has a content type of its own but doesn't count as an Office format, so the two lists can't
// be derived from each other.
it('knows Office files by their extension', () => {
  expect(['.DOCX', '.xltm', '.pdf', '.csv'].map(isOfficeExtension)).toEqual([true, true, false, false]);
});
