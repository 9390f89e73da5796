/*
 * Opens or creates a document's encryption and then encrypts and decrypts its strings and streams.
 * Opening turns the encryption dictionary into a password record, has the password checked and
 * settles one method for streams and one for strings. Creating builds such a dictionary around a
 * random key and passes it through the same opening. Afterwards each call picks a method, derives
 * the key for the object's number and hands both to `encrypt` or `decrypt`, which describe their
 * result by its length and by functions that produce the bytes on demand.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import type { Cipher, Decipher } from 'node:crypto';
import { Dict, Name, PdfError, PdfString, ProtectedError, dictOf, isName, storedBytes } from '../objects/types';
import type { PdfValue, StreamData } from '../objects/types';
import { MAX_PASSWORD_BYTES, passwordBytes, passwordHash, unlock } from './passwords';
import type { PasswordRecord, Unlocked } from './passwords';
import { rc4 } from './rc4';

type Method = 'none' | 'rc4' | 'aes128' | 'aes256';

const BLOCK = 16;
/**
 * Must stay a multiple of the block size, so that whole pieces leave no rest in the cipher.
 */
const PIECE = 64 * 1024;

/** Bits that a document must set although they grant nothing. */
const RESERVED_PERMISSIONS = ~0xf3f;
/**
 * As a signed 32-bit number, this has all bits set but the lowest two.
 */
export const ALL_PERMISSIONS = -4;

const METHODS: Record<string, Method> = { None: 'none', V2: 'rc4', AESV2: 'aes128', AESV3: 'aes256' };

/** A document's encryption, opened with one of its passwords. */
export class Security {
  /** Results by password, since a check is slow on purpose. */
  readonly #checked = new Map<string, { isUser: boolean; isOwner: boolean }>();

  private constructor(
    readonly dict: Dict,
    readonly id: Buffer,
    private readonly record: PasswordRecord,
    private readonly unlocked: Unlocked,
    private readonly streamMethod: Method,
    private readonly stringMethod: Method,
  ) {}

  /** Undefined when the password is wrong. All references in `dict` must already be replaced by their values. */
  static open(dict: Dict, id: Buffer, password: string): Security | undefined {
    // A missing entry or one of the wrong type counts as the fallback, so damaged dictionaries
    // lead to a refusal or a failed password check rather than a type error here.
    const number = (key: string, fallback: number): number => {
      const value = dict.get(key);
      return typeof value === 'number' ? value : fallback;
    };
    const bytes = (key: string): Buffer => {
      const value = dict.get(key);
      return value instanceof PdfString ? value.bytes : Buffer.alloc(0);
    };
    const version = number('V', 0);
    const revision = number('R', 0);
    if (!isName(dict.get('Filter'), 'Standard') || ![1, 2, 4, 5].includes(version) || revision < 2 || revision > 6) {
      throw new ProtectedError('The PDF is protected in a way that is not supported');
    }
    // `Length` counts bits: 128 >> 3 gives 16 bytes, and values outside 5 to 16 bytes are clamped.
    // `P` may be stored unsigned; `| 0` turns 4294967292 into -4, as the record needs it.
    const record: PasswordRecord = {
      revision,
      keyBytes: version === 1 ? 5 : version >= 4 ? 16 : Math.min(16, Math.max(5, number('Length', 40) >> 3)),
      owner: bytes('O'),
      user: bytes('U'),
      ownerKey: bytes('OE'),
      userKey: bytes('UE'),
      permissions: number('P', 0) | 0,
      encryptsMetadata: dict.get('EncryptMetadata') !== false,
      id,
    };
    const unlocked = unlock(record, password);
    const method = (key: string): Method => (version < 4 ? 'rc4' : filterMethod(dict, dict.get(key)));
    // The methods are looked up only after this, so an unsupported one is reported only when the
    // password is right.
    if (!unlocked) return undefined;
    const security = new Security(dict, id, record, unlocked, method('StmF'), method('StrF'));
    security.#checked.set(password, unlocked);
    return security;
  }

  /** Protects a document anew, with AES-256. */
  static create(userPassword: string, ownerPassword: string, permissions: number): Security {
    const user = passwordBytes(userPassword);
    // With an empty owner password, everybody could open the document as its owner.
    const owner = ownerPassword === '' ? user : passwordBytes(ownerPassword);
    if (user.length === 0 && owner.length === 0) throw new PdfError('Protecting a document takes a password');
    // The limit applies to bytes after normalising, not to signs: “é” takes two of the 127.
    if (Math.max(user.length, owner.length) > MAX_PASSWORD_BYTES) {
      throw new PdfError(`The password is too long: ${MAX_PASSWORD_BYTES} bytes at most`);
    }
    const key = randomBytes(32);
    const [u, ue] = lockKey(key, user);
    // The user entry has to exist first, because the owner's hashes include it.
    const [o, oe] = lockKey(key, owner, u);
    // Even with no permission granted, 0 becomes -3904, a signed number that can be stored as 32
    // bits.
    const bits = permissions | RESERVED_PERMISSIONS;
    const filter = dictOf({ CFM: Name.of('AESV3'), AuthEvent: Name.of('DocOpen'), Length: 32 });
    const dict = dictOf({
      Filter: Name.of('Standard'),
      V: 5,
      R: 6,
      Length: 256,
      CF: dictOf({ StdCF: filter }),
      StmF: Name.of('StdCF'),
      StrF: Name.of('StdCF'),
      O: new PdfString(o),
      OE: new PdfString(oe),
      U: new PdfString(u),
      UE: new PdfString(ue),
      P: bits,
      Perms: new PdfString(lockPermissions(key, bits)),
    });
    // Opening the new dictionary with its own password both tests the entries and builds the
    // instance. The owner password is used so that the result has the owner's rights.
    const created = Security.open(dict, randomBytes(16), ownerPassword === '' ? userPassword : ownerPassword);
    if (!created) throw new PdfError('The document could not be protected');
    return created;
  }

