import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';
import type { SecretCipher } from '../../index';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Where the one key lies that all texts are encrypted with. */
export interface KeyPlace {
  getSecret(): Promise<ArrayLike<number> | null>;
  setSecret(secret: Uint8Array): Promise<void>;
}

/** The person's own key store; without the pin a missing one would silently be replaced by the kernel's. */
export function systemKeyPlace(application: string): KeyPlace {
  const entry = new AsyncEntry(application, 'encryption-key', { linux: { store: 'secret-service' } });
  return { getSecret: () => entry.getSecret(), setSecret: (secret) => entry.setSecret(secret) };
}

/** AES-256-GCM with a random key that only the key store holds. */
export class KeyStoreCipher implements SecretCipher {
  readonly opened: Promise<void>;
  #markOpened: () => void = () => undefined;
  #key: Buffer | null = null;
  #asking: Promise<boolean> | null = null;

  constructor(private readonly place: () => KeyPlace | Promise<KeyPlace>) {
    this.opened = new Promise((resolve) => {
      this.#markOpened = resolve;
    });
  }

  /** A locked key store asks the person for its password, and answers no sooner; meanwhile it isn't asked again. */
  open(): Promise<boolean> {
    return (this.#asking ??= this.#ask().finally(() => {
      this.#asking = null;
    }));
  }

  encrypt(text: string): Uint8Array {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv('aes-256-gcm', this.#openKey(), nonce);
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
  }

  decrypt(bytes: Uint8Array): string {
    const nonce = bytes.subarray(0, NONCE_BYTES);
    const tag = bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
    const decipher = createDecipheriv('aes-256-gcm', this.#openKey(), nonce, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(tag);
    const clear = [decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()];
    return Buffer.concat(clear).toString('utf8');
  }

  #openKey(): Buffer {
    if (!this.#key) throw new Error('The key store is not open');
    return this.#key;
  }

  async #ask(): Promise<boolean> {
    if (this.#key) return true;
    try {
      const place = await this.place();
      const stored = await place.getSecret();
      const key = stored ? Buffer.from(Array.from(stored)) : randomBytes(KEY_BYTES);
      if (!stored) await place.setSecret(key);
      if (key.length !== KEY_BYTES) return false;
      this.#key = key;
      this.#markOpened();
      return true;
    } catch {
      // No key store, or one that stayed locked: both mean "ask again later".
      return false;
    }
  }
}
