/*
 * Checks the file size limit and the credit price of whole workflows, both of which depend on the
 * execution mode and on whether a step needs the cloud.
 */
import type { ExecutionMode } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import type { Steps } from '../runner/testing/run-fixture';
import { workflow } from '../runner/testing/run-fixture';
import { estimateCredits } from './credit-estimate';
import { findOversizedFiles } from './file-size-preflight';

const MIB = 1024 * 1024;

// One step that needs the cloud lowers the limit of a hybrid run, but in local mode the steps
// aren't asked.
it.each<[Steps, ExecutionMode, 'local' | 'cloud']>([
  [['rotate-pdf'], 'cloud', 'cloud'],
  [['rotate-pdf', 'merge-pdfs'], 'hybrid', 'local'],
  [['rotate-pdf', 'office-to-pdf'], 'hybrid', 'cloud'],
  [['import-data', 'rotate-pdf'], 'hybrid', 'cloud'],
  [['office-to-pdf'], 'local', 'local'],
  [[], 'hybrid', 'local'],
])('%j in %s mode meet the limit of the %s side', (steps, mode, scope) => {
  const limitBytes = (scope === 'local' ? 150 : 100) * MIB;
  // The first file is exactly at the limit and passes; the second is one byte over and is the only
  // one reported.
  const files = [0, 1].map((more) => ({ name: `${more}.pdf`, sizeBytes: limitBytes + more }));
  expect(findOversizedFiles(files, workflow(steps), mode)).toEqual([{ ...files[1], limitBytes, scope }]);
});

// Left-out arguments mean one file in the cloud: 1 + 10 + 0 = 11. With -4 pages the step priced by
// page costs 0, so 7 files cost 7 × (0 + 1) = 7.
it.each<[Steps, number, number | undefined, ExecutionMode | undefined, number, number[]]>([
  [['rotate-pdf', 'ocr-pdf', 'import-data'], 10, undefined, undefined, 11, [1, 10, 0]],
  [['rotate-pdf', 'ocr-pdf'], 10, 3, 'hybrid', 30, [0, 10]],
  [['ocr-pdf', 'optimize-pdf'], -4, 7, 'cloud', 7, [0, 1]],
  [['optimize-pdf'], 1, -2, 'local', 0, [1]],
  [[], 10, 5, 'cloud', 0, []],
])('%j with %i pages and %s files in %s mode cost %i credits', (steps, pages, files, mode, total, breakdown) => {
  expect(estimateCredits(workflow(steps), pages, files, mode)).toEqual({ total, breakdown });
});
