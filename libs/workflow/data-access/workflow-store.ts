import { signalStore } from '@ngrx/signals';
import { withWorkflowBuilder } from './with-workflow-builder';
import { withWorkflowRuns } from './with-workflow-runs';
import { withWorkflowStructureAnalytics } from './with-workflow-structure-analytics';
import { withWorkflowValidation } from './with-workflow-validation';

/** The window's one store for the open workflow and for the runs of all of them; it outlives the pages that show them. */
export const WorkflowStore = signalStore(
  { providedIn: 'root' },
  withWorkflowBuilder(),
  withWorkflowValidation(),
  withWorkflowRuns(),
  withWorkflowStructureAnalytics(),
);

export type WorkflowStore = InstanceType<typeof WorkflowStore>;
