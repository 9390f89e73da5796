/*
 * Compares step summaries and step pairs with fixed texts and roles, without running a workflow.
 * The steps come from the same workflow helper that the run tests use, or straight from the tool
 * catalogue with default settings. The last test covers how a pair is found by its id and by what
 * a drag carries.
 */
import type { ParameterValues } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { buildDefaultParams } from '../documents/workflow-document';
import type { Steps } from '../runner/testing/run-fixture';
import { workflow } from '../runner/testing/run-fixture';
import { getStepPair, PAIRED_STEP_IDS, pairedStepRoles, pairFromDragId } from './step-pairs';
import { stepSummary } from './step-summary';

describe('the summary of a step', () => {
  // Settings are given as the strings that are stored. Note the two ways of counting pages: a
  // page_index of "2" is page 3, while the page range "3,1-2,2" is already in page numbers and is
  // just sorted, merged and rid of its duplicate.
  it.each<[string, ParameterValues, string]>([
    ['import-data', { dataSourcePath: 'C:\\data\\clients.csv', namingTemplate: '{{name}}' }, 'clients.csv · {{name}}'],
    ['optimize-pdf', { profile: 'minimal-file-size' }, 'Smallest file size'],
    ['ocr-pdf', { language: 'brazilian' }, 'Brazilian Portuguese'],
    ['rotate-pdf', { page_index: '2', amount: '180' }, 'Page 3 · 180°'],
    ['rotate-pdf', { page_index: '-1', amount: '90' }, 'All pages · 90° clockwise'],
    ['rotate-pdf', { page_index: 'x', amount: '45' }, '45'],
    ['delete-pages', { pageIndices: '0,2,3,4' }, 'Pages 1, 3–5'],
    ['split-pdf', { pageIndices: '0,1|2,3' }, '2 files · 1–2, 3–4'],
    ['split-pdf', { pageIndices: '0' }, '1 file · 1'],
    ['merge-pdfs', { mergeOrder: 'natural' }, 'Natural Sort'],
    ['set-pdf-properties', { title: 'a', author: 'b', subject: 'c', keywords: 'd' }, 'Title, author, subject…'],
    ['set-pdf-properties', { title: ' ', author: 'b' }, 'author'],
    ['protect-pdf', { userPassword: 'x', permissions: 'print' }, 'Password to open · Print'],
    ['protect-pdf', { ownerPassword: 'x', permissions: 'print, copy,form' }, 'Anyone can open the files · Password to change · Print · Copy text / graphics'], // prettier-ignore
    ['unprotect-pdf', { password: 'x' }, 'Removes the password it is given'],
    ['watermark-pdf', { secondFilePath: '/a/logo.png', opacity: '0.125' }, 'logo.png · 13% · All pages'],
    ['watermark-pdf', { secondFilePath: '/a/logo.png', opacity: '1.0', pageIndices: '1' }, 'logo.png · Pages 2'],
    ['pdf-to-pdfa', { conformance: '2b' }, 'PDF/A-2b'],
    ['pdf-to-office', { to: 'docx' }, 'Word (.docx)'],
    ['pdf-to-image', { to: 'png', pageRange: '5, 2, 3-3' }, 'PNG · Pages 2–3, 5'],
    ['pdf-to-image', { to: 'png', pageRange: 'two' }, 'PNG · All pages'],
    [
      'extract-pii',
      { piiTypes: 'EMAIL,PHONE,ADDRESS,URL,CREDIT_DEBIT_NUMBER,IBAN,SWIFT_CODE' },
      'Contact details, card numbers · 7 types',
    ],
    ['extract-pii', { piiTypes: 'NAME' }, 'Names and dates · 1 type'],
    ['extract-pii', { piiTypes: 'SHOE_SIZE' }, '1 type'],
    ['extract-text-bounding-boxes', { texts: 'confidential, draft, internal' }, 'confidential, draft · +1 more'],
    ['extract-tables', { pageRange: '3,1-2,2' }, 'Pages 1–3 · as a .json file'],
    ['redact-pdf', {}, 'Blacks out what an earlier step finds'],
  ])('%s with %j: %s', (id, values, summary) => {
    // Each case is a workflow of one step, so exactly one summary has to come back.
    expect(workflow([[id, values]]).map(stepSummary)).toEqual([summary]);
  });

  it('is empty for six new steps, which have nothing to say yet', () => {
    // Goes through the whole catalogue, so a new block whose defaults give no summary breaks this
    // test until it is listed. The ids are expected in the order of the catalogue.
    const steps = TOOL_CATALOG.map((block) => ({ id: '', block, parameterValues: buildDefaultParams(block) }));
    expect(steps.filter((step) => !stepSummary(step)).map(({ block }) => block.id)).toEqual([
      'import-data',
      'delete-pages',
      'set-pdf-properties',
      'unprotect-pdf',
      'extract-pii',
      'extract-text-bounding-boxes',
    ]);
  });
});

describe('a pair of steps', () => {
  // Roles are keyed by the index of the step, from 0. In the second case the last redaction
  // follows another redaction, which finds nothing, so it gets no role. In the third, one
  // redaction has no step before it and the other is cut off from its finder by the step between
  // them.
  it.each<[Steps, [number, string][]]>([
    [['flatten-pdf', 'extract-pii', 'redact-pdf'], [[1, 'find'], [2, 'redact']]], // prettier-ignore
    [['extract-pii', 'redact-pdf', 'redact-pdf'], [[0, 'find'], [1, 'redact']]], // prettier-ignore
    [['redact-pdf', 'extract-pii', 'flatten-pdf', 'redact-pdf'], []],
  ])('stands side by side: %j', (steps, roles) => {
    // Spreading the map gives its entries in the order of insertion, the finding step before the
    // redacting one.
    expect([...pairedStepRoles(workflow(steps))]).toEqual(roles);
  });

  it('is found by its own id', () => {
    // Both pairs end in the same redaction step, which the set holds once. Sorting a copy makes
    // the order of the pairs irrelevant.
    expect([...PAIRED_STEP_IDS].sort()).toEqual(['extract-pii', 'extract-text-bounding-boxes', 'redact-pdf']);
    expect(getStepPair('redact-specific-words')?.find.id).toBe('extract-text-bounding-boxes');
    // A payload needs both the prefix and the id of a pair. The second lacks the prefix, the third
    // is a plain block id, and the fourth has the prefix before an id that belongs to a block.
    expect(
      ['pair:redact-personal-information', 'redact-personal-information', 'redact-pdf', 'pair:redact-pdf'].map(
        (payload) => pairFromDragId(payload)?.name,
      ),
    ).toEqual(['Redact personal information', undefined, undefined, undefined]);
  });
});
