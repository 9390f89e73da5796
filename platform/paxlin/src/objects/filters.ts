import { constants, deflateSync, inflateRawSync, inflateSync } from 'node:zlib';
import { unpackLzw, unpackRuns } from './old-packings';
import { decodeHex } from './parser';
import { Dict, Name, DamagedError, storedBytes } from './types';
import type { PdfValue, StreamData } from './types';

/** No stream of a sane document is larger; what inflates beyond it was made to exhaust memory. */
const MAX_DECODED_BYTES = 256 * 1024 * 1024;
/** The greatest size of all decoded data of a document: this many bytes plus a multiple of the document's own size. */
const ALLOWED_BYTES = 512 * 1024 * 1024;
const ALLOWED_GROWTH = 10;
const TOO_MUCH = 'The PDF holds more packed data than can be read';
/** The letter `z`, which stands for four zero bytes in the encoding ASCII85. */
const ZEROS = 0x7a;

/** Level 6 takes twice the time for a file that is 2 % smaller. */
const DEFLATE_LEVEL = 4;

/** Limits how much data a document may decode in total, since a small file can be made to fill any memory. */
export class Allowance {
  #left: number;

  constructor(documentBytes: number) {
    this.#left = ALLOWED_BYTES + ALLOWED_GROWTH * documentBytes;
  }

  spend(bytes: number): void {
    this.#left -= bytes;
    if (this.#left < 0) throw new DamagedError(TOO_MUCH);
  }
}

/** Compresses data for a stream with the filter `FlateDecode`. */
export function deflated(data: Buffer): StreamData {
  return storedBytes(deflateSync(data, { level: DEFLATE_LEVEL }));
}

/** Decodes what structure and page text are stored with; undefined for image codecs and damaged data. */
export function decodeStream(
  dict: Dict,
  data: Buffer,
  resolve: (value: PdfValue | undefined) => PdfValue,
  allowance: Allowance,
): Buffer | undefined {
  const filter = resolve(dict.get('Filter'));
  const parameters = resolve(dict.get('DecodeParms') ?? dict.get('DP'));
  const filters = Array.isArray(filter) ? filter : filter === null ? [] : [filter];
  let decoded: Buffer | undefined = data;
  allowance.spend(0);
  for (const [index, each] of filters.entries()) {
    const name = resolve(each);
    const own = resolve(Array.isArray(parameters) ? parameters[index] : parameters);
    if (!(name instanceof Name) || !decoded) return undefined;
    decoded = decodeOne(name.text, decoded, own instanceof Dict ? own : new Dict(), resolve);
    allowance.spend(decoded?.length ?? 0);
  }
  return decoded;
}

function decodeOne(
  filter: string,
  data: Buffer,
  parameters: Dict,
  resolve: (value: PdfValue | undefined) => PdfValue,
): Buffer | undefined {
  const number = (key: string, fallback: number): number => {
    const value = resolve(parameters.get(key));
    return typeof value === 'number' ? value : fallback;
  };
  switch (filter) {
    case 'FlateDecode':
    case 'Fl':
      return undoPrediction(inflate(data), number);
    case 'LZWDecode':
    case 'LZW':
      return undoPrediction(
        unpackWithin(() => unpackLzw(data, number('EarlyChange', 1) !== 0, MAX_DECODED_BYTES)),
        number,
      );
    case 'RunLengthDecode':
    case 'RL':
      return unpackRuns(data);
    case 'ASCIIHexDecode':
    case 'AHx':
      return decodeHex(upTo(data, '>'));
    case 'ASCII85Decode':
    case 'A85':
      return decodeAscii85(data);
    default:
      return undefined;
  }
}

function inflate(data: Buffer): Buffer | undefined {
  // With the first setting, a stream that was cut off still gives its first part.
  const options = { finishFlush: constants.Z_SYNC_FLUSH, maxOutputLength: MAX_DECODED_BYTES };
  return (
    unpackWithin(() => inflateSync(data, options)) ??
    // Without the check at its end, which some programs get wrong.
    unpackWithin(() => inflateRawSync(data.subarray(2), options))
  );
}

/** Undefined for damaged data. */
function unpackWithin(unpack: () => Buffer | undefined): Buffer | undefined {
  try {
    return unpack();
  } catch (error) {
    if (error instanceof RangeError) throw new DamagedError(TOO_MUCH);
    return undefined;
  }
}

function undoPrediction(
  data: Buffer | undefined,
  number: (key: string, fallback: number) => number,
): Buffer | undefined {
  const predictor = number('Predictor', 1);
  const bits = number('Colors', 1) * number('BitsPerComponent', 8);
  if (data && predictor === 2 && number('BitsPerComponent', 8) === 8) {
    return undoTiffPrediction(data, number('Columns', 1), bits / 8);
  }
  if (!data || predictor < 10) return predictor === 2 ? undefined : data;
  return undoPngPrediction(data, Math.ceil((bits * number('Columns', 1)) / 8), Math.ceil(bits / 8));
}

/** Restores samples that are stored as differences to the sample on their left. */
function undoTiffPrediction(data: Buffer, columns: number, pixelBytes: number): Buffer {
  const out = Buffer.from(data);
  const rowBytes = columns * pixelBytes;
  for (let at = 0; at < out.length; at++) {
    if (at % rowBytes >= pixelBytes) out[at] = (out[at] ?? 0) + (out[at - pixelBytes] ?? 0);
  }
  return out;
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
  const text = upTo(data, '~');
  const zeros = text.reduce((count, code) => count + (code === ZEROS ? 1 : 0), 0);
  const size = zeros * 4 + Math.ceil(((text.length - zeros) * 4) / 5);
  if (size > MAX_DECODED_BYTES) throw new DamagedError(TOO_MUCH);
  const out = Buffer.alloc(size);
  let length = 0;
  let value = 0;
  let digits = 0;
  for (const code of text) {
    if (code === ZEROS && digits === 0) length += 4;
    else if (code >= 0x21 && code <= 0x75) {
      value = value * 85 + code - 0x21;
      if (++digits < 5) continue;
      length = out.writeUInt32BE(value % 2 ** 32, length);
      value = digits = 0;
    }
  }
  if (digits < 2) return out.subarray(0, length);
  // The last group may be short; its missing digits count as the highest.
  const last = Buffer.alloc(4);
  last.writeUInt32BE(((value + 1) * 85 ** (5 - digits) - 1) % 2 ** 32);
  length += last.copy(out, length, 0, digits - 1);
  return out.subarray(0, length);
}

function upTo(data: Buffer, end: string): Buffer {
  const at = data.indexOf(end, 0, 'latin1');
  return at < 0 ? data : data.subarray(0, at);
}
