/*
 * Rebuilds a WOFF file as the plain font inside it, writing a new table directory and then the
 * unpacked tables; data with another signature comes back unchanged.
 */
import { inflateSync } from 'node:zlib';

const HEADER_BYTES = 44;
const ENTRY_BYTES = 20;

/** Decompresses a web font once, since the font library would do that again for every single glyph. */
export function unpackWoff(font: Buffer): Buffer {
  if (font.toString('latin1', 0, 4) !== 'wOFF') return font;
  const count = font.readUInt16BE(12);
  const head = Buffer.alloc(12 + 16 * count);
  font.copy(head, 0, 4, 8);
  head.writeUInt16BE(count, 4);
  const tables: Buffer[] = [];
  let offset = head.length;
  for (let index = 0; index < count; index++) {
    const entry = HEADER_BYTES + ENTRY_BYTES * index;
    const start = font.readUInt32BE(entry + 4);
    const packed = font.readUInt32BE(entry + 8);
    const length = font.readUInt32BE(entry + 12);
    const stored = font.subarray(start, start + packed);
    // Tables start at multiples of four, so 10 bytes take up 12, while the directory keeps the
    // true length of 10.
    const table = Buffer.alloc(Math.ceil(length / 4) * 4);
    // WOFF stores a table as it is when compression would not shrink it, and inflating that would
    // fail.
    (packed < length ? inflateSync(stored) : stored).copy(table);
    const target = 12 + 16 * index;
    font.copy(head, target, entry, entry + 4);
    font.copy(head, target + 4, entry + 16, entry + 20);
    head.writeUInt32BE(offset, target + 8);
    head.writeUInt32BE(length, target + 12);
    tables.push(table);
    offset += table.length;
  }
  return Buffer.concat([head, ...tables]);
}
