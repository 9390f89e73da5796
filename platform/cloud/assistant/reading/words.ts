/** A word or a sign in a text. */
export interface Word {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

const PAGE_RANGE = String.raw`(?<![\p{L}\d])\d{1,4}(?=\s?[-–+&/]\s?\d)|(?<=(?<![\p{L}\d.])\d{1,4}\s?)[-–+&/](?=\s?\d{1,4}(?!\d))`;
/** Signs at its end belong to the sentence, and quotation marks and brackets to nobody; others may be part of a password. */
const WORD = new RegExp(
  String.raw`\d+(?:st|nd|rd|th)\b|${PAGE_RANGE}|(?<!\S)pp?(?=\d)|(?<!\S)['‘](?=\S)|[“”"„«»()\[\]]|['’]s\b|[^\s“”"„«»()\[\]]+?(?=['’]s\b|[.,;:!?'’]*(?:$|[\s“”"„«»()\[\]]))|\S`,
  'gu',
);

/** The same for "scanning" and "scanned", and for all numbers of one length. */
export const stemOf = (word: string): string => {
  const plain = word.toLowerCase().replace(/['’]/g, '');
  if (/^\d+$/.test(plain)) return '#'.repeat(Math.min(plain.length, 4));
  return plain.length > 4 ? plain.replace(/(?:ing|ed|es|e|s|ly|er)$/, '').replace(/(\w)\1$/, '$1') : plain;
};

export const wordsIn = (text: string): Word[] =>
  [...text.matchAll(WORD)].map(({ 0: word, index }) => ({ text: word, start: index, end: index + word.length }));
