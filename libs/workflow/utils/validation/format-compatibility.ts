import type { ApiBlock, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { ApiFamily, fileTypeForExtension, StepOutputType, StepSkipKind } from '@orvend/core-utils';
import { getOutputExtension } from '../runner/request/target';
import type { OpenedStep } from './opened-step';
import { isKnownStep } from './opened-step';

/** Why a step doesn't take a file; counted by its kind, never by its sentence. */
export interface FormatRejection {
  readonly kind: StepSkipKind;
  readonly message: string;
}

/** Where a chain of steps breaks; both indices are positions in the list that was judged. */
export interface ChainIncompatibility {
  readonly stepIndex: number;
  /** The step that wrote the format which `stepIndex` refuses. */
  readonly producerIndex: number;
  /** An extension, never empty. */
  readonly inputFormat: string;
  readonly rejection: FormatRejection;
}

/** Whether a step replaces the file that it is given. */
export function producesNewFile({ block }: Pick<WorkflowStep, 'block'>): boolean {
  const { FILE, FILE_AND_BOUNDING_BOXES } = StepOutputType;
  return block.method !== 'import-data' && (block.outputType === FILE || block.outputType === FILE_AND_BOUNDING_BOXES);
}

/** The extension of what a step hands to the next one. */
export function outputExtensionOf(step: WorkflowStep, incoming: string): string {
  return producesNewFile(step) ? `.${getOutputExtension(step)}` : incoming;
}

/** Undefined when the block takes such a file, or when too little is known to refuse it. */
export function formatRejection(
  block: ApiBlock,
  values: ParameterValues,
  extension: string,
): FormatRejection | undefined {
  const type = fileTypeForExtension(extension);
  if (!type || block.inputTypes.trim() === '') return undefined;

  const shown = extension.toLowerCase();
  if (!block.inputTypes.split(',').some((accepted) => accepted.trim().toUpperCase() === type)) {
    return {
      kind: StepSkipKind.UNSUPPORTED_FORMAT,
      message: `"${block.name}" cannot process ${shown} files (accepts: ${block.inputTypes})`,
    };
  }
  if (block.family === ApiFamily.CONVERSIONS && isRedundant(values['to']?.toLowerCase() ?? 'pdf', type)) {
    return {
      kind: StepSkipKind.REDUNDANT_CONVERSION,
      message: `"${block.name}" would convert ${shown} to ${shown} — the file is already in that format`,
    };
  }
  return undefined;
}

const isRedundant = (target: string, type: string) => (target || 'pdf') === type.toLowerCase();

/**
 * Every step that can't take what the steps before it write; such a step passes files on as they are. The first step is
 * never judged, since its input is whatever the documents folder holds.
 */
export function chainIncompatibilities(steps: readonly OpenedStep[]): ChainIncompatibility[] {
  const broken: ChainIncompatibility[] = [];
  let inputFormat = '';
  let producerIndex = -1;
  for (const [stepIndex, step] of steps.entries()) {
    // A data step's input comes from its settings, and it passes the documents on.
    if (!isKnownStep(step) || step.block.method.toLowerCase() === 'import-data') continue;
    const rejection = inputFormat ? formatRejection(step.block, step.parameterValues, inputFormat) : undefined;
    if (rejection) {
      broken.push({ stepIndex, producerIndex, inputFormat, rejection });
    } else if (producesNewFile(step)) {
      inputFormat = outputExtensionOf(step, inputFormat);
      producerIndex = stepIndex;
    }
  }
  return broken;
}

/** Later refusals may only follow from the first one. */
export function firstChainIncompatibility(steps: readonly OpenedStep[]): ChainIncompatibility | undefined {
  return chainIncompatibilities(steps)[0];
}
