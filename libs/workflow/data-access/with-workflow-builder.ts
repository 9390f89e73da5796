import { computed } from '@angular/core';
import { patchState, signalStoreFeature, withComputed, withMethods, withState } from '@ngrx/signals';
import type { WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { isKnownStep, movedSteps } from '@orvend/workflow-utils';

/** "edit": somebody authored the steps; "load": they were put there, by opening a workflow or clearing the builder. */
export type StepsOrigin = 'edit' | 'load';

export interface BuilderState {
  /** Another list only when the steps have changed: Undo and the usage events tell by it. */
  readonly steps: readonly OpenedStep[];
  readonly name: string;
  readonly description: string;
  readonly stepsOrigin: StepsOrigin;
}

interface WorkflowMeta {
  readonly name?: string | undefined;
  readonly description?: string | undefined;
}

const EMPTY: BuilderState = { steps: [], name: '', description: '', stepsOrigin: 'load' };

/** The workflow that is open in the builder. */
export function withWorkflowBuilder() {
  return signalStoreFeature(
    withState({ builder: EMPTY }),
    withComputed(({ builder }) => ({ hasSteps: computed(() => builder.steps().length > 0) })),
    withMethods((store) => {
      const change = (changes: Partial<BuilderState>) =>
        patchState(store, ({ builder }) => ({ builder: { ...builder, ...changes } }));

      const edit = (steps: readonly OpenedStep[]) => {
        const current = store.builder.steps();
        const isSame = steps.length === current.length && steps.every((step, index) => step === current[index]);
        if (!isSame) change({ steps, stepsOrigin: 'edit' });
      };

      /** A step that this version doesn't know stays as it was stored. */
      const editStep = (index: number, changed: (step: WorkflowStep) => WorkflowStep) =>
        edit(store.builder.steps().map((step, i) => (i === index && isKnownStep(step) ? changed(step) : step)));

      return {
        /** Without an index in the list the step goes last. */
        addStep(step: OpenedStep, index = -1): void {
          const steps = store.builder.steps();
          edit(steps.toSpliced(index >= 0 && index <= steps.length ? index : steps.length, 0, step));
        },

        removeStep: (index: number) => edit(store.builder.steps().filter((_, i) => i !== index)),

        /** Moves `count` steps together; `to` is their place among the others. */
        moveStep: (from: number, to: number, count = 1) => edit(movedSteps(store.builder.steps(), { from, to, count })),

        changeStepParameter: (index: number, name: string, value: string) =>
          editStep(index, (step) =>
            step.parameterValues[name] === value
              ? step
              : { ...step, parameterValues: { ...step.parameterValues, [name]: value } },
          ),

        togglePauseForReview: (index: number) =>
          editStep(index, (step) => ({ ...step, pauseForReview: !step.pauseForReview })),

        toggleReviewMergeOrder: (index: number) =>
          editStep(index, (step) => ({ ...step, reviewMergeOrder: !step.reviewMergeOrder })),

        /** Shows this very list, in one change. */
        replaceSteps: (steps: readonly OpenedStep[], stepsOrigin: StepsOrigin) => change({ steps, stepsOrigin }),

        /** Leaves what isn't given as it is. */
        setWorkflowMeta: ({ name = store.builder.name(), description = store.builder.description() }: WorkflowMeta) =>
          change({ name, description }),

        clearWorkflow: () => patchState(store, { builder: EMPTY }),

        markSaved: (name: string) => change({ name }),
      };
    }),
  );
}
