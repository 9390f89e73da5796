import type { RunReasonId } from '@orvend/core-utils';
import { failedBecauseOf, failureCodeOf, reasonForFailure, StepFailureKind } from '@orvend/core-utils';
import type { LocalErrorCode, LocalFailureReason } from '../../local-engine/protocol';

/** The message of the error that unwinds a cancelled run; it never becomes a step's failure. */
export const CANCELLED_MESSAGE = 'Cancelled';

/** Raised with a message that says what to change. */
const TOLD_KINDS: readonly StepFailureKind[] = [
  StepFailureKind.CONFIG_INVALID,
  StepFailureKind.INPUT_UNUSABLE,
  StepFailureKind.LOCAL_UNSUPPORTED,
];

/** What every failure inside a run is raised with; kind and reason are chosen where it happens. */
export class StepFailureError extends Error {
  override readonly name = 'StepFailureError';

  constructor(
    readonly kind: StepFailureKind,
    /** A sentence for the person and the run log. */
    message: string,
    readonly reason?: RunReasonId,
    /** What doesn't fit between document and step, for the person: set where no reason says as much. */
    readonly serviceSentence = reason || !TOLD_KINDS.includes(kind) ? undefined : message,
  ) {
    super(message);
  }
}

export function isStepFailureError(value: unknown): value is StepFailureError {
  return value instanceof StepFailureError;
}

const KINDS_OF_LOCAL_CODES: Readonly<Record<LocalErrorCode, StepFailureKind>> = {
  LOCAL_UNAVAILABLE: StepFailureKind.LOCAL_UNAVAILABLE,
  LOCAL_UNSUPPORTED: StepFailureKind.LOCAL_UNSUPPORTED,
  LOCAL_OP_FAILED: StepFailureKind.LOCAL_ENGINE,
  LOCAL_TIMEOUT: StepFailureKind.LOCAL_TIMEOUT,
  LOCAL_BUSY: StepFailureKind.LOCAL_BUSY,
  LOCAL_CANCELLED: StepFailureKind.CANCELLED,
};

/** The type breaks the build when the engine declares a reason that the catalogue lacks. */
const LOCAL_REASONS: { readonly [Reason in Exclude<LocalFailureReason, 'not-protected'>]: Reason & RunReasonId } = {
  'wrong-password': 'wrong-password',
  'owner-password-needed': 'owner-password-needed',
  'password-protected': 'password-protected',
  'damaged-file': 'damaged-file',
  'form-without-pages': 'form-without-pages',
};

const has = <Key extends string>(table: Readonly<Record<Key, unknown>>, key: unknown): key is Key =>
  typeof key === 'string' && Object.hasOwn(table, key);

/** The record that a local call fails with crosses the bridge as plain data. */
const isLocalFailure = (value: unknown): value is { readonly code: string } =>
  typeof value === 'object' && value !== null && 'code' in value && typeof value.code === 'string';

/** `unknown` marks a place that raised something without saying what kind of failure it is. */
export function classifyStepFailure(caught: unknown): StepFailureKind {
  if (isStepFailureError(caught)) return caught.kind;
  if (failedBecauseOf('no-connection', caught) || failedBecauseOf('not-sent', caught)) return StepFailureKind.CLOUD_API;
  if (isLocalFailure(caught)) {
    return has(KINDS_OF_LOCAL_CODES, caught.code) ? KINDS_OF_LOCAL_CODES[caught.code] : StepFailureKind.UNKNOWN;
  }
  return caught instanceof Error && caught.message === CANCELLED_MESSAGE
    ? StepFailureKind.CANCELLED
    : StepFailureKind.UNKNOWN;
}

export function classifyStepReason(caught: unknown): RunReasonId {
  const declaredReason = declaredReasonOf(caught);
  const message = messageOf(caught);
  const errnoCode = fileCodeOf(caught);
  return reasonForFailure({
    failureKind: classifyStepFailure(caught),
    ...(declaredReason && { declaredReason }),
    ...(errnoCode && { errnoCode }),
    ...(message && { message }),
  });
}

/** The reason that the place of failure named, if it knew one. */
export function declaredReasonOf(caught: unknown): RunReasonId | undefined {
  if (isStepFailureError(caught)) return caught.reason ?? (caught.serviceSentence ? 'step-refused' : undefined);
  return isLocalFailure(caught) && 'reason' in caught && has(LOCAL_REASONS, caught.reason)
    ? LOCAL_REASONS[caught.reason]
    : undefined;
}

/** What the engine has to say to the person. */
export const localSentenceOf = (caught: unknown): string | undefined =>
  isLocalFailure(caught) && 'sentence' in caught && typeof caught.sentence === 'string' ? caught.sentence : undefined;

/** Whether Unprotect failed because the document has no password. */
export function isNotProtected(caught: unknown): boolean {
  return isLocalFailure(caught) && 'reason' in caught && caught.reason === 'not-protected';
}

/** Why the system or the main process refused a file. */
function fileCodeOf(caught: unknown): string | undefined {
  if (caught instanceof Error) return failureCodeOf(caught);
  return isLocalFailure(caught) && 'fileError' in caught && typeof caught.fileError === 'string'
    ? caught.fileError
    : undefined;
}

function messageOf(caught: unknown): string | undefined {
  if (caught instanceof Error) return caught.message;
  return isLocalFailure(caught) && 'message' in caught && typeof caught.message === 'string'
    ? caught.message
    : undefined;
}
