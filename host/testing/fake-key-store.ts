import type { SecretCipher } from '@orvend/platform-desktop';

/** Keeps to the contract of the real one: nothing is encrypted or decrypted before `open` has said yes. */
export class FakeKeyStore implements SecretCipher {
  readonly opened: Promise<void>;
  #markOpened = (): void => undefined;
  #isOpen = false;

  /** `key` tells apart what another user's or a lost key encrypted. */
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
