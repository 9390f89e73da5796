/*
 * Tests a typed password against the values stored in a protected document and recovers the file
 * key with it. The password is tried in several spellings, and the empty password is tried too if
 * the typed one brings no owner's rights. Below revision 5 the key is computed from the password
 * itself; from revision 5 on, the password only unlocks a key that is stored encrypted. A wrong
 * password gives undefined instead of an exception, and nothing is remembered between calls.
 */
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto';
import { SIGNS_FROM_80 } from '../objects/types';
import { rc4 } from './rc4';

/** What a protected document stores to recognise its passwords. */
export interface PasswordRecord {
  readonly revision: number;
  /**
   * Matters only below revision 5; a modern file key has 32 bytes whatever stands here.
   */
  readonly keyBytes: number;
  /**
   * From revision 5 on, 48 bytes count: a hash of 32, a salt of 8 for testing the password and a
   * salt of 8 for unlocking the key. Before that, 32 bytes hold the encrypted user password.
   */
  readonly owner: Buffer;
  readonly user: Buffer;
  /** The file key, encrypted with either password; only in revision 5 and later. */
  readonly ownerKey: Buffer;
  readonly userKey: Buffer;
  /**
   * Must be a signed 32-bit number, since `writeInt32LE` throws for anything else.
   */
  readonly permissions: number;
  readonly encryptsMetadata: boolean;
  readonly id: Buffer;
}

export interface Unlocked {
  readonly key: Buffer;
  readonly isUser: boolean;
  readonly isOwner: boolean;
}

/** Readers treat longer passwords differently, so some of them couldn't open the document. */
export const MAX_PASSWORD_BYTES = 127;

const PADDING = Buffer.from('28BF4E5E4E758A4164004E56FFFA01082E2E00B6D0683E802F0CA9FE6453697A', 'hex');

export function passwordBytes(password: string): Buffer {
  return Buffer.from(password.normalize('NFKC'), 'utf8');
}

/** The password in the encoding of older protections, which is that of texts. */
function oldBytes(password: string): Buffer {
  const codes = Array.from(password, (sign) =>
    SIGNS_FROM_80.includes(sign) ? 0x80 + SIGNS_FROM_80.indexOf(sign) : (sign.codePointAt(0) ?? 0),
  );
  return Buffer.from(codes);
}

export function unlock(record: PasswordRecord, password: string): Unlocked | undefined {
  const unlocked = unlockWith(record, password);
  if (unlocked?.isOwner || password === '') return unlocked;
  // Where the owner's rights take no password, everybody has them, whatever else they type.
  const anybody = unlockWith(record, '');
  // The key comes from the empty password, but `isUser` still tells whether the typed one is the
  // user password.
  return anybody?.isOwner ? { ...anybody, isUser: unlocked?.isUser ?? false } : unlocked;
}

function unlockWith(record: PasswordRecord, password: string): Unlocked | undefined {
  // Other programs may have stored the password without normalising it, or in another encoding.
  const spellings = [passwordBytes(password), Buffer.from(password, 'utf8')];
  if (record.revision < 5) spellings.unshift(oldBytes(password));
  for (const [index, spelling] of spellings.entries()) {
    // For plain ASCII the spellings have the same bytes, so “abc” goes through the slow test only
    // once.
    if (spellings.findIndex((other) => other.equals(spelling)) < index) continue;
    const unlocked = record.revision >= 5 ? unlockModern(record, spelling) : unlockOld(record, spelling);
    if (unlocked) return unlocked;
  }
  return undefined;
}

// The PDF standard prescribes all numbers of rounds, lengths and orders in the functions below.

function unlockOld(record: PasswordRecord, password: Buffer): Unlocked | undefined {
  const { revision, keyBytes } = record;
  const direct = userFileKey(record, password);
  let ownerKey = md5(padded(password));
  if (revision >= 3) for (let i = 0; i < 50; i++) ownerKey = md5(ownerKey);
  ownerKey = ownerKey.subarray(0, keyBytes);
  let userPassword = record.owner.subarray(0, 32);
  // From revision 3 on, the entry was encrypted 20 times, with the key's bytes XORed with 0 to 19,
  // so the rounds are undone from 19 down to 0. Revision 2 has round 0 alone, which leaves the key
  // as it is.
  for (let round = revision >= 3 ? 19 : 0; round >= 0; round--) {
    userPassword = rc4(Buffer.from(ownerKey.map((byte) => byte ^ round)), userPassword);
  }
  // Any password turns the entry into some 32 bytes. It was the owner's only if these pass the
  // test as the user password.
  const viaOwner = userFileKey(record, userPassword);
  const key = direct ?? viaOwner;
  return key && { key, isUser: direct !== undefined, isOwner: viaOwner !== undefined };
}

