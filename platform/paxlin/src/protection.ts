import { ALL_PERMISSIONS, Security } from './encryption/security';
import type { PdfFile } from './objects/pdf-file';
import { PdfError, ProtectedError } from './objects/types';
import { AuthenticationResult, PasswordType, Permission } from './surface';
import type { SdkEnumValue } from './surface';

/** The current passwords of an open document, and the changes for its next save. */
export class Protection {
  readonly #added: { user?: string; owner?: string } = {};
  readonly #removed = { user: false, owner: false };
  #permissions: number | undefined;

  constructor(
    private readonly file: PdfFile,
    private readonly password: string,
  ) {}

  authenticate(password: string): SdkEnumValue {
    const { security } = this.file;
    if (!security) return AuthenticationResult.NoPasswordRequired;
    const { isUser, isOwner } = security.check(password);
    if (isUser && isOwner) return AuthenticationResult.AuthenticatedAsBoth;
    if (isOwner) return AuthenticationResult.AuthenticatedAsOwner;
    return isUser ? AuthenticationResult.AuthenticatedAsUser : AuthenticationResult.Failure;
  }

  add(type: SdkEnumValue, password: string): void {
    this.#requireOwner('change its protection');
    if (password === '') throw new PdfError('A password cannot be empty');
    if (type.value === PasswordType.Owner.value) this.#added.owner = password;
    else this.#added.user = password;
  }

  remove(type: SdkEnumValue): void {
    const isOwner = type.value === PasswordType.Owner.value;
    const name = isOwner ? 'Owner' : 'User';
    if (!(isOwner ? this.#hasOwnerPassword : this.#hasUserPassword)) {
      // Callers know this case by its words: "does not have".
      const wanted = isOwner ? 'an owner' : 'a user';
      throw new PdfError(`Failed to remove ${name} password: Document does not have ${wanted} password to remove.`);
    }
    this.#requireOwner('remove its protection');
    this.#removed[isOwner ? 'owner' : 'user'] = true;
  }

  allowOnly(permissions: number): void {
    if (this.#added.owner === undefined) {
      throw new PdfError('Permissions can only be set together with an owner password');
    }
    // The permission to print in high quality has no effect without the permission to print.
    const prints = (permissions & Permission.printHighQuality.value) !== 0;
    this.#permissions = prints ? permissions | Permission.print.value : permissions;
  }

  has(permission: SdkEnumValue): boolean {
    const { security } = this.file;
    return !security || security.isOwner || (security.permissions & permission.value) !== 0;
  }

  #requireOwner(purpose: string): void {
    if (this.file.security?.isOwner === false) {
      throw new ProtectedError(`The document is protected: its owner password is needed to ${purpose}`);
    }
  }

  /** Fails for a protected document, since the change would copy its content into an unprotected one. */
  requireOpen(change: string): void {
    const { security } = this.file;
    // A document that an empty password opens as owner allows everything, also to save it without protection.
    if (!security || security.check('').isOwner) return;
    throw new ProtectedError(`The document is protected: remove its protection before ${change}`);
  }

  /** The protection for the saved document; undefined when it needs no password. */
  forSaving(): Security | undefined {
    const { user = '', owner = '' } = this.#added;
    if (user !== '' || owner !== '') {
      // Without a list of permissions, a separate owner password leaves others only the one for screen readers.
      const isOwnersOwn = owner !== '' && owner !== user;
      const unnamed = isOwnersOwn ? Permission.extractContentsForAccessibility.value : ALL_PERMISSIONS;
      return Security.create(user, owner, this.#permissions ?? unnamed);
    }
    const { security } = this.file;
    if (!security) return undefined;
    const keepsUser = this.#hasUserPassword && !this.#removed.user;
    const keepsOwner = this.#hasOwnerPassword && !this.#removed.owner;
    if (!keepsUser && !keepsOwner) return undefined;
    if (!this.#removed.user && !this.#removed.owner) {
      if (!security.canEncrypt) throw new ProtectedError('The protection of this document cannot be kept');
      return security;
    }
    if (keepsUser) throw new PdfError('The owner password cannot be removed without the user password');
    return Security.create('', this.password, security.permissions);
  }

  get #hasUserPassword(): boolean {
    const { security } = this.file;
    return security !== undefined && !security.check('').isUser;
  }

  /** With one password for both roles, a document counts as having a user password only. */
  get #hasOwnerPassword(): boolean {
    const { security } = this.file;
    if (!security) return false;
    const { isUser, isOwner } = security.check(this.password);
    return !(isUser && isOwner);
  }
}
