import type { ApiBlock, PersistedStep, WorkflowDocument } from '@orvend/core-utils';
import { getBlockByMethod, ParameterType } from '@orvend/core-utils';
import { unknownStepName } from '../validation/opened-step';
import { isBlank } from '../validation/step-values';
import { deserializeWorkflow } from './read-workflow-file';
import { toExportableStep } from './write-workflow-file';

export const NOT_A_WORKFLOW_MESSAGE = "This isn't a Ostrel workflow file, so it can't be imported.";

/** "unknown-step": most likely the file of a later version. */
export type WorkflowImportProblem = 'not-a-workflow' | 'no-steps' | 'unknown-step';

export interface WorkflowImportError {
  readonly problem: WorkflowImportProblem;
  /** For the person. */
  readonly message: string;
  /** For the log. */
  readonly detail?: string;
}

export interface WorkflowPreviewStep {
  /** What the step is called now, whatever the file calls it. */
  readonly name: string;
  readonly needsPassword: boolean;
}

export interface WorkflowFilePreview {
  readonly document: WorkflowDocument;
  readonly steps: readonly WorkflowPreviewStep[];
}

export type WorkflowFileResult =
  | { readonly ok: true; readonly preview: WorkflowFilePreview }
  | { readonly ok: false; readonly error: WorkflowImportError };

/** What importing a file would add, or why it can't be imported; nothing is stored. */
export function previewWorkflowFile(content: string): WorkflowFileResult {
  let document: WorkflowDocument;
  try {
    document = withoutPrivateSettings(deserializeWorkflow(content));
  } catch (error) {
    const detail = error instanceof Error ? { detail: error.message } : {};
    return refuse({ problem: 'not-a-workflow', message: NOT_A_WORKFLOW_MESSAGE, ...detail });
  }
  if (document.steps.length === 0) {
    return refuse({ problem: 'no-steps', message: 'This workflow has no steps, so there is nothing to import.' });
  }
  const steps: WorkflowPreviewStep[] = [];
  for (const [index, step] of document.steps.entries()) {
    const block = getBlockByMethod(step.blockMethod, step.blockName);
    if (!block) return refuse(unknownStep(step, index + 1));
    steps.push({ name: block.name, needsPassword: stepNeedsPassword(step, block) });
  }
  return { ok: true, preview: { document, steps } };
}

/** Whoever wrote the file by hand could name a document of this person, or lock all theirs with a password of their own. */
const withoutPrivateSettings = (document: WorkflowDocument): WorkflowDocument => ({
  ...document,
  steps: document.steps.map(toExportableStep),
});

const refuse = (error: WorkflowImportError): WorkflowFileResult => ({ ok: false, error });

const unknownStep = (step: PersistedStep, number: number): WorkflowImportError => ({
  problem: 'unknown-step',
  message: `Step ${number} (${unknownStepName(step)}) isn't available in this version of Ostrel Orvend.`,
  detail: `Unknown block: method=${step.blockMethod} name=${step.blockName}`,
});

/** Whether the step takes a password and has none. */
export function stepNeedsPassword(
  { parameterValues }: Pick<PersistedStep, 'parameterValues'>,
  block: Pick<ApiBlock, 'parameters'>,
): boolean {
  const passwords = block.parameters.filter(({ type }) => type === ParameterType.PASSWORD).map(({ name }) => name);
  return passwords.length > 0 && isBlank(parameterValues, ...passwords);
}

/** The steps that have to be given their password again, each once; "" when there are none. */
export function passwordStepNames(steps: readonly WorkflowPreviewStep[]): string {
  const names = steps.filter(({ needsPassword }) => needsPassword).map(({ name }) => name);
  return [...new Set(names)].join(', ');
}

/** "" when the workflow keeps its name. */
export function importRenameNotice(finalName: string, fileName: string): string {
  if (finalName === fileName) return '';
  return `A workflow called “${fileName}” already exists, so this one will be added as “${finalName}”.`;
}
