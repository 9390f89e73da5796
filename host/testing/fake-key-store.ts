import type { SecretCipher } from '@orvend/platform-desktop';

/** Behaves like the real key store: encrypts and decrypts only after `open` has answered true. */
export class FakeKeyStore implements SecretCipher {
  readonly opened: Promise<void>;
  problem: string | null = null;
  #markOpened = (): void => undefined;
  #isOpen = false;

  /** Another `key` stands for another user, or for a key that was lost. */
  constructor(
    public available = true,
    private readonly key = 'key',
  ) {
    this.opened = new Promise((resolve) => {
      this.#markOpened = resolve;
    });
  }

  open(): Promise<boolean> {
    this.#isOpen = this.available;
    if (this.#isOpen) this.#markOpened();
    return Promise.resolve(this.#isOpen);
  }

  encrypt(text: string): Uint8Array {
    this.#assertOpened();
    return Buffer.from(`${this.key}:${text}`).reverse();
  }

  decrypt(bytes: Uint8Array): string {
    this.#assertOpened();
    const text = Buffer.from(bytes).reverse().toString();
    if (!text.startsWith(`${this.key}:`)) throw new Error('Encrypted with another key');
    return text.slice(this.key.length + 1);
  }

  #assertOpened(): void {
    if (!this.#isOpen) throw new Error('The key store is not open');
  }
}
