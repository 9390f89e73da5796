import type { RunBadgePhase } from '@orvend/shared-utils';

/** Describes a workflow that was just created, for analytics; never contains its name. */
export interface WorkflowCreatedDetail {
  readonly workflowId: string;
  readonly librarySizeAfter: number;
  /** Whether a default folder was filled in. */
  readonly inheritedFolders: boolean;
}

/** Describes a workflow that was just opened from a list, for analytics; never contains its name. */
export interface WorkflowOpenedDetail {
  readonly workflowId: string;
  readonly stepCount: number;
  readonly watchEnabled: boolean;
  /** The workflow's run badge as it was before opening the workflow removed it. */
  readonly runPhase?: RunBadgePhase | undefined;
  readonly openMethod: 'click' | 'keyboard';
  /** Whether the workflow was already open. */
  readonly wasActive: boolean;
}
