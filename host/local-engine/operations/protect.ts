/*
 * Adds a user password, an owner password or both to a document and can limit what its readers may
 * do. The request is checked completely before the document is opened, so a refused one writes
 * nothing. The passwords are then added, the permissions written, and the result saved under the
 * output path.
 */
import type { LocalPermission } from '@orvend/bridge-contract';
import type { RawSdkModule, SdkDocument, SdkEnumValue } from '../paxlin';
import { readInputBytes, withDocument, writeDocument } from './documents';
import { requireSingleInput, unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { reportDone } from './progress-reporter';

/** The library's names for the permissions in a request. */
const PERMISSION_NAME_MAP: ReadonlyMap<unknown, string> = new Map(
  Object.entries({
    print: 'print',
    modify: 'modifyContents',
    copy: 'copyContents',
    annotate: 'modifyAnnotations',
    form: 'fillFormFields',
    assemble: 'assembleDocument',
    'print-hq': 'printHighQuality',
  } satisfies Record<LocalPermission, string>),
);

export const executeProtect: Executor<'protect'> = ({ sdk, raw }, request, onProgress) => {
  const input = requireSingleInput(request);
  const outputPath = resolveOutputPath(request, input);
  const userPassword = textOrEmpty(request.params.userPassword);
  const ownerPassword = textOrEmpty(request.params.ownerPassword);
  // Anything but an array counts as no permissions, and then none are written.
  const names: unknown[] = Array.isArray(request.params.permissions) ? request.params.permissions : [];
  if (!userPassword && !ownerPassword) throw unsupported('protect requires a user password or an owner password');
  if (names.length > 0 && !ownerPassword) {
    throw unsupported('SDK limitation: writing permissions requires an owner password');
  }
  // One unknown name refuses the whole request instead of being dropped silently.
  const permissions = names.map((name) => {
    const permission = raw.Permission[PERMISSION_NAME_MAP.get(name) ?? ''];
    if (!permission) throw unsupported(`Unknown protect permission: ${String(name)}`);
    return permission;
  });

  const output = withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    // The library requires the owner's password to be added first.
    if (ownerPassword) document.addPassword(raw.PasswordType.Owner, ownerPassword);
    if (userPassword) document.addPassword(raw.PasswordType.User, userPassword);
    if (permissions.length > 0) writePermissions(raw, document, permissions);
    return writeDocument(document, outputPath);
  });
  reportDone(request.requestId, onProgress);
  return [output];
};

/**
 * A value of another type counts as missing, so `userPassword: 5` alone is refused like no
 * password.
 */
const textOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '');

function writePermissions(raw: RawSdkModule, document: SdkDocument, permissions: readonly SdkEnumValue[]): void {
  const { extractContentsForAccessibility: screenReaders } = raw.Permission;
  const vector = new raw.PermissionVector();
  try {
    for (const permission of permissions) vector.push_back(permission);
    // Access for screen readers is granted with any list of permissions, so a request for `print`
    // alone writes two entries.
    if (screenReaders) vector.push_back(screenReaders);
    document.writeUserPermissions(vector);
  } finally {
    // The vector has to be released by hand, even when writing the permissions throws.
    vector.delete();
  }
}
