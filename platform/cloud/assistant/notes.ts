/** What the person has to know about a change. */
export const staysReadable = (kinds: readonly string[]): string =>
  `That leaves this readable: ${kinds.join(', ')}. If it has to go as well, say so.`;
export const STILL_LOCKED =
  'They still ask for the password to open them, if there is one: delete it in the step’s settings if everybody may read them.';
export const OTHER_LANGUAGE =
  'OCR doesn’t read that language. It knows English, German, French, Spanish, Italian, Portuguese, Dutch, Finnish, Swedish, Danish and Norwegian.';
export const ONE_LANGUAGE =
  'OCR reads one language at a time: give documents in another one a folder and a run of their own.';
export const ONE_KIND_ONLY =
  'A workflow makes PDFs of one kind of file only: convert the others in a run of their own, and put those PDFs into the folder.';
export const SPLIT_IS_LAST =
  '“Split PDF” comes after the merging, so it can’t take pages from each file. Tell me which pages to leave out of each instead.';
export const LOCKED_EARLY =
  '“Protect PDF” locks the files before the other steps can work on them: drag it to the end, and run it again.';
