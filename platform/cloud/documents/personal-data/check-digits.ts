const digitsOf = (text: string): number[] => Array.from(text.replace(/\D/g, ''), Number);

/** Payment cards, Canadian social insurance numbers. */
export function luhn(text: string): boolean {
  const sum = digitsOf(text)
    .reverse()
    .reduce((total, digit, index) => total + (index % 2 === 0 ? digit : digit * 2 - (digit > 4 ? 9 : 0)), 0);
  return sum % 10 === 0;
}

/** Each digit counts by its place. */
export const weighted =
  (weights: readonly number[], modulus: number) =>
  (text: string): boolean =>
    digitsOf(text).reduce((total, digit, index) => total + digit * (weights[index] ?? 0), 0) % modulus === 0;

const PRODUCTS = [
  '0123456789',
  '1234067895',
  '2340178956',
  '3401289567',
  '4012395678',
  '5987604321',
  '6598710432',
  '7659821043',
  '8765932104',
  '9876543210',
];
const PERMUTATIONS = [
  '0123456789',
  '1576283094',
  '5803796142',
  '8916043527',
  '9453126870',
  '4286573901',
  '2793806415',
  '7046913258',
];

/** Indian Aadhaar numbers. */
export function verhoeff(text: string): boolean {
  const sum = digitsOf(text)
    .reverse()
    .reduce((check, digit, index) => Number(PRODUCTS[check]?.[Number(PERMUTATIONS[index % 8]?.[digit])]), 0);
  return sum === 0;
}

const VIN_WEIGHTS = [8, 7, 6, 5, 4, 3, 2, 10, 0, 9, 8, 7, 6, 5, 4, 3, 2];
const VIN_VALUES = '0123456789.ABCDEFGH..JKLMN.P.R..STUVWXYZ';

/** Checks the number of a vehicle for North America; elsewhere the ninth character is no check digit. */
export function vehicleNumber(text: string): boolean {
  const rest =
    Array.from(text).reduce(
      (sum, sign, index) => sum + (VIN_VALUES.indexOf(sign) % 10) * (VIN_WEIGHTS[index] ?? 0),
      0,
    ) % 11;
  return text[8] === (rest === 10 ? 'X' : String(rest));
}
