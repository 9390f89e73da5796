/** Numbers of letters, with what they mean or are called. */
export type Letters = ReadonlyMap<number, string>;

/** Stands for a sign that no text has, such as a leaf: it can only be drawn. */
const DRAWN = '\uFFFD';
/** Single letters stand for themselves, others for a number of Unicode. */
const PART = /^(?:\p{L}|uni(?<code>[\dA-F]{4}))$/u;
/** A word; other names are mere numbers, and the letter's own number tells as much. */
const TELLING = /^[a-z]{4,}$/i;
/** Signs that TeX's fonts call by names of their own. */
const SIGNS = new Map([
  ['angbracketleft', '⟨'],
  ['angbracketright', '⟩'],
  ['bardbl', '‖'],
  ['prime', '′'],
  ['star', '⋆'],
  ['triangleright', '▷'],
  ['visiblespace', '␣'],
]);
/** Fonts that draw a euro sign for each of their letters. */
export const EURO_FONT = /^(?:[A-Z]{6}\+)?(?:TeX-)?fey[bm][ro]\d/;

/** What a letter's name says; undefined if that is nothing. What follows a dot only tells variants apart. */
export function textOfName(name: string): string | undefined {
  const plain = name.replace(/\..*/, '');
  const texts = plain.split('_').map((part) => {
    const found = PART.exec(part);
    return found?.groups?.['code'] ? String.fromCharCode(parseInt(found.groups['code'], 16)) : found?.[0];
  });
  if (!texts.includes(undefined)) return texts.join('');
  return SIGNS.get(plain) ?? (TELLING.test(plain) ? DRAWN : undefined);
}

/** How TeX numbers letters beyond those of a keyboard, if its font may have accented ones: from 16 and from 128 on. */
const WIDE = [
  [16, '“”„«»–—'],
  [27, 'ﬀﬁﬂﬃﬄ'],
  [128, 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'],
  [215, 'Œ'],
  [247, 'œ'],
  [255, 'ß'],
] as const;
const FIRST = 16;
const LAST = 255;
const USUAL = ['a', 'e'].map((letter) => letter.charCodeAt(0));

/**
 * TeX's fonts of dots call each letter by its number; undefined for other fonts, and for those without accented letters,
 * which have the ones that are drawn as one before all others.
 */
export function numberedLetters(names: Letters): Letters | undefined {
  const codes = [...names].filter(([, name]) => name !== '.notdef');
  const isNumbered = codes.every(([code, name]) => name === `a${code}` && code >= FIRST && code <= LAST);
  if (!isNumbered || !USUAL.every((code) => names.has(code))) return undefined;
  return new Map(
    WIDE.flatMap(([first, texts]) => Array.from(texts, (text, at) => [first + at, text.normalize('NFKC')] as const)),
  );
}
