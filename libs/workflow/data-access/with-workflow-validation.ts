/*
 * Holds the findings in a slice of their own, so setting or clearing them leaves steps and runs
 * alone. `isValid` is derived from the list: an empty one counts as valid, and so does one with
 * only warnings, since it takes an ERROR to make it false.
 */
import { computed } from '@angular/core';
import { patchState, signalStoreFeature, withComputed, withMethods, withState } from '@ngrx/signals';
import type { WorkflowIssue } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';

interface ValidationState {
  readonly issues: readonly WorkflowIssue[];
}

const NO_FINDINGS: ValidationState = { issues: [] };

/** What the validator last found. Whoever changes the steps or shows another workflow keeps it current. */
export function withWorkflowValidation() {
  return signalStoreFeature(
    withState({ validation: NO_FINDINGS }),
    withComputed(({ validation }) => ({
      isValid: computed(() => validation.issues().every(({ level }) => level !== IssueLevel.ERROR)),
    })),
    withMethods((store) => ({
      setValidationResults: (issues: readonly WorkflowIssue[]) => patchState(store, { validation: { issues } }),
      clearValidation: () => patchState(store, { validation: NO_FINDINGS }),
    })),
  );
}
