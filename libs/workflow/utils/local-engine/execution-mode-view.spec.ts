/*
 * Checks against the real tool catalog which methods need the cloud, and which badge a step gets
 * in a given execution mode.
 */
import { TOOL_CATALOG } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { getStepExecutionBadge, isCloudOnlyForRun, workflowHasCloudOnlySteps } from './execution-mode-view';
import { LOCAL_OP_NAMES } from './operation-params';

it('lets the eight local steps and the data step run without the cloud', () => {
  const free = TOOL_CATALOG.filter((block) => !isCloudOnlyForRun(block.method)).map((block) => block.method);
  // Sorted on both sides because order doesn't matter; a tool added to just one of the lists fails
  // here.
  expect(free.sort()).toEqual([...LOCAL_OP_NAMES, 'import-data'].sort());
  // Only "ROTATE" is free, as case is ignored; the other five, null and undefined included, need
  // the cloud.
  expect(['ROTATE', 'OCR', 'teleport', '', null, undefined].map(isCloudOnlyForRun)).toEqual([
    false,
    ...Array<boolean>(5).fill(true),
  ]);
  expect(workflowHasCloudOnlySteps(['import-data', 'rotate'])).toBe(false);
  expect(workflowHasCloudOnlySteps(['rotate', 'ocr'])).toBe(true);
});

it('shows where a step is meant to run', () => {
  // The last step has no block and counts as a cloud step.
  const steps = [...['rotate', 'ocr', 'import-data'].map((method) => ({ block: { method } })), {}];
  const badges = (mode: 'cloud' | 'local' | 'hybrid') => steps.map((step) => getStepExecutionBadge(step, mode));
  expect(badges('cloud')).toEqual([undefined, undefined, undefined, undefined]);
  expect(badges('hybrid')).toEqual(['local', 'cloud', undefined, 'cloud']);
  expect(badges('local')).toEqual(['local', undefined, undefined, undefined]);
});
