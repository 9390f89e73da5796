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
import * as z from 'zod';
import { writeFileAtomic } from '../atomic-file';
import { logger } from '../logger';
import { readJson } from '../read-json';
import { redactedMessage } from '../redact';
import { seal, unseal } from './sealed-text';
import type { Sealer } from './sealed-text';

/** The private half is sealed by the key store. */
const keyPairs = z.array(z.object({ publicKey: z.string(), privateKey: z.string() }));
type KeyPair = z.output<typeof keyPairs>[number];

const BOXED = 'orvend-boxed-1:';
const PUBLIC = { type: 'spki', format: 'der' } as const;
const PRIVATE = { type: 'pkcs8', format: 'der' } as const;
const PUBLIC_BYTES = 44;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export const isBoxed = (text: string): boolean => text.startsWith(BOXED);

/**
 * Takes texts at any time, also while the key store is locked, but gives them back only when it is open: each is
 * encrypted for a key pair whose private half the key store seals. The very first text needs an open key store.
 */
export class LetterBox {
  readonly #file: string;
  /** The newest comes first; older ones may open again with the key store that they belong to. */
  #pairs: readonly KeyPair[];

  constructor(
    dataFolder: string,
    private readonly keyStore: Sealer,
  ) {
    this.#file = join(dataFolder, 'letter-box.json');
    this.#pairs = readPairs(this.#file);
  }

  /** Null as long as there is no key pair. */
  put(text: string): string | null {
    const [pair] = this.#pairs;
    // Nobody could take out what is encrypted for a pair that another key store has sealed.
    const usable = pair && this.#privateKeyOf(pair) ? pair : (this.#newPair() ?? pair);
    if (!usable) return null;
    const own = generateKeyPairSync('x25519');
    const to = createPublicKey({ key: Buffer.from(usable.publicKey, 'base64'), ...PUBLIC });
    const sender = own.publicKey.export(PUBLIC);
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv('aes-256-gcm', sharedKey(own.privateKey, to, sender), nonce);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return BOXED + Buffer.concat([sender, nonce, cipher.getAuthTag(), content]).toString('base64');
  }

  /** Null while the key store isn't open, and for a text that belongs to another one. */
  take(boxed: string): string | null {
    const bytes = Buffer.from(boxed.slice(BOXED.length), 'base64');
    for (const pair of this.#pairs) {
      const key = this.#privateKeyOf(pair);
      const text = key && opened(bytes, key);
      if (text !== null) return text;
    }
    return null;
  }

  #privateKeyOf({ privateKey }: KeyPair): KeyObject | null {
    const text = unseal(this.keyStore, privateKey);
    return text === null ? null : createPrivateKey({ key: Buffer.from(text, 'base64'), ...PRIVATE });
  }

  /** Null while the key store isn't open. */
  #newPair(): KeyPair | null {
    const made = generateKeyPairSync('x25519');
    const privateKey = seal(this.keyStore, made.privateKey.export(PRIVATE).toString('base64'));
    if (privateKey === null) return null;
    const pair = { publicKey: made.publicKey.export(PUBLIC).toString('base64'), privateKey };
    try {
      writeFileAtomic(this.#file, JSON.stringify([pair, ...this.#pairs]), { backup: 'new' });
    } catch (error) {
      logger.warn('The key for chats could not be stored', { error: redactedMessage(error) });
      return null;
    }
    this.#pairs = [pair, ...this.#pairs];
    return pair;
  }
}

function opened(bytes: Buffer, key: KeyObject): string | null {
  const [sender, rest] = [bytes.subarray(0, PUBLIC_BYTES), bytes.subarray(PUBLIC_BYTES)];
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

/** Without its pairs, no stored chat would ever open again, so the backup holds them too. */
function readPairs(file: string): readonly KeyPair[] {
  for (const path of [file, `${file}.bak`]) {
    try {
      const pairs = readJson(readFileSync(path, 'utf8'), keyPairs);
      if (pairs) return pairs;
    } catch {
      // Missing, or held by another program.
    }
  }
  return [];
}
