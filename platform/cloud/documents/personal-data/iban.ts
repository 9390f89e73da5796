import { countrySpecs, isValidIBAN } from 'ibantools';

/** Anything that may begin with an IBAN; the words after one often look like a part of it. */
export const IBAN_FORM = /\b[A-Z]{2}\d{2}(?:\s?[\dA-Z]){11,30}/g;

/** The account's number at the beginning of the text, as it is written there; "" when there is none. */
export function ibanIn(text: string): string {
  const length = countrySpecs[text.slice(0, 2)]?.chars ?? 0;
  let taken = 0;
  const end = Array.from(text).findIndex((sign) => sign.trim() && (taken += 1) === length);
  const iban = text.slice(0, end + 1);
  return isValidIBAN(iban.replace(/\s/g, '')) ? iban : '';
}
