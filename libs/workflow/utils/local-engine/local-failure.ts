import type { ExecutionMode } from '@orvend/core-utils';

export interface LocalFailureDecision {
  /** "cancel" unwinds the run, "fail" fails the step, "fallback" tries it again in the cloud. */
  readonly action: 'cancel' | 'fail' | 'fallback';
  /** For the person, or for the run log after a fallback. */
  readonly message: string;
}

/** Code and message of whatever a local call was rejected with. */
export function describeLocalError(error: unknown): { readonly code: string; readonly message: string } {
  if (typeof error !== 'object' || error === null) return { code: 'LOCAL_OP_FAILED', message: String(error) };
  const code = 'code' in error && typeof error.code === 'string' ? error.code : 'LOCAL_OP_FAILED';
  const message = 'message' in error && typeof error.message === 'string' ? error.message : '';
  return { code, message: message || 'Local execution failed' };
}

/** What a failed local attempt leads to. `hasCloudFallback` is false for a step that the cloud would refuse. */
export function classifyLocalFailure(
  error: unknown,
  executionMode: ExecutionMode,
  hasCloudFallback: boolean,
): LocalFailureDecision {
  const { code, message } = describeLocalError(error);
  if (code === 'LOCAL_CANCELLED') return { action: 'cancel', message };
  if (executionMode === 'local') return { action: 'fail', message: `Local execution failed: ${message}` };
  if (hasCloudFallback) return { action: 'fallback', message: `${code}: ${message}` };

  const sentence = /[.!?]$/.test(message) ? message : `${message}.`;
  return {
    action: 'fail',
    message:
      `Local execution failed: ${sentence} ` +
      'This step cannot fall back to the cloud (.bmp watermark images are only supported locally).',
  };
}
