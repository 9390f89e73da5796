import type { ApiBlock, BlockMethod, ParameterValues } from '@orvend/core-utils';
import type { LocalOpName } from './protocol';
import { LOCAL_OP_NAMES } from './protocol';

/** As much of a workflow step as the routing rules read. */
export interface RoutedStep {
  readonly block?: Pick<ApiBlock, 'method'> | undefined;
}

/** "" for a step without a block. */
export function methodOf(step: RoutedStep): BlockMethod | '' {
  return step.block?.method ?? '';
}

export function isLocalOp(method: string): method is LocalOpName {
  return LOCAL_OP_NAMES.some((name) => name === method);
}

export function watermarkImagePath(values: ParameterValues): string {
  return values['secondFilePath']?.trim() ?? '';
}
