/*
 * Checks the steps one after another and returns their rows in the order of the steps. Facts that
 * depend on the steps above, such as a locking Protect or what a search has found, are worked out
 * once for the whole list and then looked up by index. Each known step passes through the checks
 * of its place, its settings, its picture and its effect, and can get several rows. The checks
 * return partial rows, and `aboutStep` completes them at the end.
 */
import type { RunFixAction, WorkflowStep } from '@orvend/core-utils';
import { findsBoxes, getFileName } from '@orvend/core-utils';
import type { OpenedStep } from '../opened-step';
import { isKnownStep } from '../opened-step';
import type { FoundBefore } from '../redact-source';
import { foundBeforeSteps, lacksRedactSource } from '../redact-source';
import { lockingProtectSteps, passwordBlocker, settingsError } from '../step-blockers';
import { helps } from '../step-moves';
import { isBlank, PDF_PROPERTIES } from '../step-values';
import type { StepRow } from './about-step';
import { aboutStep } from './about-step';
import { afterProtect, notFirst, notLast, repeated } from './misplaced-steps';
import type { RunCheckItem } from './run-checks';

/** What is wrong with each step by itself or by its place, in the order of the steps. */
export function stepRows(
  steps: readonly OpenedStep[],
  auto: boolean,
  unreadableFiles: readonly string[] = [],
): RunCheckItem[] {
  const locks = lockingProtectSteps(steps);
  const found = foundBeforeSteps(steps);
  return steps.flatMap((step, index) => {
    // An unknown step gets its one row and nothing else, as the other checks read its block. For a
    // known one, the three checks of place are alternatives: a second import step at index 3 is
    // reported as repeated and isn't also told to move first.
    const rows = isKnownStep(step)
      ? [
          // First, since there is no point in asking for the settings of a step that can't open the file.
          afterProtect(steps, step, locks[index]),
          repeated(steps, step, index) ?? notFirst(step, index) ?? notLast(steps, step, index),
          settingsBlocker(steps, step, index + 1, found[index] ?? 'nothing', auto),
          unreadablePicture(step, index + 1, unreadableFiles),
          withoutEffect(step),
        ]
      : [UNKNOWN_STEP];
    // Checks that found nothing are dropped here. `aboutStep` is spread last, so its fields win
    // over any of the same name in the row.
    return rows.flatMap((row) => (row ? { ...row, ...aboutStep(steps, index) } : []));
  });
}

/** The row has no button, since the step's own card removes it. */
const UNKNOWN_STEP: StepRow = {
  id: 'unknown-step',
  severity: 'blocker',
  explanation: "This version of Ostrel Orvend doesn't know this step. Remove it to run the workflow.",
};

function settingsBlocker(
  steps: readonly OpenedStep[],
  step: WorkflowStep,
  stepNumber: number,
  found: FoundBefore,
  auto: boolean,
): StepRow | undefined {
  const openSetting = (label: string, field?: string): RunFixAction => ({
    kind: 'open-setting',
    label,
    stepNumber,
    ...(field !== undefined && { field }),
  });
  // At most one settings row comes out for a step: a password problem hides a missing redact
  // source, and that hides an error in a field.
  const password = passwordBlocker(step, auto);
  if (password !== undefined) {
    const fix = openSetting('Add', 'ownerPassword');
    return { id: 'protect-needs-password', severity: 'blocker', explanation: password, fix };
  }
  if (step.block.method === 'redact' && lacksRedactSource(step, found)) {
    // Moving Redact is offered before adding a search, since a search that is already there only
    // needs Redact closer to it.
    return (
      afterOtherPages(steps, stepNumber, found) ?? {
        id: 'redact-needs-source',
        severity: 'blocker',
        explanation:
          'Needs something to find first. Add “Find personal information” or “Find words to redact” before it.',
        fix: openSetting('Fix'),
      }
    );
  }
  const error = settingsError(steps, step);
  if (!error) return undefined;
  // The field goes into the fix, so that the button can lead to the setting that the sentence is
  // about.
  const [field, explanation] = error;
  return { id: 'step-field-error', severity: 'blocker', explanation, fix: openSetting('Edit', field) };
}

/** There is a search, but the pages have changed since: Redact belongs right after it. */
function afterOtherPages(steps: readonly OpenedStep[], stepNumber: number, found: FoundBefore): StepRow | undefined {
  // Only the steps above Redact are searched, from the nearest one up. An unknown step has no
  // block and is passed over.
  const find = steps.slice(0, stepNumber - 1).findLastIndex(({ block }) => block && findsBoxes(block));
  // `find` counts from 0 and step numbers from 1, so adding 2 gives the number of the step right
  // after the search. With the search at index 1 and Redact as step 5, Redact moves before step 3.
  const afterFind = { stepNumber, beforeStepNumber: find + 2 };
  if (found !== 'void' || !helps(steps, afterFind)) return undefined;
  return {
    id: 'redact-needs-source',
    severity: 'blocker',
    explanation: 'A step above moves what was found to other places. Redact it first.',
    fix: { kind: 'move-step', label: 'Move up', ...afterFind },
  };
}

function unreadablePicture(
  { parameterValues }: WorkflowStep,
  stepNumber: number,
  unreadableFiles: readonly string[],
): StepRow | undefined {
  const field = 'secondFilePath';
  // The path is trimmed before the comparison, which needs an exact match with an entry of the
  // list. The message shows only the file's name, not its full path.
  const picture = parameterValues[field]?.trim() ?? '';
  if (!unreadableFiles.includes(picture)) return undefined;
  return {
    id: 'picture-unreadable',
    severity: 'blocker',
    explanation: `Ostrel Orvend can't read ${getFileName(picture)}. Choose the picture again.`,
    fix: { kind: 'open-setting', label: 'Choose', stepNumber, field },
  };
}

function withoutEffect({ block, parameterValues }: WorkflowStep): StepRow | undefined {
  // Both rows here are only worth checking, so neither keeps the workflow from running.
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
