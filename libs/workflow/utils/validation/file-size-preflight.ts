import type { ExecutionMode } from '@orvend/core-utils';
import { MAX_UPLOAD_BYTES } from '@orvend/core-utils';
import { getCloudOnlyReason, LOCAL_MAX_FILE_BYTES } from '../local-engine/local-capability';
import type { RoutedStep } from '../local-engine/step-method';

export interface OversizedFile {
  readonly name: string;
  readonly sizeBytes: number;
  readonly limitBytes: number;
  /** Whose limit it is. */
  readonly scope: 'local' | 'cloud';
}

/** The largest file that every step can take. */
export function effectiveSizeLimit(steps: readonly RoutedStep[], mode: ExecutionMode): number {
  // A large file has no cloud to fall back to, so a single step that needs the cloud decides.
  const needsCloud = mode === 'cloud' || (mode === 'hybrid' && steps.some((step) => getCloudOnlyReason(step)));
  return needsCloud ? MAX_UPLOAD_BYTES : LOCAL_MAX_FILE_BYTES;
}

export function findOversizedFiles(
  files: readonly { readonly name: string; readonly sizeBytes: number }[],
  steps: readonly RoutedStep[],
  mode: ExecutionMode,
): OversizedFile[] {
  const limitBytes = effectiveSizeLimit(steps, mode);
  const scope = limitBytes === LOCAL_MAX_FILE_BYTES ? 'local' : 'cloud';
  return files
    .filter(({ sizeBytes }) => sizeBytes > limitBytes)
    .map(({ name, sizeBytes }) => ({ name, sizeBytes, limitBytes, scope }));
}
