import type { RunFixAction, WorkflowStep } from '@orvend/core-utils';
import { firstChainIncompatibility, formatLabel } from '../format-compatibility';
import type { OpenedStep } from '../opened-step';
import { isKnownStep, stepHeading, stepName } from '../opened-step';
import type { FoundBefore } from '../redact-source';
import { foundBeforeSteps, lacksRedactSource } from '../redact-source';
import { lockingProtectSteps, passwordBlocker, RUN_BLOCKER_MESSAGES } from '../step-blockers';
import { stepFieldErrors } from '../step-field-errors';
import { excludeEachOther, helps } from '../step-moves';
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
          afterProtect(steps, step, locks[index]),
          settingsBlocker(step, index + 1, found[index] ?? 'nothing', auto),
          withoutEffect(step),
        ]
      : [UNKNOWN_STEP];
    return rows.flatMap((row) => (row ? { ...row, ...aboutStep(steps, index) } : []));
  });
}

/** The row has no button, since the step's own card removes it. */
const UNKNOWN_STEP: Row = {
  id: 'unknown-step',
  severity: 'blocker',
  explanation: "This version of Ostrel Orvend doesn't know this step. Remove it to run the workflow.",
};

function afterProtect(
  steps: readonly OpenedStep[],
  step: WorkflowStep,
  protectIndex: number | undefined,
): Row | undefined {
  const protect = protectIndex === undefined ? undefined : steps[protectIndex];
  if (protectIndex === undefined || !protect) return undefined;
  const about = { id: 'step-after-protect', severity: 'blocker' } as const;
  const line = 'Runs after Protect PDF';
  if (excludeEachOther(protect, step)) return { ...about, ...apart(step, protect, line) };
  return {
    ...about,
    explanation: RUN_BLOCKER_MESSAGES.protectedFiles,
    fix: { kind: 'move-step', label: 'Move Protect last', stepNumber: protectIndex + 1 },
    card: {
      line,
      consequence:
        "Protect PDF locks your files, so the steps after it can't change them. " +
        'Move Protect PDF to the end of the workflow.',
      fixLabel: 'Move Protect PDF to the end',
    },
  };
}

/** For two steps that no order makes compatible. There is no button: the person decides which of them goes. */
function apart(step: OpenedStep, other: OpenedStep, line: string): Pick<RunCheckItem, 'explanation' | 'card'> {
  const [name, otherName] = [stepName(step), stepName(other)];
  const both = name === otherName ? `Two “${name}” steps` : `“${name}” and “${otherName}”`;
  const explanation = `${both} can't stand in one workflow. Remove one of them, and build another workflow for it.`;
  return { explanation, card: { line, consequence: explanation } };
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
  const step = broken && steps[broken.stepIndex];
  if (!step || !type) return undefined;
  const { stepIndex, producerIndex } = broken;
  const about = { id: 'step-cannot-open-input', severity: 'blocker', ...aboutStep(steps, stepIndex) } as const;
  const line = `Can't open ${type} files`;
  const above = steps.slice(0, producerIndex + 1).map((other, index) => ({ other, beforeStepNumber: index + 1 }));
  const place = above.findLast(({ beforeStepNumber }) => helps(steps, { stepNumber: stepIndex + 1, beforeStepNumber }));
  if (!place) {
    const rival = above.findLast(({ other }) => excludeEachOther(other, step)) ?? above.at(-1);
    return rival && { ...about, ...apart(step, rival.other, line) };
  }
  const { beforeStepNumber } = place;
  return {
    ...about,
    explanation: `Can't open ${type} files from the steps above. Move this step higher up.`,
    fix: { kind: 'move-step', label: 'Move up', stepNumber: stepIndex + 1, beforeStepNumber },
    card: {
      line,
      consequence:
        `After the steps above, your files are ${type} files, and this step can't use them. ` +
        'Move it higher up in the workflow.',
      fixLabel: 'Move it up',
    },
  };
}
