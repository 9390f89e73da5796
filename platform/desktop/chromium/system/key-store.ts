import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';
import { oneAfterAnother } from '@orvend/platform-tools';
import type { Asking, SecretCipher } from '../../index';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Stores the one key with which all texts are encrypted. */
export interface KeyPlace {
  getSecret(): Promise<ArrayLike<number> | null>;
  setSecret(secret: Uint8Array): Promise<void>;
}

/** The person's own key store, named here since the library would silently use the kernel's if it is missing. */
export function systemKeyPlace(application: string): KeyPlace {
  const entry = new AsyncEntry(application, 'encryption-key', { linux: { store: 'secret-service' } });
  return { getSecret: () => entry.getSecret(), setSecret: (secret) => entry.setSecret(secret) };
}

/** Encrypts with AES-256-GCM and a random key, which only the key store keeps. */
export class KeyStoreCipher implements SecretCipher {
  readonly opened: Promise<void>;
  #markOpened: () => void = () => undefined;
  #key: Buffer | null = null;
  readonly #inTurn = oneAfterAnother();
  #asking: Promise<boolean> | null = null;
  #wasAsked = false;
  #problem: string | null = null;

  /**
   * @param place answers null when it would have to ask the person and mustn't
   * @param trouble is told why the key store didn't open although the person could be asked
   */
  constructor(
    private readonly place: (mayAsk: boolean) => Promise<KeyPlace | null>,
    private readonly trouble: (error: unknown) => void = () => undefined,
  ) {
    this.opened = new Promise((resolve) => {
      this.#markOpened = resolve;
    });
  }

  get problem(): string | null {
    return this.#problem;
  }

  /** Answers only after the person has unlocked the key store. Calls until then share one question to the person. */
  open(asking: Asking = 'once'): Promise<boolean> {
    const mayAsk = asking === 'again' || (asking === 'once' && !this.#wasAsked);
    if (!mayAsk) return this.#asking ?? this.#inTurn(() => this.#attempt(false));
    this.#asking ??= this.#inTurn(() => this.#attempt(true)).finally(() => {
      this.#asking = null;
      this.#wasAsked = true;
    });
    return this.#asking;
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

  async #attempt(mayAsk: boolean): Promise<boolean> {
    if (this.#key) return true;
    try {
      const place = await this.place(mayAsk);
      if (!place) return false;
      const stored = await place.getSecret();
      const key = stored ? Buffer.from(Array.from(stored)) : randomBytes(KEY_BYTES);
      if (!stored) await place.setSecret(key);
      if (key.length !== KEY_BYTES) throw new Error('The key store holds a damaged key.');
      this.#key = key;
      this.#markOpened();
      return true;
    } catch (error) {
      // Without a key store, or when it stays locked, callers can try again later.
      if (mayAsk) {
        this.#problem = error instanceof Error ? error.message : String(error);
        this.trouble(error);
      }
      return false;
    }
  }
}
