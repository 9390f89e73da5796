/** What the person has to know about a change. */
export const staysReadable = (kinds: readonly string[]): string =>
  `That leaves this readable: ${kinds.join(', ')}. If it has to go as well, say so.`;
export const NO_LIMIT = 'A maximum size can’t be set: check whether the results are small enough.';
export const STILL_LOCKED =
  'They still ask for the password to open them, if there is one: delete it in the step’s settings if everybody may read them.';
/**
 * Step names are written out in this text, while the planning code takes them from the draft, so a
 * step that gets another name needs it here too.
 */
export const SPLIT_IS_LAST =
  '“Split PDF” comes after the merging, so it can’t take pages from each file. Tell me which pages to leave out of each instead.';
export const LOCKED_EARLY = '“Protect PDF” locks the files before the other steps can work on them.';
export const EACH_ITS_OWN = 'Each file becomes a PDF of its own. If they belong together, say “in one file”.';
/**
 * The quoted words are what the person is told to type, so the reading of messages has to go on
 * understanding them.
 */
export const LOCKED_ALREADY = 'If your files have a password that has to come off, say “take the password off”.';
export const ONE_WAY =
  'One turn after the other: say first which pages turn one way, such as “turn pages 2 and 3 to the right”.';
/**
 * The last page may be 3 in one file and 5 in the next, so no single number means it in both.
 */
export const SAME_LENGTH =
  'Steps go by page numbers, the same in every file, so this can’t fit files of different lengths. Put those with equally many pages into a folder of their own, and say how many.';
export const OTHER_PAGES_GO = 'All other pages come into none of the new files: only your own files still have them.';
