import type { ApiBlock, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { ApiFamily } from '@orvend/core-utils';
import { methodOf } from '../../local-engine/step-method';

const PATHS: Readonly<Partial<Record<ApiFamily, string>>> = {
  [ApiFamily.CONVERSIONS]: '/conversions',
  [ApiFamily.EXTRACTIONS]: '/extractions',
};

export function buildEndpointUrl(baseUrl: string | undefined, block: Pick<ApiBlock, 'family'>): string {
  return `${(baseUrl ?? '').replace(/\/+$/, '')}${PATHS[block.family] ?? '/transformations'}`;
}

/** The format that a conversion writes, as the service names it. */
export function conversionTarget({ to = '' }: ParameterValues): string {
  return to.trim().toLowerCase() || 'pdf';
}

/** The method's name in the request. */
export function buildMethodName(step: WorkflowStep): string {
  const method = methodOf(step);
  if (method === 'delete') return 'delete-pages';
  return method === 'convert' ? `to-${conversionTarget(step.parameterValues)}` : method;
}

/** The extension of the file that a step writes, without its dot. */
export function getOutputExtension(step: Pick<WorkflowStep, 'block' | 'parameterValues'>): string {
  const target = methodOf(step) === 'convert' ? conversionTarget(step.parameterValues) : 'pdf';
  return target === 'pdfa' ? 'pdf' : target;
}
