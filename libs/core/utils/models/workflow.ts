import type { ApiBlock } from './block';
import { StepOutputType } from './block';

/** Version of a workflow document, independent of the settings file's. */
export const CURRENT_SCHEMA_VERSION = 3;

/** What a workflow is called until somebody names it. */
export const UNTITLED_WORKFLOW = 'Untitled workflow';

/** Parameter name to value; every value is text. */
export type ParameterValues = Readonly<Record<string, string>>;

/**
 * Whether the name of a setting says that a password is in it, also in a step that the catalogue doesn't know. The host
 * seals stored passwords by the same rule.
 */
export function isPasswordName(name: string): boolean {
  return /password/i.test(name);
}

/** A step as it is stored. Method and name together name its block. */
export interface PersistedStep {
  readonly blockMethod: string;
  readonly blockName: string;
  readonly parameterValues: ParameterValues;
  /** Present only when true, like `reviewMergeOrder`. */
  readonly pauseForReview?: boolean;
  readonly reviewMergeOrder?: boolean;
}

export interface WorkflowDocument {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** Template group; absent counts as "General Purpose". */
  readonly category?: string;
  readonly steps: readonly PersistedStep[];
  /** Carried with the document only: a run takes its naming from the Import data step. */
  readonly namingTemplate?: string;
  readonly schemaVersion: number;
  /** ISO 8601 UTC, or "" for no time, like `updatedAt`. */
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** A step of the open workflow. */
export interface WorkflowStep {
  /** New on every load, never stored. */
  readonly id: string;
  /** The catalogue entry itself, not a copy. */
  readonly block: ApiBlock;
  readonly parameterValues: ParameterValues;
  readonly pauseForReview?: boolean;
  readonly reviewMergeOrder?: boolean;
}

export const IssueLevel = {
  /** The workflow can't run. */
  ERROR: 'error',
  WARNING: 'warning',
  INFO: 'info',
} as const;
export type IssueLevel = (typeof IssueLevel)[keyof typeof IssueLevel];

export interface WorkflowIssue {
  readonly level: IssueLevel;
  readonly message: string;
  /** 0-based; -1 for the workflow as a whole. */
  readonly stepIndex: number;
}

/** One row of a data file: column name to value. */
export type WorkflowVariables = Readonly<Record<string, string>>;

/** Only a step that produces a document can pause for a review of it. */
export function isReviewEligible(step: { readonly block?: Pick<ApiBlock, 'outputType'> }): boolean {
  const output = step.block?.outputType;
  return output === StepOutputType.FILE || output === StepOutputType.FILE_AND_BOUNDING_BOXES;
}
