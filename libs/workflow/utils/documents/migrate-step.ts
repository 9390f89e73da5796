import type { PersistedStep } from '@orvend/core-utils';

/** Brings a step that was stored under an earlier catalogue up to the present one. */
export function migratePersistedStep(step: PersistedStep): PersistedStep {
  switch (step.blockMethod) {
    case 'compress':
      return {
        ...step,
        blockMethod: 'optimize',
        blockName: 'Optimize PDF',
        parameterValues: { profile: 'minimal-file-size' },
      };
    case 'extract-expense-data':
      return { ...step, blockMethod: 'invoices' };
    case 'rotate':
      // Such a step turned the first page only; the present default would turn them all.
      return 'page_index' in step.parameterValues
        ? step
        : { ...step, parameterValues: { ...step.parameterValues, page_index: '0' } };
    default:
      return step;
  }
}
