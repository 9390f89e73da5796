/*
 * Checks passwords and permissions on documents that are changed, saved to bytes and opened anew,
 * so that the written file counts and not the state in memory. `protect` builds protected inputs
 * from an open fixture, and `unprotect` takes a protection off again; other inputs come from
 * ready-made fixtures. Calls that must be refused are told apart by a part of their error message.
 */
import { describe, expect, it } from 'vitest';
import { faults, fixture, oldProtection, ownerlessProtection, pictures, text } from '../fixtures/judges';
import { Document } from './document';
import { PermissionVector } from './permission-vector';
import { AuthenticationResult, PasswordType, Permission } from './surface';

/**
 * Names in `permissions` need an owner password too, since `writeUserPermissions` throws without
 * one; that's why the owner password is set first. Without names the call is left out, which tests
 * the default permissions.
 */
function protect(
  passwords: { user?: string; owner?: string },
  ...permissions: (keyof typeof Permission)[]
): Uint8Array {
  const document = new Document(fixture('form.pdf'));
  if (passwords.owner) document.addPassword(PasswordType.Owner, passwords.owner);
  if (passwords.user) document.addPassword(PasswordType.User, passwords.user);
  if (permissions.length > 0) {
    const vector = new PermissionVector();
    for (const permission of permissions) vector.push_back(Permission[permission]);
    document.writeUserPermissions(vector);
  }
  return document.save();
}

/** Removes the protection as the application does: only the error for a missing password is ignored. */
function unprotect(pdf: Uint8Array, password: string): Uint8Array {
  const document = new Document(pdf, password);
  for (const type of [PasswordType.User, PasswordType.Owner]) {
    try {
      document.removePassword(type);
    } catch (error) {
      // Any other error fails the test here, such as the one saying that the owner password is
      // needed.
      expect(String(error)).toMatch(/does not have an? (user|owner) password/);
    }
  }
  return document.save();
}

describe('protecting', () => {
  it('asks for the user password, and gives its holder only what was allowed', () => {
    // The password is set as "e" plus a combining accent but typed below as the single sign "é".
    // Both spellings must open the file, since keyboards and systems differ in which one they
    // produce.
    const saved = protect({ user: 'us\u0065\u0301r', owner: 'owner' }, 'print', 'copyContents');
    expect(faults(saved, 'us\u00e9r')).toBe('');
    expect(() => new Document(saved)).toThrow('Password required but not provided');
    expect(() => new Document(saved, 'wrong')).toThrow('does not open');
    const document = new Document(saved, 'us\u00e9r');
    // The answer names the password that matched, not the type that was asked for: the user
    // password given as owner password still yields only the user's rights.
    expect(document.authenticate(PasswordType.Owner, 'us\u00e9r')).toBe(AuthenticationResult.AuthenticatedAsUser);
    expect(document.authenticate(PasswordType.Owner, 'owner')).toBe(AuthenticationResult.AuthenticatedAsOwner);
    // The names come in the order in which `Permission` declares them, so the expected list must
    // follow that order, not the order of the call.
    const allowed = Object.entries(Permission).filter(([, permission]) => document.hasPermission(permission));
    expect(allowed.map(([name]) => name)).toEqual(['print', 'copyContents']);
    expect(pictures(saved, 'us\u00e9r')).toHaveLength(2);
  });

  it.each([
    ['nothing when only the owner has a password', { owner: 'owner' }, '', false],
    ['nothing when the owner has another password', { user: 'user', owner: 'owner' }, 'user', false],
    ['everything when nobody is told apart', { user: 'user' }, 'user', true],
    ['everything when both have the same password', { user: 'user', owner: 'user' }, 'user', true],
  ])('allows %s, unless it is named', (_, passwords, password, isAllowed) => {
    const document = new Document(protect(passwords), password);
    // Reading for accessibility is granted in all four cases, so it is checked apart from the
    // permissions that follow `isAllowed`.
    const { extractContentsForAccessibility, ...others } = Permission;
    expect(document.hasPermission(extractContentsForAccessibility)).toBe(true);
    expect(Object.values(others).map((permission) => document.hasPermission(permission))).toEqual(
      Object.values(others).map(() => isAllowed),
    );
  });

  it('lets people print who may do so in high quality', () => {
    // Only `printHighQuality` is named, yet plain `print` must be granted with it.
    const document = new Document(protect({ user: 'user', owner: 'owner' }, 'printHighQuality'), 'user');
    expect(document.hasPermission(Permission.print)).toBe(true);
  });

  it('never saves an open document when protection was asked for', () => {
    const document = new Document(fixture('form.pdf'));
    expect(() => document.addPassword(PasswordType.User, '')).toThrow();
    expect(() => document.writeUserPermissions(new PermissionVector())).toThrow('owner password');
    // `addPassword` accepts these 200 characters; the refusal comes from `save`, which must throw
    // rather than write a file without the password.
    document.addPassword(PasswordType.User, 'x'.repeat(200));
    expect(() => document.save()).toThrow('too long');
  });
});

