import type { ApiBlock, ParameterValues, PersistedStep, WorkflowDocument, WorkflowStep } from '@orvend/core-utils';
import { CURRENT_SCHEMA_VERSION } from '@orvend/core-utils';
import type { OpenedStep, UnknownStep } from '../validation/opened-step';
import { isKnownStep } from '../validation/opened-step';
import { migratePersistedStep } from './migrate-step';

/** What the builder hands over to store the open workflow. */
export interface WorkflowDocumentInput {
  readonly id: string;
  readonly name: string;
  readonly steps: readonly OpenedStep[];
  readonly description?: string;
  readonly category?: string;
  readonly namingTemplate?: string;
  /** That of the stored document, which every save keeps. */
  readonly createdAt?: string;
  readonly updatedAt?: string;
  readonly schemaVersion?: number;
}

/** Finds a block by the method and the name that a step was stored with. */
export type BlockResolver = (blockMethod: string, blockName: string) => ApiBlock | undefined;

/** What a later version wrote into the document or its steps stays there. */
export function buildWorkflowDocument(input: WorkflowDocumentInput, now = new Date()): WorkflowDocument {
  return {
    ...input,
    description: input.description ?? '',
    steps: toPersistedSteps(input.steps),
    schemaVersion: Math.max(input.schemaVersion ?? 0, CURRENT_SCHEMA_VERSION),
    createdAt: input.createdAt ?? now.toISOString(),
    updatedAt: input.updatedAt ?? now.toISOString(),
  };
}

export function toPersistedSteps(steps: readonly OpenedStep[]): PersistedStep[] {
  return steps.map((step) =>
    isKnownStep(step)
      ? {
          ...unknownMembersOf(step),
          blockMethod: step.block.method,
          blockName: step.block.name,
          parameterValues: { ...step.parameterValues },
          ...(step.pauseForReview && { pauseForReview: true }),
          ...(step.reviewMergeOrder && { reviewMergeOrder: true }),
        }
      : asStored(step),
  );
}

const KNOWN_MEMBERS: ReadonlySet<string> = new Set<keyof WorkflowStep | keyof PersistedStep>([
  'id',
  'block',
  'blockMethod',
  'blockName',
  'parameterValues',
  'pauseForReview',
  'reviewMergeOrder',
]);

const unknownMembersOf = (step: WorkflowStep | PersistedStep): object =>
  Object.fromEntries(Object.entries(step).filter(([name]) => !KNOWN_MEMBERS.has(name)));

function asStored(step: UnknownStep): PersistedStep {
  const stored: PersistedStep & { id?: string; block?: undefined } = { ...step };
  delete stored.id;
  delete stored.block;
  return stored;
}

/**
 * Every step gets a new id. One whose block this version doesn't have stays in its place as it was stored, so that
 * saving the workflow keeps it; the others get the defaults they lack.
 */
export function fromPersistedSteps(
  steps: readonly PersistedStep[],
  resolveBlock: BlockResolver,
  newId: () => string = () => crypto.randomUUID(),
): OpenedStep[] {
  return steps.map((stored) => {
    const step = migratePersistedStep(stored);
    const block = resolveBlock(step.blockMethod, step.blockName);
    const id = newId();
    if (!block) return { ...stored, id, block };
    return {
      ...unknownMembersOf(step),
      id,
      block,
      parameterValues: { ...buildDefaultParams(block), ...step.parameterValues },
      pauseForReview: step.pauseForReview ?? false,
      reviewMergeOrder: step.reviewMergeOrder ?? false,
    };
  });
}

/** What a new step of this block starts with. An empty default is no value at all. */
export function buildDefaultParams(block: Pick<ApiBlock, 'parameters'>): ParameterValues {
  return Object.fromEntries(
    block.parameters
      .filter((parameter) => parameter.defaultValue !== '')
      .map((parameter) => [parameter.name, parameter.defaultValue]),
  );
}
