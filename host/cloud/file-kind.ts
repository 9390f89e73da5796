const ZIP = 'PK\x03\x04';
const JPEG = '\xff\xd8\xff';

/** The first bytes of the files that steps make, by extension. */
const BEGINNINGS: ReadonlyMap<string, string> = new Map([
  ['docx', ZIP],
  ['xlsx', ZIP],
  ['pptx', ZIP],
  ['png', '\x89PNG\r\n'],
  ['jpeg', JPEG],
  ['jpg', JPEG],
]);

/** The number of bytes from the start of a file that `beginsLike` needs. */
export const BEGINNING_BYTES = 1_024;

/** Whether a file begins as its extension says; true for extensions whose first bytes aren't known. */
export function beginsLike(extension: string, beginning: Buffer): boolean {
  const text = beginning.toString('latin1');
  // PDF readers allow other bytes before "%PDF-". A web page or JSON error that only mentions the mark is no PDF.
  if (extension === 'pdf') return text.includes('%PDF-') && !/^\s*[<{[]/.test(text);
  return text.startsWith(BEGINNINGS.get(extension) ?? '');
}
