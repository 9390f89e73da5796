/** What the person has to know about a change. */
export const SPARED =
  'The search finds all of a kind, such as all names: to spare some of them, tell me which words should be blacked out instead.';
export const NO_LIMIT = 'A maximum size can’t be set: check whether the results are small enough.';
export const MAY_MISS = 'No search finds everything: look the results through before others see them.';
export const staysReadable = (kinds: readonly string[]): string =>
  `That leaves this readable: ${kinds.join(', ')}. If it has to go as well, say so.`;
export const notSearched = (kind: string): string =>
  `No search finds “${kind}”: only words can go, and you have to name them as they are spelled.`;
export const ONLY_WORDS = 'Only these words are blacked out, not what stands beside them.';
export const perhapsHidden = (names: readonly string[]): string =>
  `If ${names.map((name) => `“${name}”`).join(' and ')} shall go too, say “black out ${names.join(' and ')}”.`;
export const notFound = (property: string): string =>
  `I found no ${property} to write: if there shall be one, say “${property}: …”.`;
export const inFullOnly = (name: string): string =>
  `“${name}” is only hidden where it stands in full: if a part of it has to go too, such as a last name, say “black out … too”.`;
export const OTHER_LANGUAGE =
  'OCR doesn’t read that language. It knows English, German, French, Spanish, Italian, Portuguese, Dutch, Finnish, Swedish, Danish and Norwegian.';
export const ONE_LANGUAGE =
  'OCR reads one language at a time: give documents in another one a folder and a run of their own.';
export const CLOCKWISE = 'They turn a quarter clockwise: say “to the left” if that is the wrong way.';
export const EACH_ITS_OWN = 'Each file stays one of its own: say “merge them” if you want a single one.';
export const ONE_KIND_ONLY =
  'A workflow makes PDFs of one kind of file only: convert the others in a run of their own, and put those PDFs into the folder.';
export const STAMP_SETTINGS =
  'A watermark is a picture, not text. Its place, size and transparency are set in the step as well.';
export const SPLIT_IS_LAST =
  '“Split PDF” comes after the merging, so it can’t take pages from each file. Tell me which pages to leave out of each instead.';
