import type { FileErrorCode, RequestFailureCode } from '@orvend/bridge-contract';
import type { StepSkipKind } from '../models/run-event';
import { StepFailureKind } from '../models/run-event';
import { failureCodeOf } from './request-failure';
import type { RunReasonId } from './run-reasons';
import { FALLBACK_REASON } from './run-reasons';

/** The file-system error codes that say why a document failed. */
const ERRNO_REASONS = {
  ENOSPC: 'disk-full',
  EDQUOT: 'disk-full',
  EFBIG: 'disk-full',
  EACCES: 'folder-not-writable',
  EPERM: 'folder-not-writable',
  EROFS: 'folder-not-writable',
  EBUSY: 'file-in-use',
  ETXTBSY: 'file-in-use',
  ENOENT: 'file-missing',
} as const satisfies Record<FileErrorCode, RunReasonId>;

/** Whoever adds a code has to say here what the person is told. */
const CODE_REASONS: Readonly<Record<RequestFailureCode, RunReasonId>> = {
  ...ERRNO_REASONS,
  'destination-exists': 'result-not-saved',
  'name-refused': 'result-not-saved',
  'results-folder-missing': 'results-folder-missing',
  'documents-folder-missing': 'documents-folder-missing',
  'not-written': 'result-not-saved',
  'no-room-to-work': 'no-room-to-work',
  unreadable: 'file-unreadable',
  'linked-elsewhere': 'linked-elsewhere',
  'file-too-large': 'file-too-large',
  'result-too-large': 'result-too-large',
  'no-connection': 'no-connection',
  'not-sent': 'no-connection',
  'no-answer-in-time': 'ostrel-timeout',
  'signed-out': 'signed-out',
};

/** Other statuses say too little: a protected, a damaged and a wrongly unlocked document all answer alike. */
const STATUS_REASONS: ReadonlyMap<number, RunReasonId> = new Map([
  [401, 'account-refused'],
  [403, 'account-refused'],
  [408, 'ostrel-timeout'],
  [413, 'file-too-large'],
  [429, 'usage-limit'],
  [504, 'ostrel-timeout'],
  [507, 'service-full'],
]);

/** Where a step broke says who is to blame, if nothing else does. */
const KIND_REASONS: Readonly<Record<StepFailureKind, RunReasonId>> = {
  [StepFailureKind.CLOUD_API]: FALLBACK_REASON,
  [StepFailureKind.CLOUD_RESPONSE]: FALLBACK_REASON,
  [StepFailureKind.CLOUD_RATE_LIMITED]: 'usage-limit',
  [StepFailureKind.LOCAL_ENGINE]: 'engine-failed',
  [StepFailureKind.LOCAL_TIMEOUT]: 'ostrel-timeout',
  [StepFailureKind.LOCAL_BUSY]: 'engine-failed',
  [StepFailureKind.LOCAL_UNAVAILABLE]: 'engine-failed',
  [StepFailureKind.LOCAL_UNSUPPORTED]: 'step-refused',
  [StepFailureKind.LOCAL_NO_OUTPUT]: 'engine-failed',
  [StepFailureKind.CONFIG_INVALID]: 'step-refused',
  [StepFailureKind.INPUT_UNUSABLE]: 'step-refused',
  [StepFailureKind.REVIEW_EXCLUDED_ALL]: FALLBACK_REASON,
  [StepFailureKind.CANCELLED]: FALLBACK_REASON,
  [StepFailureKind.RUN_ERRORED]: FALLBACK_REASON,
  [StepFailureKind.UNKNOWN]: FALLBACK_REASON,
};

/** What is known of a failure when it is recorded. */
export interface RunFailureSignals {
  /** Named by the place where the failure happened; wins over everything else. */
  readonly declaredReason?: RunReasonId;
  readonly failureKind?: StepFailureKind;
  /** 0 when there was no answer at all. */
  readonly httpStatus?: number;
  /** A code of the system or of the main process. */
  readonly errnoCode?: string;
  /** Read for error codes only. */
  readonly message?: string;
  /** Refused by the upload limit before anything was attempted. */
  readonly tooLarge?: boolean;
}

const has = <Key extends string>(table: Readonly<Record<Key, unknown>>, code: string): code is Key =>
  Object.hasOwn(table, code);

/** The first error code that stands in a text as a word of its own, for failures that were kept as a text alone. */
export function errnoFromMessage(message?: string): FileErrorCode | undefined {
  return message?.match(/\w+/g)?.find((word) => has(ERRNO_REASONS, word));
}

/** What went wrong with a file, if that is what an error is about. */
export function fileErrorOf(error: unknown): FileErrorCode | undefined {
  const code = failureCodeOf(error);
  if (code === undefined) return errnoFromMessage(error instanceof Error ? error.message : String(error));
  return has(ERRNO_REASONS, code) ? code : undefined;
}

export function reasonForFailure(signals: RunFailureSignals): RunReasonId {
  if (signals.declaredReason) return signals.declaredReason;
  if (signals.tooLarge) return 'file-too-large';

  const code = signals.errnoCode ?? errnoFromMessage(signals.message);
  if (code !== undefined && has(CODE_REASONS, code)) return CODE_REASONS[code];

  const byStatus = signals.httpStatus === undefined ? undefined : STATUS_REASONS.get(signals.httpStatus);
  return byStatus ?? KIND_REASONS[signals.failureKind ?? StepFailureKind.UNKNOWN];
}

/** Both kinds of skip, and a skip recorded without one, mean the same to a reader. */
export const reasonForSkip: (kind?: StepSkipKind) => RunReasonId = () => 'format-not-supported';
