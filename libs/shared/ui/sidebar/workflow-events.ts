import type { RunBadgePhase } from '@orvend/shared-utils';

/** A workflow that the person just created; never its name. */
export interface WorkflowCreatedDetail {
  readonly workflowId: string;
  readonly librarySizeAfter: number;
  /** It started with a default folder filled in. */
  readonly inheritedFolders: boolean;
}

/** A workflow that the person just opened from a row; never its name. */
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
