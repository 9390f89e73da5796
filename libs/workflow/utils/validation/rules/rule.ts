import type { ExecutionMode, WorkflowIssue, WorkflowStep } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';
import type { OpenedStep } from '../opened-step';
import type { FoundBefore } from '../redact-source';

/** What is known beside the steps. A fact that is absent leaves out the rules that need it. */
export interface ValidationContext {
  /** Of the documents that a run would process; empty while they aren't known. */
  readonly sourceFileNames: readonly string[];
  /** Tells whether a watermark's image is there. */
  readonly fileExists?: ((path: string) => boolean) | undefined;
  /** Of the chosen data file. */
  readonly dataColumns?: readonly string[] | undefined;
  readonly dataRowCount?: number | undefined;
  readonly executionMode?: ExecutionMode | undefined;
}

/** A step with all that its rules look at. */
export interface JudgedStep {
  readonly step: WorkflowStep;
  readonly index: number;
  readonly isLast: boolean;
  readonly found: FoundBefore;
  /** The whole workflow. */
  readonly steps: readonly OpenedStep[];
  readonly context: ValidationContext;
}

/** Stands on the judged step unless it names another one. */
export type Finding = Omit<WorkflowIssue, 'stepIndex'> & { readonly stepIndex?: number };

/** The findings come in the order in which people read them. */
export type StepRules = (judged: JudgedStep) => readonly (Finding | undefined)[];

const finding =
  (level: IssueLevel) =>
  (applies: boolean, message: string): Finding | undefined =>
    applies ? { level, message } : undefined;

export const error = finding(IssueLevel.ERROR);
export const warning = finding(IssueLevel.WARNING);
export const info = finding(IssueLevel.INFO);

export const hasMethod =
  (method: string) =>
  ({ block }: OpenedStep): boolean =>
    block?.method === method;
