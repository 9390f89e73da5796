import { effect, inject, untracked } from '@angular/core';
import { signalStoreFeature, type, withHooks } from '@ngrx/signals';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { structureSnapshot } from '@orvend/workflow-utils';
import type { BuilderState } from './with-workflow-builder';

/** Reports what the open workflow is made of each time somebody has changed that, whoever and on whatever page. */
export function withWorkflowStructureAnalytics() {
  return signalStoreFeature(
    { state: type<{ builder: BuilderState }>() },
    withHooks({
      onInit({ builder }, analytics = inject(AnalyticsService), workflows = inject(WorkflowManagerService)) {
        let lastChain: string | undefined;
        /** The open workflow, once it was seen in the list of saved ones. */
        let listedId: string | undefined;

        // An effect runs once after several changes at the same time, and so reports only their result.
        effect(() => {
          const workflowId = workflows.id();
          const isAuthored = builder.stepsOrigin() === 'edit';
          const { chain, properties } = structureSnapshot(workflowId, builder.steps());
          // A change of the list is no reason to look again.
          const isListed = untracked(workflows.savedWorkflows).some(({ id }) => id === workflowId);
          const wasListed = listedId === workflowId;
          listedId = isListed || wasListed ? workflowId : undefined;

          const isChanged = chain !== lastChain;
          lastChain = chain;
          // A deleted workflow may still be on screen.
          if (isAuthored && isChanged && (isListed || !wasListed)) {
            analytics.track(AnalyticsEventName.WorkflowStructureSaved, properties);
          }
        });
      },
    }),
  );
}
