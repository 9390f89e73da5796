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

export const LOCAL_OP_NAMES = [
  'rotate',
  'delete',
  'split',
  'merge',
  'flatten',
  'watermark',
  'protect',
  'unprotect',
] as const satisfies readonly LocalOpName[];

export const isLocalOpName = (value: unknown): value is LocalOpName => LOCAL_OP_NAMES.some((name) => name === value);
