const MARK = 0xff;
const START = 0xd8;
const END = 0xd9;
const PIXELS = 0xda;
/** What the pixels need: sizes, tables, the size of a damaged part, and how colors are packed. */
const NEEDED = [0xc0, 0xc1, 0xc2, 0xc3, 0xc4, 0xc9, 0xca, 0xcc, PIXELS, 0xdb, 0xdc, 0xdd, 0xee];
/** Within pixels, a mark is followed by a zero or by one of those that begin a new part. */
const NEXT_MARK = /\xff[^\0\xff\xd0-\xd7]/g;

/**
 * A JPEG file without all that a photograph says of itself: who took it and where, what it shows, a small copy of it, or a
 * second one behind it. Undefined where it can't be followed to its end.
 */
export function plainJpeg(file: Buffer): Buffer | undefined {
  const text = file.toString('latin1');
  const parts = [file.subarray(0, 2)];
  if (file[0] !== MARK || file[1] !== START) return undefined;
  for (let at = 2; at + 4 <= file.length && file[at] === MARK;) {
    const kind = file[at + 1] ?? 0;
    let end = at + 2 + file.readUInt16BE(at + 2);
    if (kind === PIXELS) {
      NEXT_MARK.lastIndex = end;
      end = NEXT_MARK.exec(text)?.index ?? file.length;
    }
    if (NEEDED.includes(kind)) parts.push(file.subarray(at, end));
    at = end;
    if (file[at] === MARK && file[at + 1] === END) return Buffer.concat([...parts, file.subarray(at, at + 2)]);
  }
  return undefined;
}
