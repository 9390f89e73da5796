/*
 * Maps the method of a block to the function that judges such a step. Each function reads what it
 * needs from the judged step: its values, its place among the steps, what earlier Find steps left
 * for it, or the names of the source files. It returns its findings in reading order, with
 * undefined for a rule that doesn't apply, so whoever calls it has to drop those. A method without
 * an entry has no rules here. A repeated Import data step gets a single error instead of the full
 * check, so the variables of the workflow are judged just once.
 */
import type { BlockMethod } from '@orvend/core-utils';
import { MAX_MERGE_FILES } from '../merge-limit';
import { lacksRedactSource } from '../redact-source';
import { isBlank, PDF_PROPERTIES, unreadablePage } from '../step-values';
import { validateImportData } from './import-data';
import type { JudgedStep, StepRules } from './rule';
import { error, hasMethod, info, warning } from './rule';
import { validateWatermark } from './watermark';

/**
 * A step with permissions but no password at all gets this warning and the error about the missing
 * owner password.
 */
export const PROTECT_NO_PASSWORD_WARNING = 'Protect has no owner or user password — it will have no effect.';

/** By the method of a step's block. */
export const RULES_BY_METHOD: ReadonlyMap<BlockMethod, StepRules> = new Map<BlockMethod, StepRules>([
  [
    'import-data',
    (judged) =>
      isRepeated(judged)
        ? [error(true, 'Only one Import data step is allowed per workflow.')]
        : validateImportData(judged),
  ],
  [
    'delete',
    ({ step: { parameterValues: values } }) => {
      // Holds the first text that can't be read as a page, for the message to quote, or undefined
      // if there is none.
      const page = unreadablePage(values['pageIndices'] ?? '');
      return [
        error(isBlank(values, 'pageIndices'), 'Delete pages needs at least one page index.'),
        error(page !== undefined, `Delete pages page indices must be whole numbers (got "${page}").`),
      ];
    },
  ],
  [
    'split',
    ({ step: { parameterValues: values }, isLast }) => [
      error(isBlank(values, 'pageIndices'), 'Split needs page ranges.'),
      warning(
        !isBlank(values, 'pageIndices') && !values['pageIndices']?.includes('|'),
        "Split has a single range — use '|' to separate ranges into multiple files.",
      ),
      error(!isLast, 'Split produces multiple files and must be the last step.'),
    ],
  ],
  [
    'protect',
    ({ step: { parameterValues: values } }) => [
      warning(isBlank(values, 'ownerPassword', 'userPassword'), PROTECT_NO_PASSWORD_WARNING),
      error(
        isBlank(values, 'ownerPassword') && !isBlank(values, 'permissions'),
        'Allowed Permissions require an Owner Password — set one, or clear the permissions.',
      ),
    ],
  ],
  [
    'unprotect',
    ({ step: { parameterValues: values } }) => [
      warning(isBlank(values, 'password'), 'Unprotect has no password — it will fail on password-protected PDFs.'),
    ],
  ],
  [
    'redact',
    ({ step, found }) => [
      error(lacksRedactSource(step, found), 'Redact needs either an upstream Extract step or manual redactions.'),
      info(
        found === 'boxes' && !isBlank(step.parameterValues, 'redactions'),
        'Redact has both upstream boxes and manual redactions — the manual ones are ignored.',
      ),
    ],
  ],
  [
    'set-properties',
    ({ step: { parameterValues: values } }) => [
      warning(isBlank(values, ...PDF_PROPERTIES), 'Set Properties has no values — it will have no effect.'),
    ],
  ],
  ['watermark', validateWatermark],
  [
    'text-bounding-boxes',
    (judged) => [
      error(isBlank(judged.step.parameterValues, 'texts'), 'Find words to redact needs at least one search string.'),
      info(!isRedactedLater(judged), 'No Redact step follows — the captured boxes will not be used.'),
    ],
  ],
  [
    'pii-bounding-boxes',
    (judged) => [
      error(
        isBlank(judged.step.parameterValues, 'piiTypes'),
        'Find personal information needs at least one PII type selected.',
      ),
      info(!isRedactedLater(judged), 'No Redact step follows — the detected PII will not be redacted.'),
    ],
  ],
  [
    'merge',
    (judged) => {
      // With 28 files this is 3, the number to remove; exactly 25 gives 0 and passes. While the
      // files aren't known the list is empty, so the result is negative and the rule stays silent.
      const excess = judged.context.sourceFileNames.length - MAX_MERGE_FILES;
      return [
        error(isRepeated(judged), 'Only one Merge step is supported per workflow.'),
        error(excess > 0, `Merge accepts at most ${MAX_MERGE_FILES} files — remove ${excess} to continue.`),
      ];
    },
  ],
]);

/**
 * The first step of a method finds itself, so only later ones count as repeated: with merges at 1
 * and 3, the search gives 1, which is below 3 but not below 1. This needs `index` to be the step's
 * position in `steps`.
 */
function isRepeated({ step, index, steps }: JudgedStep): boolean {
  return steps.findIndex(hasMethod(step.block.method)) < index;
}

/**
 * Looking from the end is enough, since the last Redact step follows if any does. Without one the
 * result is -1, which is never above an index.
 */
function isRedactedLater({ index, steps }: JudgedStep): boolean {
  return steps.findLastIndex(hasMethod('redact')) > index;
}
