import type { ParameterValues } from '@orvend/core-utils';
import { buildWatermarkParams, isLocalOp, PARAMS_BUILDERS } from './operation-params';
import type { LocalOpName, LocalOpRequest } from './protocol';
import type { RoutedStep } from './step-method';
import { methodOf, watermarkImagePath } from './step-method';

/**
 * The engine's request for one step. `inputPaths` are already in the order that the operation must use, `outputDir` is
 * a fresh folder for this request. Throws with a sentence for the person when the step's values don't allow it.
 */
export function buildLocalOpRequest(
  step: RoutedStep,
  resolvedParams: ParameterValues,
  inputPaths: readonly string[],
  outputDir: string,
  requestId: string,
): LocalOpRequest {
  const method = methodOf(step);
  if (!isLocalOp(method)) throw new Error(`No local translation for method: ${method || '(missing)'}`);

  // The image travels as an input, so that the host checks its path and size like any other's.
  const inputs = [...inputPaths];
  if (method === 'watermark') {
    const image = watermarkImagePath(resolvedParams);
    if (!image) throw new Error('Watermark requires an image file (secondFilePath)');
    inputs.push(image);
  }
  return requestFor(method, resolvedParams, { requestId, inputPaths: inputs, outputDir });
}

/** The same request for a watermark that needs several boxes; `places` are the step's values for each of them. */
export function withStamps(request: LocalOpRequest, places: readonly ParameterValues[]): LocalOpRequest {
  if (request.op !== 'watermark' || places.length < 2) return request;
  const stamps = places
    .map(buildWatermarkParams)
    .flatMap(({ boundingBox, pageIndices }) => (boundingBox && pageIndices ? { boundingBox, pageIndices } : []));
  return { ...request, params: { ...request.params, stamps } };
}

/** Generic, so that the compiler sees the parameters belong to the operation. */
function requestFor<Op extends LocalOpName>(
  op: Op,
  values: ParameterValues,
  files: Pick<LocalOpRequest, 'requestId' | 'inputPaths' | 'outputDir'>,
): LocalOpRequest<Op> {
  return { ...files, op, params: PARAMS_BUILDERS[op](values) };
}
