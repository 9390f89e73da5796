/*
 * Checks which files a single step refuses, and where a chain of steps first breaks because one
 * step writes a format that a later one can't take. The blocks come from the real catalogue, so
 * the expected messages depend on the names and input types stored there.
 */
import type { ApiBlock, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { extensionOf, formatLabel, getBlockById } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { firstChainIncompatibility, formatRejection } from './format-compatibility';
import { mergeLimitMessage } from './merge-limit';

/**
 * Changes go into a copy, so the catalogue's own block stays as it is for the other cases. An id
 * that isn't in the catalogue throws at once.
 */
function block(id: string, changes: Partial<ApiBlock> = {}): ApiBlock {
  const found = getBlockById(id);
  if (!found) throw new Error(`No block ${id}`);
  return { ...found, ...changes };
}

it.each([
  ['/a.b/2026.q3.Report.PDF', '.pdf', 'PDF'],
  ['notes.rtf', '.rtf', 'Word'],
  ['README', '', ''],
  ['a.json', '.json', ''],
])('%s has the extension %j, a "%s" file', (name, extension, label) => {
  expect([extensionOf(name), formatLabel(extensionOf(name))]).toEqual([extension, label]);
});

describe('a step', () => {
  // An extension of no known type and a blank list of input types both mean that too little is
  // known to refuse the file. An empty target counts as PDF, just like a missing one, and ".jpg"
  // matches the target "JPEG" because file types are compared, not extensions.
  it.each<[string, Partial<ApiBlock>, ParameterValues, string, string | undefined]>([
    ['optimize-pdf', {}, {}, '.PDF', undefined],
    ['optimize-pdf', {}, {}, '.xyz', undefined],
    ['optimize-pdf', { inputTypes: ' ' }, {}, '.docx', undefined],
    ['optimize-pdf', {}, {}, '.DOCX', '"Optimize PDF" cannot process .docx files (accepts: PDF)'],
    ['pdf-to-pdfa', {}, { to: 'pdfa' }, '.pdf', undefined],
    ['image-to-pdf', {}, {}, '.jpg', undefined],
    [
      'image-to-pdf',
      {},
      { to: 'JPEG' },
      '.jpg',
      '"Image to PDF" would convert .jpg to .jpg — the file is already in that format',
    ],
    [
      'image-to-pdf',
      { inputTypes: 'PDF' },
      { to: '' },
      '.pdf',
      '"Image to PDF" would convert .pdf to .pdf — the file is already in that format',
    ],
  ])('%s %j with %j and a %s file: %s', (id, changes, values, extension, message) => {
    expect(formatRejection(block(id, changes), values, extension)?.message).toBe(message);
  });
});

describe('a chain of steps', () => {
  const steps = (...chain: [id: string, to?: string][]): WorkflowStep[] =>
    chain.map(([id, to]) => ({ id, block: block(id), parameterValues: to === undefined ? {} : { to } }));

  it.each([
    ['that fits', steps(['optimize-pdf'], ['rotate-pdf'])],
    ['whose first format is unknown', steps(['extract-pii'], ['redact-pdf'])],
    ['of one step', steps(['office-to-pdf'])],
  ])('%s is accepted', (_, chain) => {
    expect(firstChainIncompatibility(chain)).toBeUndefined();
  });

  // In both chains the step at 1 writes .docx and the step at 2 refuses it. The producer is the
  // last step that wrote a file, so the merge at 0 in the second chain isn't blamed.
  it.each([
    [steps(['import-data'], ['pdf-to-office', 'docx'], ['optimize-pdf'], ['rotate-pdf']), 2, 1],
    [steps(['merge-pdfs'], ['pdf-to-office', 'docx'], ['extract-tables'], ['merge-pdfs']), 2, 1],
  ])('breaks at the first step that can’t go on', (chain, stepIndex, producerIndex) => {
    expect(firstChainIncompatibility(chain)).toMatchObject({
      stepIndex,
      producerIndex,
      inputFormat: '.docx',
      rejection: { kind: 'unsupported_format' },
    });
  });
});

it('says how many files Merge takes', () => {
  expect(mergeLimitMessage(36, 'had')).toBe('Merges up to 25 files. This folder had 36.');
});
