const ZIP = 'PK\x03\x04';
const JPEG = '\xff\xd8\xff';

/** How the files begin that steps make, by their extensions. */
const BEGINNINGS: ReadonlyMap<string, string> = new Map([
  ['docx', ZIP],
  ['xlsx', ZIP],
  ['pptx', ZIP],
  ['png', '\x89PNG\r\n'],
  ['jpeg', JPEG],
  ['jpg', JPEG],
]);

/** As much of a file as tells its kind. */
export const BEGINNING_BYTES = 1_024;

/** True for a kind that has no known beginning. */
export function beginsLike(extension: string, beginning: Buffer): boolean {
  const text = beginning.toString('latin1');
  // Readers allow other bytes before the mark, but a web page or a JSON error may only speak of it.
  if (extension === 'pdf') return text.includes('%PDF-') && !/^\s*[<{[]/.test(text);
  return text.startsWith(BEGINNINGS.get(extension) ?? '');
}
