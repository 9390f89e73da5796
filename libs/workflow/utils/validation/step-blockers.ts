import type { WorkflowIssue, WorkflowStep } from '@orvend/core-utils';
import { IssueLevel, isLockedPassword } from '@orvend/core-utils';
import { hasUnresolved } from '../runner/request/template-variables';
import type { OpenedStep } from './opened-step';
import { isKnownStep, stepHeading } from './opened-step';
import { hasMethod } from './rules/rule';
import { PROTECT_NO_PASSWORD_WARNING } from './rules/step-rules';
import { stepFieldErrors } from './step-field-errors';
import { isBlank } from './step-values';
import type { ValidationContext } from './workflow-validator';
import { validateWorkflow } from './workflow-validator';

export const RUN_BLOCKER_MESSAGES = {
  protectedFiles: "Can't change protected files. Move Protect PDF to the end.",
  needsPassword: 'Needs a password.',
  needsPasswordAutomatic: "Needs a password. Automatic runs can't ask for one.",
  passwordLocked: "This password can't be opened. Unlock your key ring, or type it again.",
  noDataFile: 'Names in {{ }} stand for columns of a data file, and there is none. Type them without the braces.',
} as const;

/** For every step, the index of the Protect step before it that keeps it from changing its files, if there is one. */
export function lockingProtectSteps(steps: readonly OpenedStep[]): (number | undefined)[] {
  let protect: number | undefined;
  return steps.map(({ block }, index) => {
    if (block?.method === 'unprotect') protect = undefined;
    const lock = block && protect;
    if (block?.method === 'protect') protect = index;
    return lock;
  });
}

/** What a Protect step without any password says; undefined for every other step. */
export function passwordBlocker({ block, parameterValues }: WorkflowStep, automatic: boolean): string | undefined {
  if (block.method !== 'protect' || !isBlank(parameterValues, 'ownerPassword', 'userPassword')) return undefined;
  return automatic ? RUN_BLOCKER_MESSAGES.needsPasswordAutomatic : RUN_BLOCKER_MESSAGES.needsPassword;
}

/** The first parameter with something wrong, and what that is. */
export function settingsError(
  steps: readonly OpenedStep[],
  { block, parameterValues }: WorkflowStep,
): readonly [name: string, message: string] | undefined {
  // Nothing to keep a person from changing the other settings, but without it, everybody could open the files.
  const locked = Object.keys(parameterValues).find((name) => isLockedPassword(parameterValues[name] ?? ''));
  if (locked !== undefined) return [locked, RUN_BLOCKER_MESSAGES.passwordLocked];
  const [fieldError] = stepFieldErrors(block, parameterValues);
  if (fieldError || steps.some(hasMethod('import-data'))) return fieldError;
  // The run would fail for every document, after the steps before this one were paid for.
  const name = Object.keys(parameterValues).find((name) => hasUnresolved(parameterValues[name] ?? ''));
  return name === undefined ? undefined : [name, RUN_BLOCKER_MESSAGES.noDataFile];
}

/** The few reasons why a step can't run, in words that fit on its card. */
export function stepBlockers(steps: readonly OpenedStep[], automatic: boolean): WorkflowIssue[] {
  const locks = lockingProtectSteps(steps);
  return steps.flatMap((step, stepIndex) => {
    if (!isKnownStep(step)) return [];
    const [, error] = settingsError(steps, step) ?? [];
    return [
      locks[stepIndex] === undefined ? undefined : RUN_BLOCKER_MESSAGES.protectedFiles,
      // The missing password comes first: a new Protect step has a permission ticked, which is an error without it.
      passwordBlocker(step, automatic) ?? error,
    ].flatMap((message) => (message === undefined ? [] : { level: IssueLevel.ERROR, message, stepIndex }));
  });
}

/** What the builder judges a workflow by: where a blocker speaks about a step's settings, the validator is silent. */
export function validateForRun(
  steps: readonly OpenedStep[],
  context: ValidationContext,
  automatic: boolean,
): WorkflowIssue[] {
  const blockers = stepBlockers(steps, automatic);
  const spokenFor = new Set(
    blockers.filter(({ message }) => message !== RUN_BLOCKER_MESSAGES.protectedFiles).map((issue) => issue.stepIndex),
  );
  const others = validateWorkflow(steps, context).filter(
    ({ level, message, stepIndex }) =>
      !spokenFor.has(stepIndex) || (level !== IssueLevel.ERROR && message !== PROTECT_NO_PASSWORD_WARNING),
  );
  return [...others, ...blockers];
}

/** The first thing in the way, in one line; "" when nothing is. Steps come before the workflow as a whole. */
export function firstBlockerLine(steps: readonly OpenedStep[], issues: readonly WorkflowIssue[]): string {
  const errors = issues.filter(({ level }) => level === IssueLevel.ERROR);
  const ofStep = errors.find(({ stepIndex }) => stepIndex >= 0);
  return ofStep ? `${stepHeading(steps, ofStep.stepIndex)}: ${ofStep.message}` : (errors[0]?.message ?? '');
}
