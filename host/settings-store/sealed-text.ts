import type { SecretCipher } from '@orvend/platform-desktop';

export type Sealer = Pick<SecretCipher, 'encrypt' | 'decrypt'>;

/** The beginning of an encrypted text; earlier versions stored the text itself. */
const SEALED = 'orvend-sealed-1:';

export const isSealed = (text: string): boolean => text.startsWith(SEALED);

/** Null while the key store isn't open. */
export function seal(cipher: Sealer, text: string): string | null {
  try {
    return SEALED + Buffer.from(cipher.encrypt(text)).toString('base64');
  } catch {
    return null;
  }
}

/** Null while the key store isn't open, and for a text that was encrypted with another key. */
export function unseal(cipher: Sealer, sealed: string): string | null {
  try {
    return cipher.decrypt(Buffer.from(sealed.slice(SEALED.length), 'base64'));
  } catch {
    return null;
  }
}
