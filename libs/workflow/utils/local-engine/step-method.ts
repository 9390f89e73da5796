import type { ApiBlock, BlockMethod, ParameterValues } from '@orvend/core-utils';

/** As much of a workflow step as the routing rules read. */
export interface RoutedStep {
  readonly block?: Pick<ApiBlock, 'method'> | undefined;
}

/** "" for a step without a block. */
export function methodOf(step: RoutedStep): BlockMethod | '' {
  return step.block?.method ?? '';
}

export function watermarkImagePath(values: ParameterValues): string {
  return values['secondFilePath']?.trim() ?? '';
}
