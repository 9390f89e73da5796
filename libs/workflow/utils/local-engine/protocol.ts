import type { LocalPermission } from '@orvend/bridge-contract';

export type {
  LocalDeleteParams,
  LocalErrorCode,
  LocalFailureReason,
  LocalFlattenParams,
  LocalMergeParams,
  LocalOpError,
  LocalOpName,
  LocalOpOutputFile,
  LocalOpParamsByName,
  LocalOpProgress,
  LocalOpRequest,
  LocalOpResult,
  LocalPermission,
  LocalProtectParams,
  LocalRotateParams,
  LocalSplitParams,
  LocalUnprotectParams,
  LocalWatermarkParams,
} from '@orvend/bridge-contract';

// The contract holds types only, so the list of values stands here; the host has its own.

export const LOCAL_PERMISSIONS = [
  'print',
  'modify',
  'copy',
  'annotate',
  'form',
  'assemble',
  'print-hq',
] as const satisfies readonly LocalPermission[];
