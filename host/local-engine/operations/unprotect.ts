import type { LocalEngineError } from '../failures';
import type { LocalFailureReason } from '../protocol';
import type { SdkContext, SdkDocument, SdkEnumValue } from '../paxlin';
import { declaredReason, extractSdkMessage, readInputBytes, withDocument, writeDocument } from './documents';
import { failed, requireSingleInput, unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { reportDone } from './progress-reporter';

/** Matches the library's error for removing a password that the document doesn't have. */
const HAS_NO_SUCH_PASSWORD = /does not have an?\b.*\bpassword/is;

/** Removes both passwords. This takes the owner's password: the user's password only opens the document. */
export const executeUnprotect: Executor<'unprotect'> = (context, request, onProgress) => {
  const { PasswordType } = context.raw;
  const input = requireSingleInput(request);
  const { password } = request.params;
  if (typeof password !== 'string' || !password) throw unsupported('unprotect requires a password');
  const outputPath = resolveOutputPath(request, input);
  const output = withDocument(openWithPassword(context, readInputBytes(input), password), (document) => {
    requireOwner(context, document, password);
    removePasswordIfPresent(context, document, PasswordType.User);
    removePasswordIfPresent(context, document, PasswordType.Owner);
    return writeDocument(document, outputPath);
  });
  reportDone(request.requestId, onProgress);
  return [output];
};

function openWithPassword(context: SdkContext, bytes: Uint8Array, password: string): SdkDocument {
  try {
    return new context.module.Document(bytes, password);
  } catch (error) {
    // Other errors, such as that of a damaged file, mustn't ask for another password.
    throw declaredReason(error) === 'wrong-password' ? wrongPassword(extractSdkMessage(context, error)) : error;
  }
}

function requireOwner({ raw }: SdkContext, document: SdkDocument, password: string): void {
  const { NoPasswordRequired, AuthenticatedAsOwner, AuthenticatedAsBoth } = raw.AuthenticationResult;
  const { value } = document.authenticate(raw.PasswordType.Owner, password);
  if (value === NoPasswordRequired.value)
    throw failed('Document is not password protected', { reason: 'not-protected' });
  if (value !== AuthenticatedAsOwner.value && value !== AuthenticatedAsBoth.value) {
    throw wrongPassword('the owner password is required to remove protection', 'owner-password-needed');
  }
}

const wrongPassword = (detail: string, reason: LocalFailureReason = 'wrong-password'): LocalEngineError =>
  failed(`Incorrect password: ${detail}`, { reason });

/** Removes a password; a document may have a user's password, an owner's password or both. */
function removePasswordIfPresent(context: SdkContext, document: SdkDocument, type: SdkEnumValue): void {
  try {
    document.removePassword(type);
  } catch (error) {
    if (!HAS_NO_SUCH_PASSWORD.test(extractSdkMessage(context, error))) throw error;
  }
}
