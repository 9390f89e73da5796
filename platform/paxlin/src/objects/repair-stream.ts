import { inflateSync } from 'node:zlib';
import type { Allowance } from './filters';
import { withoutLineEnd } from './stream-extent';
import { DamagedError, isName } from './types';
import type { Dict } from './types';

/** Enough attempts for a page of text; a large image with this damage can't be repaired. */
const MAX_ATTEMPTS = 3000;
const MAX_LINES = 1_000_000;
/** Streams that are larger when decoded aren't checked to their end and count as undamaged. */
const MAX_CHECKED_BYTES = 64 * 1024 * 1024;
const CR = 13;
const LF = 10;

/** Repairs a stream whose line ends were changed in a transfer as text; `isWhole` tells whether all data is there. */
export function repairStream(data: Buffer, dict: Dict, allowance: Allowance): { data: Buffer; isWhole: boolean } {
  const isPacked = isDeflated(dict);
  const length = dict.get('Length');
  if (isPacked && isSound(data, allowance)) return { data, isWhole: true };
  if (typeof length === 'number' && length !== data.length) {
    for (const candidate of lineEndVariants(isPacked ? withoutLineEnd(data) : data, length)) {
      if (!isPacked || isSound(candidate, allowance)) return { data: candidate, isWhole: true };
    }
  }
  return { data, isWhole: !isPacked };
}

export function isDeflated(dict: Dict): boolean {
  const filter = dict.get('Filter');
  return isName(filter, 'FlateDecode') || (Array.isArray(filter) && isName(filter[0], 'FlateDecode'));
}

/** Whether data can be decoded and its checksum is right. */
function isSound(data: Buffer, allowance: Allowance): boolean {
  try {
    allowance.spend(inflateSync(data, { maxOutputLength: MAX_CHECKED_BYTES }).length);
    return true;
  } catch (error) {
    if (error instanceof DamagedError) throw error;
    return error instanceof RangeError;
  }
}

/** All versions of the data that have the right length and differ only in their line ends, if there are few. */
function* lineEndVariants(data: Buffer, length: number): Generator<Buffer> {
  const bare = Buffer.from(data.filter((byte, index) => byte !== CR || data[index + 1] !== LF));
  const ends: number[] = [];
  for (let at = bare.indexOf(LF); at >= 0; at = bare.indexOf(LF, at + 1)) if (ends.push(at) > MAX_LINES) return;
  const missing = length - bare.length;
  if (missing < 0 || missing > ends.length || combinations(ends.length, missing) > MAX_ATTEMPTS) return;
  for (const chosen of choices(ends, missing)) {
    const parts: Buffer[] = [];
    let start = 0;
    for (const end of chosen) {
      parts.push(bare.subarray(start, end), Buffer.from([CR]));
      start = end;
    }
    yield Buffer.concat([...parts, bare.subarray(start)]);
  }
}

function combinations(count: number, chosen: number): number {
  let total = 1;
  for (let i = 0; i < Math.min(chosen, count - chosen) && total <= MAX_ATTEMPTS; i++) {
    total = (total * (count - i)) / (i + 1);
  }
  return total;
}

function* choices(places: readonly number[], count: number, from = 0): Generator<number[]> {
  if (count === 0) yield [];
  else if (count === places.length - from) yield places.slice(from);
  else {
    for (let i = from; i <= places.length - count; i++) {
      for (const rest of choices(places, count - 1, i + 1)) yield [places[i] ?? 0, ...rest];
    }
  }
}