  get isOwner(): boolean {
    return this.unlocked.isOwner;
  }

  get permissions(): number {
    return this.record.permissions;
  }

  /** The roles that a password has, whichever password the document was opened with. */
  check(password: string): { isUser: boolean; isOwner: boolean } {
    const known = this.#checked.get(password);
    if (known) return known;
    // Wrong passwords are remembered too, as having neither role.
    const { isUser, isOwner } = unlock(this.record, password) ?? { isUser: false, isOwner: false };
    this.#checked.set(password, { isUser, isOwner });
    return { isUser, isOwner };
  }

  /** Whether the document can be written with this same protection again. */
  get canEncrypt(): boolean {
    // A document whose strings and streams use different methods can be read, but doesn't count as
    // writable with the same protection.
    return this.streamMethod !== 'none' && this.stringMethod === this.streamMethod;
  }

  encryptString(bytes: Buffer, num: number, gen: number): Buffer {
    return encrypt(storedBytes(bytes), this.stringMethod, this.#objectKey(this.stringMethod, num, gen)).read();
  }

  encryptStream(data: StreamData, dict: Dict, num: number, gen: number): StreamData {
    // The dictionary has to be the stream's own, since its type decides whether metadata stays
    // readable.
    const method = this.#methodFor(dict);
    return encrypt(data, method, this.#objectKey(method, num, gen));
  }

  get usesBlocks(): boolean {
    return this.streamMethod.startsWith('aes');
  }

  decryptString(bytes: Buffer, num: number, gen: number): Buffer {
    return decrypt(storedBytes(bytes), this.stringMethod, this.#objectKey(this.stringMethod, num, gen)).read();
  }

  /** Decrypts a stream. If the stream names its own encryption, that entry is removed from its dictionary. */
  decryptStream(data: StreamData, dict: Dict, num: number, gen: number): StreamData {
    // Cross-reference streams are never encrypted, as they are needed to find the encryption
    // dictionary in the first place.
    if (isName(dict.get('Type'), 'XRef')) return data;
    let method = this.#methodFor(dict);
    const filter = dict.get('Filter');
    const filters = Array.isArray(filter) ? filter : [filter];
    // With the filters Crypt and FlateDecode, only FlateDecode remains, and the parameters lose
    // their first item likewise to stay in step. Without a `Name`, the method is 'none'. Removing
    // the entry changes the caller's dictionary, so a second call for it would use the document's
    // usual method.
    if (isName(filters[0], 'Crypt')) {
      const parameters = dict.get('DecodeParms');
      const list = Array.isArray(parameters) ? parameters : [parameters];
      method = filterMethod(this.dict, list[0] instanceof Dict ? list[0].get('Name') : undefined);
      dict.set(
        'Filter',
        filters.slice(1).map((each) => each ?? null),
      );
      dict.set(
        'DecodeParms',
        list.slice(1).map((each) => each ?? null),
      );
    }
    return decrypt(data, method, this.#objectKey(method, num, gen));
  }

  /** Some documents leave their metadata unencrypted, so that search programs can read them. */
  #methodFor(stream: Dict): Method {
    const isReadable = isName(stream.get('Type'), 'Metadata') && !this.record.encryptsMetadata;
    return isReadable ? 'none' : this.streamMethod;
  }

  #objectKey(method: Method, num: number, gen: number): Buffer {
    const { key } = this.unlocked;
    // AES-256 uses the file key for all objects; the other methods mix in the object's number and
    // generation.
    if (method === 'aes256') return key;
    const hash = createHash('md5').update(key);
    // Lowest byte first, three bytes for the number and two for the generation: object 300 gives
    // 44, 1, 0.
    hash.update(Buffer.from([num & 255, (num >> 8) & 255, (num >> 16) & 255, gen & 255, (gen >> 8) & 255]));
    if (method === 'aes128') hash.update('sAlT');
    // A file key of 5 bytes gives an object key of 10; from 11 bytes on, it is the whole digest of
    // 16, which is also what AES-128 requires.
    return hash.digest().subarray(0, Math.min(16, key.length + 5));
  }
}

function filterMethod(dict: Dict, filter: PdfValue | undefined): Method {
  if (!(filter instanceof Name) || filter.text === 'Identity') return 'none';
  const filters = dict.get('CF');
  const own = filters instanceof Dict ? filters.get(filter.text) : undefined;
  const method = own instanceof Dict ? own.get('CFM') : undefined;
  // A filter without a method leaves the data as it is, but an unknown one such as AESV9 must be
  // refused, or encrypted bytes would pass for content.
  const known = method instanceof Name ? METHODS[method.text] : 'none';
  if (!known) throw new ProtectedError('The PDF is protected in a way that is not supported');
  return known;
}

function encrypt(data: StreamData, method: Method, key: Buffer): StreamData {
  if (method === 'none') return data;
  if (method === 'rc4') return { length: data.length, read: () => rc4(key, data.read()) };
  // The length of the start value, the whole blocks, and a last block that is filled with padding.
  const length = BLOCK + (data.length - (data.length % BLOCK)) + BLOCK;
  const copyTo = (target: Buffer, offset: number): void => {
    // Each call draws a new start value, so reading twice gives different bytes of the same
    // length.
    const start = randomBytes(BLOCK);
    const cipher = createCipheriv(method === 'aes256' ? 'aes-256-cbc' : 'aes-128-cbc', key, start);
    const end = transform(cipher, data.read(), target, offset + start.copy(target, offset));
    cipher.final().copy(target, end);
  };
  return { length, copyTo, read: () => filled(length, copyTo) };
}

function decrypt(data: StreamData, method: Method, key: Buffer): StreamData {
  if (method === 'none') return data;
  if (method === 'rc4') return { length: data.length, read: () => rc4(key, data.read()) };
  // Read at once, unlike in the other cases, because the padding in the last block must be known
  // to state the length.
  const stored = data.read();
  // Valid data consists of the start value and whole blocks; anything after them is ignored.
  const end = stored.length - (stored.length % BLOCK);
  if (end < 2 * BLOCK) return storedBytes(Buffer.alloc(0));
  const algorithm = method === 'aes256' ? 'aes-256-cbc' : 'aes-128-cbc';
  // Each block is decrypted with the encrypted block before it as start value, so decryption can
  // begin at any block. Automatic padding is off, since `update` would otherwise hold back the
  // last block.
  const decipherAt = (start: number) =>
    createDecipheriv(algorithm, key, stored.subarray(start, start + BLOCK)).setAutoPadding(false);
  const last = end - BLOCK;
  const lastBlock = decipherAt(last - BLOCK).update(stored.subarray(last, end));
  const padding = lastBlock[BLOCK - 1] ?? 0;
  // With 50 stored bytes, `end` is 48 and `last` is 32; a padding of 6 leaves 26 bytes. A value
  // outside 1 to 16 isn't padding, and the whole block is kept.
  const length = last - (padding >= 1 && padding <= BLOCK ? padding : 0);
  const copyTo = (target: Buffer, offset: number): void => {
    const at = transform(decipherAt(0), stored.subarray(BLOCK, last), target, offset);
    // In that example 16 bytes are already written, so 10 of the last block follow. With a padding
    // of 16, none do.
    lastBlock.copy(target, at, 0, offset + length - at);
  };
  return { length, copyTo, read: () => filled(length, copyTo) };
}

/** Works in small pieces, which fit into the processor's cache and need no second large buffer. */
function transform(cipher: Cipher | Decipher, data: Buffer, target: Buffer, offset: number): number {
  let at = offset;
  for (let start = 0; start < data.length; start += PIECE) {
    // `update` may return less than it was given; the rest of an incomplete block stays in the
    // cipher until `final`. The position therefore advances by what was really copied.
    at += cipher.update(data.subarray(start, start + PIECE)).copy(target, at);
  }
  return at;
}

function filled(length: number, copyTo: (target: Buffer, offset: number) => void): Buffer {
  const bytes = Buffer.alloc(length);
  copyTo(bytes, 0);
  return bytes;
}

/** The password's entry and the file key locked with the password. */
function lockKey(key: Buffer, password: Buffer, user?: Buffer): [Buffer, Buffer] {
  const check = randomBytes(8);
  const salt = randomBytes(8);
  const cipher = createCipheriv('aes-256-cbc', passwordHash(6, password, salt, user), Buffer.alloc(16));
  // The order of hash, test salt and key salt is the one in which `unlockModern` cuts the 48 bytes
  // apart. The key fills two blocks, so `update` returns all of it without `final`.
  return [
    Buffer.concat([passwordHash(6, password, check, user), check, salt]),
    cipher.setAutoPadding(false).update(key),
  ];
}

function lockPermissions(key: Buffer, bits: number): Buffer {
  const record = randomBytes(16);
  record.writeInt32LE(bits, 0);
  record.fill(255, 4, 8);
  // The T says that metadata is encrypted too, which agrees with a dictionary that has no
  // `EncryptMetadata` entry. The last four bytes stay random.
  record.write('Tadb', 8, 'latin1');
  return createCipheriv('aes-256-ecb', key, null).setAutoPadding(false).update(record);
}
