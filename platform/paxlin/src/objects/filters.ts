import { constants, inflateSync } from 'node:zlib';
import { Dict, Name, PdfError } from './types';
import type { PdfValue } from './types';

/** No table of objects is larger; what inflates beyond it was made to exhaust memory. */
const MAX_DECODED_BYTES = 256 * 1024 * 1024;

/** Decodes what structure and page text are stored with; undefined for image codecs and damaged data. */
export function decodeStream(
  dict: Dict,
  data: Buffer,
  resolve: (value: PdfValue | undefined) => PdfValue,
): Buffer | undefined {
  const filter = resolve(dict.get('Filter'));
  const parameters = resolve(dict.get('DecodeParms') ?? dict.get('DP'));
  const filters = Array.isArray(filter) ? filter : filter === null ? [] : [filter];
  let decoded: Buffer | undefined = data;
  for (const [index, each] of filters.entries()) {
    const name = resolve(each);
    const own = resolve(Array.isArray(parameters) ? parameters[index] : parameters);
    if (!(name instanceof Name) || !decoded) return undefined;
    decoded = decodeOne(name.text, decoded, own instanceof Dict ? own : new Dict(), resolve);
  }
  return decoded;
}

function decodeOne(
  filter: string,
  data: Buffer,
  parameters: Dict,
  resolve: (value: PdfValue | undefined) => PdfValue,
): Buffer | undefined {
  switch (filter) {
    case 'FlateDecode':
    case 'Fl': {
      const number = (key: string, fallback: number): number => {
        const value = resolve(parameters.get(key));
        return typeof value === 'number' ? value : fallback;
      };
      const inflated = inflate(data);
      const predictor = number('Predictor', 1);
      if (!inflated || predictor < 10) return predictor === 2 ? undefined : inflated;
      const bits = number('Colors', 1) * number('BitsPerComponent', 8);
      return undoPngPrediction(inflated, Math.ceil((bits * number('Columns', 1)) / 8), Math.ceil(bits / 8));
    }
    case 'ASCIIHexDecode':
    case 'AHx':
      return Buffer.from(
        data
          .toString('latin1')
          .replace(/>[^]*$/, '')
          .replace(/\s/g, ''),
        'hex',
      );
    case 'ASCII85Decode':
    case 'A85':
      return decodeAscii85(data);
    default:
      return undefined;
  }
}

export function inflate(data: Buffer): Buffer | undefined {
  try {
    // A stream that lacks its end still gives what is there.
    return inflateSync(data, { finishFlush: constants.Z_SYNC_FLUSH, maxOutputLength: MAX_DECODED_BYTES });
  } catch (error) {
    if (error instanceof RangeError) throw new PdfError('The PDF holds more packed data than can be read');
    return undefined;
  }
}

function undoPngPrediction(data: Buffer, rowBytes: number, pixelBytes: number): Buffer | undefined {
  if (!(rowBytes >= 1 && rowBytes <= data.length)) return undefined;
  const rows = Math.floor(data.length / (rowBytes + 1));
  const out = Buffer.alloc(rows * rowBytes);
  for (let row = 0; row < rows; row++) {
    const source = row * (rowBytes + 1);
    const target = row * rowBytes;
    const kind = data[source];
    for (let i = 0; i < rowBytes; i++) {
      const raw = data[source + 1 + i] ?? 0;
      const left = i >= pixelBytes ? (out[target + i - pixelBytes] ?? 0) : 0;
      const up = row > 0 ? (out[target + i - rowBytes] ?? 0) : 0;
      const upLeft = row > 0 && i >= pixelBytes ? (out[target + i - rowBytes - pixelBytes] ?? 0) : 0;
      out[target + i] = raw + predicted(kind, left, up, upLeft);
    }
  }
  return out;
}

function predicted(kind: number | undefined, left: number, up: number, upLeft: number): number {
  switch (kind) {
    case 1:
      return left;
    case 2:
      return up;
    case 3:
      return (left + up) >> 1;
    case 4: {
      const estimate = left + up - upLeft;
      const toLeft = Math.abs(estimate - left);
      const toUp = Math.abs(estimate - up);
      const toUpLeft = Math.abs(estimate - upLeft);
      return toLeft <= toUp && toLeft <= toUpLeft ? left : toUp <= toUpLeft ? up : upLeft;
    }
    default:
      return 0;
  }
}

function decodeAscii85(data: Buffer): Buffer {
  const out: number[] = [];
  let group: number[] = [];
  for (const code of data) {
    if (code === 0x7e) break;
    if (code === 0x7a && group.length === 0) out.push(0, 0, 0, 0);
    else if (code >= 0x21 && code <= 0x75) group.push(code - 0x21);
    if (group.length === 5) {
      pushGroup(group, 4);
      group = [];
    }
  }
  if (group.length > 1) pushGroup([...group, 84, 84, 84, 84].slice(0, 5), group.length - 1);
  return Buffer.from(out);

  function pushGroup(digits: number[], count: number): void {
    const value = digits.reduce((sum, digit) => sum * 85 + digit, 0);
    for (let i = 0; i < count; i++) out.push(Math.floor(value / 256 ** (3 - i)) & 255);
  }
}
