import type { RunFixAction, WorkflowStep } from '@orvend/core-utils';
import { firstChainIncompatibility, formatLabel } from '../format-compatibility';
import type { OpenedStep } from '../opened-step';
import { isKnownStep, stepHeading } from '../opened-step';
import type { FoundBefore } from '../redact-source';
import { foundBeforeSteps, lacksRedactSource } from '../redact-source';
import { lockingProtectSteps, passwordBlocker, RUN_BLOCKER_MESSAGES } from '../step-blockers';
import { stepFieldErrors } from '../step-field-errors';
import { isBlank, PDF_PROPERTIES } from '../step-values';
import type { RunCheckItem } from './run-checks';

type Row = Pick<RunCheckItem, 'id' | 'severity' | 'explanation' | 'fix' | 'card'>;

/** What every row about a step has in common. */
export function aboutStep(steps: readonly OpenedStep[], stepIndex: number) {
  const blockId = steps[stepIndex]?.block?.id;
  return { icon: 'step', title: stepHeading(steps, stepIndex), stepIndex, ...(blockId && { blockId }) } as const;
}

/** What is wrong with each step by itself or by its place, in the order of the steps. */
export function stepRows(steps: readonly OpenedStep[], auto: boolean): RunCheckItem[] {
  const locks = lockingProtectSteps(steps);
  const found = foundBeforeSteps(steps);
  return steps.flatMap((step, index) => {
    const rows = isKnownStep(step)
      ? [
          // First, since there is no point in asking for the settings of a step that can't open the file.
          afterProtect(locks[index]),
          settingsBlocker(step, index + 1, found[index] ?? 'nothing', auto),
          withoutEffect(step),
        ]
      : [UNKNOWN_STEP];
    return rows.flatMap((row) => (row ? { ...row, ...aboutStep(steps, index) } : []));
  });
}

/** There is nothing to press: the step's own card removes it. */
const UNKNOWN_STEP: Row = {
  id: 'unknown-step',
  severity: 'blocker',
  explanation: "This version of Ostrel Orvend doesn't know this step. Remove it to run the workflow.",
};

function afterProtect(protect: number | undefined): Row | undefined {
  if (protect === undefined) return undefined;
  return {
    id: 'step-after-protect',
    severity: 'blocker',
    explanation: RUN_BLOCKER_MESSAGES.protectedFiles,
    fix: { kind: 'move-step', label: 'Move Protect last', stepNumber: protect + 1 },
    card: {
      line: 'Runs after Protect PDF',
      consequence:
        "Protect PDF locks your files, so the steps after it can't change them. " +
        'Move Protect PDF to the end of the workflow.',
      fixLabel: 'Move Protect PDF to the end',
    },
  };
}

function settingsBlocker(step: WorkflowStep, stepNumber: number, found: FoundBefore, auto: boolean): Row | undefined {
  const openSetting = (label: string, field?: string): RunFixAction => ({
    kind: 'open-setting',
    label,
    stepNumber,
    ...(field !== undefined && { field }),
  });
  const password = passwordBlocker(step, auto);
  if (password !== undefined) {
    const fix = openSetting('Add', 'ownerPassword');
    return { id: 'protect-needs-password', severity: 'blocker', explanation: password, fix };
  }
  if (step.block.method === 'redact' && lacksRedactSource(step, found)) {
    return {
      id: 'redact-needs-source',
      severity: 'blocker',
      explanation:
        'Needs something to find first. Add “Find personal information” or “Find words to redact” before it.',
      fix: openSetting('Fix'),
    };
  }
  const [fieldError] = stepFieldErrors(step.block, step.parameterValues);
  if (!fieldError) return undefined;
  const [field, explanation] = fieldError;
  return { id: 'step-field-error', severity: 'blocker', explanation, fix: openSetting('Edit', field) };
}

function withoutEffect({ block, parameterValues }: WorkflowStep): Row | undefined {
  if (block.method === 'set-properties' && isBlank(parameterValues, ...PDF_PROPERTIES)) {
    return {
      id: 'set-properties-empty',
      severity: 'worth-checking',
      explanation: "Nothing is filled in, so it won't change the files.",
    };
  }
  if (block.method === 'unprotect' && isBlank(parameterValues, 'password')) {
    return {
      id: 'unprotect-no-password',
      severity: 'worth-checking',
      explanation: 'No password, so it will fail on protected files.',
    };
  }
  return undefined;
}

/** On the first step that can't read what the steps above it write. */
export function brokenChainRow(steps: readonly OpenedStep[]): RunCheckItem | undefined {
  const broken = firstChainIncompatibility(steps);
  const type = formatLabel(broken?.inputFormat ?? '');
  if (!broken || !type) return undefined;
  return {
    id: 'step-cannot-open-input',
    severity: 'blocker',
    ...aboutStep(steps, broken.stepIndex),
    explanation: `Can't open ${type} files from the steps above. Move this step higher up.`,
    fix: {
      kind: 'move-step',
      label: 'Move up',
      stepNumber: broken.stepIndex + 1,
      beforeStepNumber: broken.producerIndex + 1,
    },
    card: {
      line: `Can't open ${type} files`,
      consequence:
        `After the steps above, your files are ${type} files, and this step can't use them. ` +
        'Move it higher up in the workflow.',
      fixLabel: 'Move it up',
    },
  };
}
