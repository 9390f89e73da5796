import {
  createCipheriv,
  createDecipheriv,
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  randomBytes,
} from 'node:crypto';
import type { KeyObject } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SecretCipher } from '@orvend/platform-desktop';
import * as z from 'zod';
import { writeFileAtomic } from '../tools/atomic-file';
import { isGone } from '../tools/error-message';
import { logger } from '../tools/logger';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';

/** The private half is sealed by the key store. */
const keyPairs = z.array(z.object({ publicKey: z.string(), privateKey: z.string() }));
type KeyPair = z.output<typeof keyPairs>[number];

/** The beginnings of encrypted texts: by the key store itself, and for a key pair. Earlier versions stored clear ones. */
const SEALED = 'orvend-sealed-1:';
const BOXED = 'orvend-boxed-1:';
const PUBLIC = { type: 'spki', format: 'der' } as const;
const PRIVATE = { type: 'pkcs8', format: 'der' } as const;
const PUBLIC_BYTES = 44;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export const isSealed = (text: string): boolean => text.startsWith(SEALED) || text.startsWith(BOXED);

/** A list of settings as it is to be written to the file. */
export interface SealedList {
  readonly list: unknown;
  /** Whether something is missing there, or stays unencrypted as it was, until the key store opens. */
  readonly isBehind: boolean;
}

/**
 * Encrypts texts by the key store, and gives them back when that is open. While it is locked, it takes texts all the
 * same: each is encrypted for a key pair that was made when the key store was open, and whose private half it seals.
 */
export class LetterBox {
  readonly #file: string;
  /**
   * First comes that of the key store that opened last; others may open again with the one that they belong to. Null when
   * the file can't be read: new pairs in its place would keep its texts closed for ever.
   */
  #pairs: readonly KeyPair[] | null;

  constructor(
    dataFolder: string,
    private readonly keyStore: Pick<SecretCipher, 'encrypt' | 'decrypt' | 'opened'>,
  ) {
    this.#file = join(dataFolder, 'letter-box.json');
    this.#pairs = readPairs(this.#file);
    void keyStore.opened.then(() => this.#prepare());
  }

  /** Null while the key store is locked and has never been open before. */
  put(text: string): string | null {
    const sealed = this.#seal(text);
    if (sealed !== null) return sealed;
    const [pair] = this.#pairs ?? [];
    if (!pair) return null;
    const own = generateKeyPairSync('x25519');
    const to = createPublicKey({ key: Buffer.from(pair.publicKey, 'base64'), ...PUBLIC });
    const sender = own.publicKey.export(PUBLIC);
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv('aes-256-gcm', sharedKey(own.privateKey, to, sender), nonce);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return BOXED + Buffer.concat([sender, nonce, cipher.getAuthTag(), content]).toString('base64');
  }

  /** Null while the key store isn't open, and for a text that belongs to another one. */
  take(sealed: string): string | null {
    if (!sealed.startsWith(BOXED)) return this.#unseal(sealed);
    const bytes = Buffer.from(sealed.slice(BOXED.length), 'base64');
    for (const pair of this.#pairs ?? []) {
      const key = this.#privateKeyOf(pair);
      const text = key && opened(bytes, key);
      if (text !== null) return text;
    }
    return null;
  }

  #seal(text: string): string | null {
    try {
      return SEALED + Buffer.from(this.keyStore.encrypt(text)).toString('base64');
    } catch {
      return null;
    }
  }

  #unseal(sealed: string): string | null {
    try {
      return this.keyStore.decrypt(Buffer.from(sealed.slice(SEALED.length), 'base64'));
    } catch {
      return null;
    }
  }

  #privateKeyOf({ privateKey }: KeyPair): KeyObject | null {
    try {
      return createPrivateKey({ key: Buffer.from(this.#unseal(privateKey) ?? '', 'base64'), ...PRIVATE });
    } catch {
      return null; // locked, or the key store gives back something else
    }
  }

  /** Puts a pair first that this key store can open. */
  #prepare(): void {
    const known = this.#pairs;
    if (!known) return;
    const own = known.find((pair) => this.#privateKeyOf(pair)) ?? this.#newPair();
    if (!own || own === known[0]) return;
    const pairs = [own, ...known.filter((pair) => pair !== own)];
    try {
      writeFileAtomic(this.#file, JSON.stringify(pairs), { backup: 'new' });
      this.#pairs = pairs;
    } catch (error) {
      logger.warn('The key for locked times could not be stored', { error: redactedMessage(error) });
    }
  }

  #newPair(): KeyPair | null {
    const made = generateKeyPairSync('x25519');
    const privateKey = this.#seal(made.privateKey.export(PRIVATE).toString('base64'));
    return privateKey === null ? null : { publicKey: made.publicKey.export(PUBLIC).toString('base64'), privateKey };
  }
}

function opened(bytes: Buffer, key: KeyObject): string | null {
  const sender = bytes.subarray(0, PUBLIC_BYTES);
  const rest = bytes.subarray(PUBLIC_BYTES);
  try {
    const from = createPublicKey({ key: sender, ...PUBLIC });
    const decipher = createDecipheriv('aes-256-gcm', sharedKey(key, from, sender), rest.subarray(0, NONCE_BYTES));
    decipher.setAuthTag(rest.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
    const content = rest.subarray(NONCE_BYTES + TAG_BYTES);
    return Buffer.concat([decipher.update(content), decipher.final()]).toString('utf8');
  } catch {
    return null;
  }
}

const sharedKey = (privateKey: KeyObject, publicKey: KeyObject, sender: Buffer): Buffer =>
  Buffer.from(hkdfSync('sha256', diffieHellman({ privateKey, publicKey }), sender, 'orvend letter box', 32));

/** Without its pairs, what was stored in locked times would never open again, so the backup holds them too. */
function readPairs(file: string): readonly KeyPair[] | null {
  const problems: string[] = [];
  for (const path of [file, `${file}.bak`]) {
    try {
      const pairs = readJson(readFileSync(path, 'utf8'), keyPairs);
      if (pairs) return pairs;
      problems.push('It is damaged');
    } catch (error) {
      if (!isGone(error)) problems.push(redactedMessage(error));
    }
  }
  if (problems.length === 0) return [];
  logger.warn('The keys for locked times could not be read', { problems });
  return null;
}