/** The file key, if the password is the user password. */
function userFileKey(record: PasswordRecord, password: Buffer): Buffer | undefined {
  const { revision, keyBytes, id } = record;
  const permissions = Buffer.alloc(4);
  permissions.writeInt32LE(record.permissions);
  const parts = [padded(password), record.owner.subarray(0, 32), permissions, id];
  if (revision >= 4 && !record.encryptsMetadata) parts.push(Buffer.alloc(4, 255));
  let key = md5(...parts).subarray(0, keyBytes);
  if (revision < 3) return rc4(key, PADDING).equals(record.user.subarray(0, 32)) ? key : undefined;
  for (let i = 0; i < 50; i++) key = md5(key).subarray(0, keyBytes);
  let check = md5(PADDING, id);
  for (let round = 0; round < 20; round++) check = rc4(Buffer.from(key.map((byte) => byte ^ round)), check);
  // From revision 3 on, only the first 16 bytes are compared, because `check` starts as an MD5
  // digest and RC4 keeps its length.
  return check.equals(record.user.subarray(0, 16)) ? key : undefined;
}

function unlockModern(record: PasswordRecord, password: Buffer): Unlocked | undefined {
  const { revision } = record;
  const user = record.user.subarray(0, 48);
  const owner = record.owner.subarray(0, 48);
  const cut = password.subarray(0, MAX_PASSWORD_BYTES);
  const isUser = passwordHash(revision, cut, user.subarray(32, 40)).equals(user.subarray(0, 32));
  // The owner's hashes also cover the 48 bytes of the user entry, so they fit only together with
  // that entry.
  const isOwner = passwordHash(revision, cut, owner.subarray(32, 40), user).equals(owner.subarray(0, 32));
  if (!isUser && !isOwner) return undefined;
  const lock = isOwner
    ? passwordHash(revision, cut, owner.subarray(40, 48), user)
    : passwordHash(revision, cut, user.subarray(40, 48));
  // The stored key is exactly two blocks without padding. With automatic padding, `update` would
  // hold back the second block.
  const decipher = createDecipheriv('aes-256-cbc', lock, Buffer.alloc(16)).setAutoPadding(false);
  const key = decipher.update((isOwner ? record.ownerKey : record.userKey).subarray(0, 32));
  return { key, isUser, isOwner };
}

export function passwordHash(revision: number, password: Buffer, salt: Buffer, user: Buffer = Buffer.alloc(0)): Buffer {
  let hash: Buffer = createHash('sha256').update(password).update(salt).update(user).digest();
  if (revision < 6) return hash;
  let last = 0;
  // After 64 rounds, the last encrypted byte decides: at `round` 64 a byte up to 32 ends the loop,
  // while 200 lets it run on. It ends at 287 at the latest, as a byte can't exceed 255.
  for (let round = 0; round < 64 || last > round - 32; round++) {
    const block = Buffer.concat([password, hash, user]);
    const repeated = Buffer.concat(Array<Buffer>(64).fill(block));
    const cipher = createCipheriv('aes-128-cbc', hash.subarray(0, 16), hash.subarray(16, 32)).setAutoPadding(false);
    const mixed = cipher.update(repeated);
    // This is the remainder of the 16 bytes read as one large number. Since 256 leaves 1 when
    // divided by 3, adding the bytes gives the same: the bytes 1 and 2 make 258 as a number and 3
    // as a sum, and both leave 0.
    const rest = mixed.subarray(0, 16).reduce((sum, byte) => sum + byte, 0) % 3;
    hash = createHash(['sha256', 'sha384', 'sha512'][rest] ?? 'sha256')
      .update(mixed)
      .digest();
    last = mixed[mixed.length - 1] ?? 0;
  }
  return hash.subarray(0, 32);
}

/**
 * Always gives 32 bytes: “abc” is followed by the first 29 bytes of the padding, an empty password
 * becomes the whole padding, and a longer one is cut.
 */
function padded(password: Buffer): Buffer {
  return Buffer.concat([password, PADDING]).subarray(0, 32);
}

function md5(...parts: Buffer[]): Buffer {
  const hash = createHash('md5');
  for (const part of parts) hash.update(part);
  return hash.digest();
}
