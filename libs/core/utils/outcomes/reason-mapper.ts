import type { StepFailureKind, StepSkipKind } from '../models/run-event';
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
} as const satisfies Record<string, RunReasonId>;

export type ErrnoCode = keyof typeof ERRNO_REASONS;

/** Other statuses say too little: a protected, a damaged and a wrongly unlocked document all answer alike. */
const STATUS_REASONS: ReadonlyMap<number, RunReasonId> = new Map([
  [408, 'ostrel-timeout'],
  [413, 'file-too-large'],
  [504, 'ostrel-timeout'],
]);

/** What is known of a failure when it is recorded. */
export interface RunFailureSignals {
  /** Named by the place where the failure happened; wins over everything else. */
  readonly declaredReason?: RunReasonId;
  readonly failureKind?: StepFailureKind;
  /** 0 when there was no answer at all. */
  readonly httpStatus?: number;
  readonly errnoCode?: string;
  /** Read for error codes only. */
  readonly message?: string;
  /** Refused by the upload limit before anything was attempted. */
  readonly tooLarge?: boolean;
}

function isErrnoCode(code: string): code is ErrnoCode {
  return Object.hasOwn(ERRNO_REASONS, code);
}

/**
 * The first error code that stands in a text as a word of its own. The bridge carries an error's message and not its
 * code; nothing else is ever read out of a message, so that rewording one can't change the reason.
 */
export function errnoFromMessage(message?: string): ErrnoCode | undefined {
  return message?.match(/\w+/g)?.find(isErrnoCode);
}

export function reasonForFailure(signals: RunFailureSignals): RunReasonId {
  if (signals.declaredReason) return signals.declaredReason;
  if (signals.tooLarge) return 'file-too-large';

  const code = signals.errnoCode ?? errnoFromMessage(signals.message);
  if (code !== undefined && isErrnoCode(code)) return ERRNO_REASONS[code];

  const byStatus = signals.httpStatus === undefined ? undefined : STATUS_REASONS.get(signals.httpStatus);
  if (byStatus) return byStatus;

  return signals.failureKind === 'local_timeout' ? 'ostrel-timeout' : FALLBACK_REASON;
}

/** Both kinds of skip, and a skip recorded without one, mean the same to a reader. */
export const reasonForSkip: (kind?: StepSkipKind) => RunReasonId = () => 'format-not-supported';
