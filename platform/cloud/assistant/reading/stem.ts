/** Cuts the usual endings off. What is left need not be a word, as long as all forms of one leave the same. */
export function stemOf(word: string): string {
  if (word.length < 5) return word.replace(/([^s])s$|(\w{3})e$/, '$1$2');
  return word
    .replace(/ie[sd]$/, 'y')
    .replace(/(?:ing|ed|es|e|([^s])s)$/, '$1')
    .replace(/([bdgmnprt])\1$/, '$1');
}

/**
 * Whether a slip lies between two words: a letter too many or too few, another vowel, or two letters swapped; in a long
 * word any other letter.
 */
export function isSlip(typed: string, meant: string): boolean {
  if (Math.abs(typed.length - meant.length) > 1) return false;
  let same = 0;
  while (same < typed.length && typed[same] === meant[same]) same += 1;
  const rest = (word: string, from: number): string => word.slice(same + from);
  return (
    ((typed.length > 6 || (isVowel(typed[same]) && isVowel(meant[same]))) && rest(typed, 1) === rest(meant, 1)) ||
    rest(typed, 1) === rest(meant, 0) ||
    rest(typed, 0) === rest(meant, 1) ||
    (typed[same] === meant[same + 1] && typed[same + 1] === meant[same] && rest(typed, 2) === rest(meant, 2))
  );
}

const isVowel = (letter = ''): boolean => /^[aeiouy]$/.test(letter);