describe('removing a protection', () => {
  // The last column is the password typed to open the file. Where the owner has a password of
  // their own, it must be that one, because the user password doesn't suffice for removal. In the
  // last row the user password is empty, so even a wrong entry opens the file.
  it.each([
    ['both passwords', () => protect({ user: 'user', owner: 'owner' }), 'owner'],
    ['only a user password', () => protect({ user: 'user' }), 'user'],
    ['only an owner password', () => protect({ owner: 'owner' }), 'owner'],
    ['AES-256 of another program', () => fixture('enc256.pdf'), 'owner'],
    ['RC4', () => fixture('encrc4.pdf'), 'owner'],
    ['an old protection and a password of rarer signs', () => oldProtection('20 € – größer'), '20 € – größer'],
    ['a user password, where the owner has none', () => ownerlessProtection('user'), 'user'],
    ['no password at all, whatever is typed', () => ownerlessProtection(''), 'anything'],
  ])('opens a document with %s', (_, make, password) => {
    const saved = unprotect(make(), password);
    expect(faults(saved)).toBe('');
    const document = new Document(saved);
    // Even the former password is answered with `NoPasswordRequired`, which shows that no
    // protection is left in the saved file.
    expect(document.authenticate(PasswordType.Owner, password)).toBe(AuthenticationResult.NoPasswordRequired);
    expect(pictures(saved)[0]?.at(60, 100)).toEqual(pictures(fixture('form.pdf'))[0]?.at(60, 100));
  });

  it('reads a key whose description is spread over several objects', () => {
    // Latin-1 maps each byte to one character and back, so the binary parts survive the
    // replacement. Afterwards `CF` leads to object 900, whose `StdCF` leads to object 901, which
    // holds the former inline dictionary.
    const spread = fixture('enc256.pdf')
      .toString('latin1')
      .replace(
        /\/CF << \/StdCF (<<.*?>>) >>([^]*?endobj)/,
        '/CF 900 0 R $2\n900 0 obj<</StdCF 901 0 R>>endobj\n901 0 obj$1endobj',
      );
    // If the pattern didn't match, `replace` would return the file unchanged and the test would
    // pass without trying the references.
    expect(spread).toContain('901 0 obj');
    expect(text(unprotect(Buffer.from(spread, 'latin1'), 'owner'))).toContain('Form page 1');
  });

  it('takes the owner password', () => {
    const document = new Document(fixture('enc256.pdf'), 'user');
    expect(() => document.removePassword(PasswordType.User)).toThrow('owner password is needed');
  });
});

describe('a document that anybody may open but only its owner may change', () => {
  it('keeps its protection when pages are turned or deleted', () => {
    // Opened without a password, so the owner's rights are missing. The owner password must
    // nevertheless still work in the saved file, with one of its two pages left.
    const document = new Document(fixture('enc256-ownonly.pdf'));
    document.rotateRight(1);
    document.deletePage(2);
    const saved = document.save();
    expect(faults(saved)).toBe('');
    const again = new Document(saved);
    expect(again.authenticate(PasswordType.Owner, 'owner')).toBe(AuthenticationResult.AuthenticatedAsOwner);
    expect(again.getPageCount()).toBe(1);
  });

  it('is neither merged nor protected anew', () => {
    const options = {
      addRotation: true,
      copyLinks: true,
      copyAnnotations: true,
      copyWidgets: true,
      joinDuplicateWidgets: true,
    };
    const document = new Document(fixture('enc256-ownonly.pdf'));
    // The protected document is the source here; the one that receives the pages is open.
    expect(() => new Document(fixture('form.pdf')).insertEntirePdf(document, options)).toThrow('protected');
    expect(() => document.addPassword(PasswordType.User, 'mine')).toThrow('owner password');
  });
});
