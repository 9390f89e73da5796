/** Linux counts the bytes of a name, other systems its characters. */
const MAX_BYTES = 255;

const encoder = new TextEncoder();
const bytesOf = (text: string): number => encoder.encode(text).length;

/**
 * A file name that every system takes: when it is too long, `start` is cut and `ending` stays whole. `start` may begin
 * with folders, with "/" between them.
 */
export function fileNameOf(start: string, ending: string): string {
  const name = start.slice(start.lastIndexOf('/') + 1);
  // No character takes more than three bytes.
  if (3 * (name.length + ending.length) <= MAX_BYTES) return start + ending;
  const folders = start.slice(0, start.length - name.length);
  return folders + cutToBytes(name, MAX_BYTES - bytesOf(ending)) + ending;
}

/** Cuts a text to so many bytes, never within a letter that is made of several characters. */
export function cutToBytes(text: string, limit: number): string {
  let left = limit - bytesOf(text);
  if (left >= 0) return text;
  const letters = [...new Intl.Segmenter().segment(text)].map(({ segment }) => segment);
  while (left < 0 && letters.length > 0) left += bytesOf(letters.pop() ?? '');
  return letters.join('');
}
