/** A Latin letter whose two bytes are swapped reads as one of these East Asian signs. */
const SWAPPED = /^[\u4100-\u7A00]$/;
const LATIN = /^[A-Za-z]$/;

/** Some programs write the letters that a ligature stands for with their bytes swapped; beside others they are Latin. */
export function withoutSwaps<T extends { text: string }>(characters: readonly T[]): T[] {
  const isLatin = (other: T | undefined): boolean => !!other && LATIN.test(other.text);
  let isAfterLatin = false;
  return characters.map((character, at) => {
    const letter = SWAPPED.test(character.text) ? String.fromCharCode(character.text.charCodeAt(0) / 256) : '';
    const isSwapped =
      LATIN.test(letter) &&
      character.text.charCodeAt(0) % 256 === 0 &&
      (isAfterLatin || isLatin(characters[at + 1]) || isLatin(characters[at + 2]));
    isAfterLatin = isSwapped || isLatin(character);
    return isSwapped ? { ...character, text: letter } : character;
  });
}
