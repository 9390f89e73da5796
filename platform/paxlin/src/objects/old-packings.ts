/** How older programs pack data. Both answer undefined for damaged data. */
const CLEAR = 256;
const END = 257;
const MOST_CODES = 4096;

/**
 * Unpacks LZW: each code stands for a byte or for a sequence that came before. `isEarly` says whether codes grow one
 * sequence earlier than they have to, as they do in nearly all files. Fails beyond `mostBytes`.
 */
export function unpackLzw(data: Buffer, isEarly: boolean, mostBytes: number): Buffer | undefined {
  // A sequence is known by its place in `out`, since it is the one before it with the next byte.
  const starts = new Uint32Array(MOST_CODES);
  const sizes = new Uint32Array(MOST_CODES);
  let out = Buffer.alloc(Math.max(data.length * 4, 1024));
  let length = 0;
  let lastSize = 0;
  let next = END + 1;
  let width = 9;
  let bits = 0;
  let held = 0;
  for (const byte of data) {
    bits = ((bits << 8) | byte) & 0xffffff;
    held += 8;
    if (held < width) continue;
    held -= width;
    const code = (bits >> held) & ((1 << width) - 1);
    if (code === END) break;
    if (code === CLEAR) {
      next = END + 1;
      width = 9;
      lastSize = 0;
      continue;
    }
    if (lastSize > 0 && next < MOST_CODES) {
      starts[next] = length - lastSize;
      sizes[next] = lastSize + 1;
      next++;
    }
    if (code >= next) return undefined;
    lastSize = code < CLEAR ? 1 : (sizes[code] ?? 0);
    if (length + lastSize > mostBytes) throw new RangeError('The data is too large');
    if (length + lastSize > out.length) out = Buffer.concat([out], Math.min(mostBytes, 2 * out.length + lastSize));
    // One by one, since a sequence may go on into what it writes here.
    if (code < CLEAR) out[length++] = code;
    else for (let from = starts[code] ?? 0, end = from + lastSize; from < end; from++) out[length++] = out[from] ?? 0;
    if (next + (isEarly ? 1 : 0) >= 1 << width && width < 12) width++;
  }
  return out.subarray(0, length);
}

/** Unpacks runs: a byte below 128 says how many others follow it, one above how often the next one is repeated. */
export function unpackRuns(data: Buffer): Buffer | undefined {
  const parts: Buffer[] = [];
  for (let at = 0; at < data.length;) {
    const size = data[at++] ?? 0;
    if (size === 128) break;
    if (at === data.length) return undefined;
    parts.push(size < 128 ? data.subarray(at, at + size + 1) : Buffer.alloc(257 - size, data[at]));
    at += size < 128 ? size + 1 : 1;
  }
  return Buffer.concat(parts);
}
