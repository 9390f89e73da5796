/*
 * Describes the engine's state as plain data: the status from the bridge contract, widened by
 * counters and the last failure.
 */
import type { LocalEngineStatus } from '@orvend/bridge-contract';

export type { LocalEngineStatus } from '@orvend/bridge-contract';

export interface LocalEngineFailure {
  readonly code: 'LOCAL_TIMEOUT' | 'LOCAL_CRASH' | 'LOCAL_UNAVAILABLE';
  readonly message: string;
  readonly atUtc: string;
}

/** The counters cover this run of the application. */
export interface LocalEngineDiagnostics extends LocalEngineStatus {
  /**
   * Includes operations that the worker answered with an error, but not those timed out or
   * cancelled.
   */
  readonly opsCompleted: number;
  readonly crashCount: number;
  readonly timeoutCount: number;
  readonly bootFailureCount: number;
  readonly lastFailure: LocalEngineFailure | null;
}
