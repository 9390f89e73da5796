/*
 * Passes on the contract's types for local operations and derives both a check for unknown values
 * and a list of names from one record.
 */
import type { LocalOpName } from '@orvend/bridge-contract';

export type {
  LocalErrorCode,
  LocalFailureDetails,
  LocalFailureReason,
  LocalOpError,
  LocalOpName,
  LocalOpOutputFile,
  LocalOpParamsByName,
  LocalOpProgress,
  LocalOpRequest,
  LocalOpResult,
} from '@orvend/bridge-contract';

/** A record, since the compiler then names an operation that is missing here. */
const LOCAL_OPS: Record<LocalOpName, true> = {
  rotate: true,
  delete: true,
  split: true,
  merge: true,
  flatten: true,
  watermark: true,
  protect: true,
  unprotect: true,
};

/**
 * `Object.hasOwn` leaves out inherited keys, so `'toString'` is refused.
 */
export const isLocalOpName = (value: unknown): value is LocalOpName =>
  typeof value === 'string' && Object.hasOwn(LOCAL_OPS, value);

/**
 * The filter also narrows the plain strings of `Object.keys`.
 */
export const LOCAL_OP_NAMES = Object.keys(LOCAL_OPS).filter(isLocalOpName);
