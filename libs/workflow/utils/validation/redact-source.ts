import type { BlockMethod, WorkflowStep } from '@orvend/core-utils';
import { findsBoxes } from '@orvend/core-utils';
import { buildMethodName } from '../runner/request/target';
import type { OpenedStep } from './opened-step';
import { isKnownStep } from './opened-step';
import { isBlank } from './step-values';

/** Whether a method moves content to other pages or places. */
const MOVES_CONTENT: Readonly<Record<BlockMethod, boolean>> = {
  'import-data': false,
  flatten: false,
  optimize: false,
  ocr: false,
  rotate: false,
  delete: true,
  split: false,
  merge: true,
  'set-properties': false,
  protect: false,
  unprotect: false,
  watermark: false,
  redact: false,
  convert: true,
  'pii-bounding-boxes': false,
  invoices: false,
  'text-bounding-boxes': false,
  tables: false,
  forms: false,
  properties: false,
};

/** Whether a run redacts nothing any more by what a Find step found before this step. PDF/A keeps every place. */
export function voidsFoundBoxes(step: WorkflowStep): boolean {
  return MOVES_CONTENT[step.block.method] && buildMethodName(step) !== 'to-pdfa';
}

/** What the Find steps before a step leave for it; "taken" when a Redact step has used it up. */
export type FoundBefore = 'nothing' | 'boxes' | 'taken' | 'void';

/** For every step, as a run of the whole workflow would have it. */
export function foundBeforeSteps(steps: readonly OpenedStep[]): FoundBefore[] {
  let found: FoundBefore = 'nothing';
  return steps.map((step) => {
    const before = found;
    if (isKnownStep(step)) found = foundAfter(step, before);
    return before;
  });
}

function foundAfter(step: WorkflowStep, before: FoundBefore): FoundBefore {
  const found = findsBoxes(step.block) ? 'boxes' : before;
  if (found !== 'nothing' && voidsFoundBoxes(step)) return 'void';
  return found === 'boxes' && step.block.method === 'redact' ? 'taken' : found;
}

/** Whether the Redact step that follows a Find step would have nothing to go by without it. */
export function isRedactLostWithout(steps: readonly OpenedStep[], find: number): boolean {
  const left = steps.toSpliced(find, 1);
  const redact = left[find];
  return redact !== undefined && lacksRedactSource(redact, foundBeforeSteps(left)[find] ?? 'nothing');
}

/** Whether a Redact step has nothing to go by. A run refuses it after a void search even if areas are typed in. */
export function lacksRedactSource({ parameterValues }: OpenedStep, found: FoundBefore): boolean {
  return found === 'void' || (found !== 'boxes' && isBlank(parameterValues, 'redactions'));
}
