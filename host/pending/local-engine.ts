/* eslint-disable -- goes away with the module that it stands in for */
export const LOCAL_OP_NAMES = [
  'rotate',
  'delete',
  'split',
  'merge',
  'flatten',
  'watermark',
  'protect',
  'unprotect',
] as const;
/**
 * The operation's type comes from the list above, so a name added there is accepted here as well.
 */
export type LocalOpRequest = { requestId: string; op: (typeof LOCAL_OP_NAMES)[number] };
export type LocalOpResult = { requestId: string; outputs: { path: string; name: string }[]; durationMs: number };
export type LocalOpError = { requestId: string; code: string; message: string; reason?: string };

/**
 * Callers tell failures apart by the code; the message is only text.
 */
export class LocalEngineError extends Error {
  override readonly name = 'LocalEngineError';
  readonly reason?: string;
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}
/**
 * Holds only within one realm: an error that was copied to another thread or process loses its
 * class and fails this test.
 */
export const isLocalEngineError = (error: unknown): error is LocalEngineError => error instanceof LocalEngineError;

/** Stands in for `host/local-engine`: refuses every operation as an engine does that can't start. */
export class LocalPdfEngine {
  constructor(_guard: object) {}
  /**
   * Rejects instead of throwing, so the refusal reaches callers through the promise, as a failed
   * run would.
   */
  run(_: LocalOpRequest): Promise<LocalOpResult> {
    return Promise.reject(new LocalEngineError('LOCAL_UNAVAILABLE', 'Local engine is not available'));
  }
  /**
   * Nothing to stop, since each run has already been refused.
   */
  cancel(_: string): void {}
  status(): Promise<{ available: boolean; queueDepth: number }> {
    return Promise.resolve({ available: false, queueDepth: 0 });
  }
  diagnostics(): object {
    return { available: false, queueDepth: 0 };
  }
  /**
   * The listener isn't kept and so is never called.
   */
  setProgressListener(_: ((progress: object) => void) | null): void {}
  dispose(): Promise<void> {
    return Promise.resolve();
  }
}
