import { CHARACTER_CLASS, Parser, REGULAR, WHITE } from './parser';

export interface ScanVisitor {
  /** Called for each reference, such as `12 0 R`, with its position. */
  ref(num: number, start: number, end: number): void;
  name?(start: number, end: number): void;
}

/**
 * Finds the end of the value at `position` and reports every reference in it,
 * without building anything: most objects are only copied.
 */
export function scanValue(bytes: Buffer, position: number, end: number, visitor: ScanVisitor): number {
  let at = position;
  let depth = 0;
  // The last two whole numbers; a following `R` makes them a reference.
  let first = -1;
  let second = -1;
  let firstStart = 0;
  let secondStart = 0;
  while (at < end) {
    const code = bytes[at] ?? 0;
    const kind = CHARACTER_CLASS[code];
    if (kind === WHITE) {
      at++;
      continue;
    }
    if (kind === REGULAR) {
      const start = at;
      let number = 0;
      let digit = code - 0x30;
      while (digit >= 0 && digit <= 9) {
        number = number * 10 + digit;
        digit = (bytes[++at] ?? 0) - 0x30;
      }
      if (at > start && (at >= end || CHARACTER_CLASS[bytes[at] ?? 0] !== REGULAR)) {
        first = second;
        firstStart = secondStart;
        second = number;
        secondStart = start;
      } else {
        while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === REGULAR) at++;
        if (code === 0x52 && at === start + 1 && first >= 0 && second >= 0) visitor.ref(first, firstStart, at);
        first = second = -1;
      }
      if (depth === 0) {
        // A lone number may be the start of a reference.
        if (second < 0 || !startsWithDigit(bytes, at, end)) return at;
      }
      continue;
    }
    first = second = -1;
    switch (code) {
      case 0x2f: {
        // /
        const start = at++;
        while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === REGULAR) at++;
        visitor.name?.(start, at);
        break;
      }
      case 0x28: // (
        at = skipString(bytes, at, end);
        break;
      case 0x25: // %
        while (at < end && bytes[at] !== 10 && bytes[at] !== 13) at++;
        continue;
      case 0x3c: // <
        if (bytes[at + 1] === 0x3c) {
          depth++;
          at += 2;
        } else {
          while (at < end && bytes[at] !== 0x3e) at++;
          at++;
        }
        break;
      case 0x3e: // >
        depth--;
        at += 2;
        break;
      case 0x5b: // [
        depth++;
        at++;
        break;
      case 0x5d: // ]
        depth--;
        at++;
        break;
      default:
        at++;
    }
    if (depth <= 0) return Math.min(at, end);
  }
  return end;
}

/** Where the word `stream` stands behind a value; undefined when something else follows. */
export function streamKeywordAfter(bytes: Buffer, endOfValue: number, limit: number): number | undefined {
  const parser = new Parser(bytes, endOfValue, limit);
  parser.skipWhite();
  const at = parser.position;
  // Compares the first letter before making a string, which is rarely needed then.
  return at < limit && bytes[at] === 0x73 && bytes.toString('latin1', at, at + 6) === 'stream' ? at : undefined;
}

function startsWithDigit(bytes: Buffer, position: number, end: number): boolean {
  let at = position;
  while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === WHITE) at++;
  const code = bytes[at] ?? 0;
  return at < end && ((code >= 0x30 && code <= 0x39) || code === 0x52);
}

/** The place behind a string in brackets, which may hold more of them. */
export function skipString(bytes: Buffer, position: number, end: number): number {
  let open = 0;
  for (let at = position; at < end; at++) {
    const code = bytes[at];
    if (code === 0x5c) at++;
    else if (code === 0x28) open++;
    else if (code === 0x29 && --open === 0) return at + 1;
  }
  return end;
}
