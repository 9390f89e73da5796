/** Accents and vowel signs, which many leave out; those of other scripts make another letter. */
const SIGNS = /[\u0300-\u036F\u0591-\u05C7\u0610-\u061A\u064B-\u065F\u0670\u06D6-\u06ED]/g;
/** Stretches a word, joins or parts letters, or turns the direction of writing. */
const INVISIBLE = /^[\u0640\u200B-\u200F\u202A-\u202E\u2060-\u2069\uFEFF]$/;
const CYRILLIC = /^\p{sc=Cyrillic}$/u;
const ARABIC_DIGIT = /^[\u0660-\u0669\u06F0-\u06F9]$/;

/** Scripts in which words stand without blanks, and two letters are a name. */
export const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}ー]/u;

/** Letters that are written in more than one way, as their most usual one. */
const ALIKE: Readonly<Record<string, string>> = {
  ...{ ß: 'ss', ẞ: 'ss', æ: 'ae', œ: 'oe', ø: 'o', đ: 'd', ł: 'l', ı: 'i', ё: 'е', ς: 'σ' },
  // The mathematical sign looks like the Greek letter, and people search for that.
  '∆': 'δ',
  ...{ ى: 'ي', ی: 'ي', ې: 'ي', ک: 'ك', ڪ: 'ك', ٱ: 'ا', ة: 'ه', ە: 'ه', ہ: 'ه', ھ: 'ه', ۀ: 'ه' },
  ...{ '׳': "'", '״': '"' },
};

const known = new Map<string, string>();

/** A letter in the form in which it is searched: no matter how large, with which accents or by which rules it is written. */
function foldLetter(letter: string): string {
  let folded = known.get(letter);
  if (folded === undefined) {
    const small = letter.toLowerCase();
    const usual = ALIKE[small] ?? small;
    if (INVISIBLE.test(letter)) folded = '';
    else if (ARABIC_DIGIT.test(letter)) folded = String((letter.codePointAt(0) ?? 0) & 0xf);
    else if (CYRILLIC.test(usual)) folded = usual;
    else {
      const plain = usual.normalize('NFKD').replace(SIGNS, '').normalize('NFC');
      folded = ALIKE[plain] ?? plain;
    }
    known.set(letter, folded);
  }
  return folded;
}

export const foldText = (text: string): string => Array.from(text, foldLetter).join('');

export interface Folded {
  folded: string;
  /** For each letter its place in the text, and at the end the text's length. */
  places: number[];
}

/** Folds a text and tells where each of its letters stood. */
export function foldWithPlaces(text: string): Folded {
  let folded = '';
  const places: number[] = [];
  let at = 0;
  for (const letter of text) {
    const rest = foldLetter(letter);
    folded += rest;
    for (let count = 0; count < rest.length; count += 1) places.push(at);
    at += letter.length;
  }
  return { folded, places: [...places, at] };
}
