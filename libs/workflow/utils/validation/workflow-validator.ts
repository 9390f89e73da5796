/*
 * Collects what is wrong with a workflow: first the issues of each step in step order, then those
 * of the workflow as a whole. A step is judged by the rules registered for its method and by two
 * rules that apply whatever the method. What was found before each step is worked out once for the
 * whole list and handed to the rules by index. Nothing is kept between calls.
 */
import type { WorkflowIssue } from '@orvend/core-utils';
import { IssueLevel, StepOutputType } from '@orvend/core-utils';
import { isCloudOnlyForRun, LOCAL_MODE_CLOUD_STEP_ERROR } from '../local-engine/execution-mode-view';
import { firstChainIncompatibility } from './format-compatibility';
import type { OpenedStep } from './opened-step';
import { isKnownStep, stepName } from './opened-step';
import { foundBeforeSteps } from './redact-source';
import type { Finding, JudgedStep, ValidationContext } from './rules/rule';
import { error, hasMethod } from './rules/rule';
import { RULES_BY_METHOD } from './rules/step-rules';

export type { ValidationContext } from './rules/rule';

/** Everything that is wrong with a workflow, always in the same order. Only an error keeps it from running. */
export function validateWorkflow(
  steps: readonly OpenedStep[],
  context: ValidationContext = { sourceFileNames: [] },
): WorkflowIssue[] {
  // An index of -1 marks an issue that belongs to no single step.
  if (steps.length === 0) return [issue(-1, 'The workflow has no steps.')];
  const found = foundBeforeSteps(steps);
  const ofSteps = steps.flatMap((step, index) => {
    if (!isKnownStep(step)) return issue(index, 'Step has no associated tool.');
    const isLast = index === steps.length - 1;
    const findings = judge({ step, index, isLast, found: found[index] ?? 'nothing', steps, context });
    // Rules that found nothing leave undefined in the list, and the empty array makes flatMap drop
    // it.
    return findings.flatMap((finding) => (finding ? { stepIndex: index, ...finding } : []));
  });
  return [...ofSteps, ...repeatedProtection(steps), ...brokenChain(steps)];
}

const issue = (stepIndex: number, message: string, level: IssueLevel = IssueLevel.ERROR): WorkflowIssue => ({
  level,
  message,
  stepIndex,
});

/**
 * A method without an entry in the map gets just the two general rules.
 */
function judge(judged: JudgedStep): (Finding | undefined)[] {
  const { block } = judged.step;
  return [
    error(judged.context.executionMode === 'local' && isCloudOnlyForRun(block.method), LOCAL_MODE_CLOUD_STEP_ERROR),
    ...(RULES_BY_METHOD.get(block.method)?.(judged) ?? []),
    error(
      block.outputType === StepOutputType.JSON && !judged.isLast,
      `"${block.name}" produces JSON and must be the last step.`,
    ),
  ];
}

/**
 * One warning for the whole workflow, whether two steps protect or five.
 */
function repeatedProtection(steps: readonly OpenedStep[]): WorkflowIssue[] {
  if (steps.filter(hasMethod('protect')).length < 2) return [];
  const message = 'Multiple Protect steps — only the last password set will apply; the earlier ones waste credits.';
  return [issue(-1, message, IssueLevel.WARNING)];
}

/**
 * Reports the first break alone. The issue sits on the step at `stepIndex`, while its message
 * names the producer.
 */
function brokenChain(steps: readonly OpenedStep[]): WorkflowIssue[] {
  const broken = firstChainIncompatibility(steps);
  const producer = broken && steps[broken.producerIndex];
  if (!producer) return [];
  const { stepIndex, inputFormat, rejection } = broken;
  return [issue(stepIndex, `${rejection.message} — "${stepName(producer)}" produces ${inputFormat} files.`)];
}
