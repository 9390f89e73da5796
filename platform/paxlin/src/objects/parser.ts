/*
 * Turns the bytes of a PDF into values with a recursive descent that reads straight from the
 * buffer. One shared position moves forward as tokens are read: the first character picks the
 * reader, and lists and dictionaries call back into the token reader for their contents. Closing
 * brackets and the end of input come back as fixed keyword objects that the callers compare by
 * identity. Damaged syntax is mostly read as far as it makes sense; only excessive nesting, list
 * size or name length throws. The helpers at the end decode names, hexadecimal digits and string
 * escapes.
 */
import { Dict, Name, DamagedError, PdfString, Ref } from './types';
import type { PdfValue } from './types';

/**
 * Bounds the recursion between `#token`, `#array` and `#dict`, which would otherwise overflow the
 * call stack on a long run of opening brackets.
 */
const MAX_NESTING = 200;
/** A list beyond what the runtime can hold would end the whole process, not just this thread. */
const MAX_ITEMS = 10_000_000;
const MAX_NAME_LENGTH = 65_536;

export const REGULAR = 0;
export const WHITE = 1;
const DELIMITER = 2;
/** The class of each character: regular, white space, or a delimiter, which also ends a token. */
export const CHARACTER_CLASS = new Uint8Array(256);
// The array starts out filled with zeros, so a character listed neither here nor below is
// `REGULAR`; that constant has to stay 0.
for (const code of [0, 9, 10, 12, 13, 32]) CHARACTER_CLASS[code] = WHITE;
for (const sign of '()<>[]{}/%') CHARACTER_CLASS[sign.charCodeAt(0)] = DELIMITER;

const HEX = new Int8Array(256).fill(-1);
for (let digit = 0; digit < 16; digit++) {
  HEX[digit.toString(16).charCodeAt(0)] = digit;
  HEX[digit.toString(16).toUpperCase().charCodeAt(0)] = digit;
}

const ESCAPES: Record<string, number> = { n: 10, r: 13, t: 9, b: 8, f: 12 };

/** A word that is no value: `obj`, `stream`, `R`, an operator. */
export class Keyword {
  constructor(readonly text: string) {}
}

const END_ARRAY = new Keyword(']');
const END_DICT = new Keyword('>>');
const END_OF_INPUT = new Keyword('');

export class Parser {
  constructor(
    readonly bytes: Buffer,
    public position = 0,
    readonly end = bytes.length,
    private readonly decryptString?: (bytes: Buffer) => Buffer,
  ) {}

  /** The next value; unexpected words and characters read as null, as in PDF viewers. */
  value(): PdfValue {
    const token = this.#token(0);
    return token instanceof Keyword ? null : token;
  }

  /** The next value or keyword; the empty keyword at the end. */
  next(): PdfValue | Keyword {
    return this.#token(0);
  }

  skipWhite(): void {
    const { bytes, end } = this;
    let at = this.position;
    for (;;) {
      while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === WHITE) at++;
      // The byte at `end` may exist and be a percent sign when the parser covers just a part of
      // the buffer, hence the check of `at` as well.
      if (bytes[at] !== 0x25 || at >= end) break;
      while (at < end && bytes[at] !== 10 && bytes[at] !== 13) at++;
    }
    this.position = at;
  }

  #token(depth: number): PdfValue | Keyword {
    this.skipWhite();
    if (this.position >= this.end) return END_OF_INPUT;
    const code = this.bytes[this.position] ?? 0;
    switch (code) {
      case 0x2f: // /
        return this.#name();
      case 0x28: // (
        return this.#literalString();
      case 0x5b: // [
        this.position++;
        return this.#array(depth + 1);
      case 0x3c: // <
        if (this.bytes[this.position + 1] !== 0x3c) return this.#hexString();
        this.position += 2;
        return this.#dict(depth + 1);
      case 0x5d: // ]
        this.position++;
        return END_ARRAY;
      case 0x3e: // >
        this.position += this.bytes[this.position + 1] === 0x3e ? 2 : 1;
        return END_DICT;
      case 0x29: // )
      case 0x7b: // {
      case 0x7d: // }
        this.position++;
        return new Keyword(String.fromCharCode(code));
    }
    return (code >= 0x30 && code <= 0x39) || code === 0x2d || code === 0x2b || code === 0x2e
      ? this.#numberOrRef()
      : this.#keyword();
  }

  #word(): string {
    const { bytes, end } = this;
    const start = this.position;
    let at = start;
    while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === REGULAR) at++;
    this.position = at;
    return bytes.toString('latin1', start, at);
  }

  #keyword(): PdfValue | Keyword {
    const word = this.#word();
    if (word === 'true') return true;
    if (word === 'false') return false;
    if (word === 'null') return null;
    return new Keyword(word);
  }

  /**
   * Plain whole numbers are summed up here without making a string. Signs, fractions, more than
   * ten digits or a letter right behind go to `#real`, which starts over, as the position has not
   * moved yet.
   */
  #numberOrRef(): PdfValue | Keyword {
    const { bytes, end } = this;
    let at = this.position;
    let whole = 0;
    while (at < end) {
      const digit = (bytes[at] ?? 0) - 0x30;
      if (digit < 0 || digit > 9) break;
      whole = whole * 10 + digit;
      at++;
    }
    const digits = at - this.position;
    if (digits === 0 || digits > 10 || (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === REGULAR)) return this.#real();
    this.position = at;
    return this.#refAfter(whole) ?? whole;
  }

  /** Reads the rest of a reference such as `12 0 R` after its first number; undefined for a plain number. */
  #refAfter(num: number): Ref | undefined {
    // The position moves only once the whole reference has matched. In `12 0 obj` the third word
    // does not fit, so 12 is returned alone and 0 is the next token.
    const { bytes, end } = this;
    let at = this.position;
    const white = at;
    while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === WHITE) at++;
    if (at === white) return undefined;
    let gen = 0;
    const start = at;
    while (at < end && at - start < 6) {
      const digit = (bytes[at] ?? 0) - 0x30;
      if (digit < 0 || digit > 9) break;
      gen = gen * 10 + digit;
      at++;
    }
    if (at === start) return undefined;
    const gap = at;
    while (at < end && CHARACTER_CLASS[bytes[at] ?? 0] === WHITE) at++;
    if (at === gap || at >= end || bytes[at] !== 0x52) return undefined;
    // Keeps operators such as `RG` from being taken for the `R` of a reference.
    if (at + 1 < end && CHARACTER_CLASS[bytes[at + 1] ?? 0] === REGULAR) return undefined;
    this.position = at + 1;
    return new Ref(num, gen);
  }

  #real(): PdfValue | Keyword {
    const word = this.#word();
    const number = Number(word);
    if (!Number.isNaN(number)) return number;
    // Sloppy writers leave "--5", "1.2.3" or "12-3"; viewers read the number at the front.
    const front = Number.parseFloat(word.replace(/^([+-])[+-]+/, '$1'));
    // `--5` has become -5, `1.2.3` gives 1.2 and `12-3` gives 12. A lone sign or point counts as
    // 0.
    return Number.isNaN(front) ? (/^[+-.]+$/.test(word) ? 0 : new Keyword(word)) : front;
  }

  #name(): Name {
    this.position++;
    const word = this.#word();
    if (word.length > MAX_NAME_LENGTH) throw new DamagedError('The PDF holds a name that is too long');
    return Name.of(readName(word));
  }

  /**
   * Strings are decrypted after their escapes or hexadecimal digits are resolved, since the
   * encryption covers the resulting bytes.
   */
  #string(bytes: Buffer): PdfString {
    return new PdfString(this.decryptString ? this.decryptString(bytes) : bytes);
  }

  #hexString(): PdfString {
    const start = this.position + 1;
    let end = start;
    while (end < this.end && this.bytes[end] !== 0x3e) end++;
    this.position = end + 1;
    return this.#string(decodeHex(this.bytes.subarray(start, end)));
  }

  /**
   * Finds the closing bracket by counting nested ones; a backslash hides the character after it
   * from the count. `plain` stays true while there is neither a backslash nor a carriage return,
   * and the bytes then need no rewriting.
   */
  #literalString(): PdfString {
    const { bytes, end } = this;
    const start = this.position + 1;
    let at = start;
    let open = 1;
    let plain = true;
    for (; at < end; at++) {
      const code = bytes[at];
      if (code === 0x5c) {
        plain = false;
        at++;
      } else if (code === 0x28) open++;
      else if (code === 0x29 && --open === 0) break;
      else if (code === 13) plain = false;
    }
    // Without a closing bracket, `at` can lie beyond the end, more so after a final backslash.
    this.position = Math.min(at + 1, end);
    const raw = bytes.subarray(start, Math.min(at, end));
    return this.#string(plain ? raw : unescapeString(raw));
  }

  #array(depth: number): PdfValue[] {
    if (depth > MAX_NESTING) throw new DamagedError('The PDF is nested too deeply');
    const list: PdfValue[] = [];
    for (;;) {
      const token = this.#token(depth);
      if (token === END_ARRAY || token === END_OF_INPUT) return list;
      if (token instanceof Keyword) {
        // Other keywords are dropped, so `[1 foo 2]` gives 1 and 2. These two show that the
        // closing bracket is missing, and reading on would swallow the following objects.
        if (token.text === 'endobj' || token.text === 'obj') return list;
      } else if (list.push(token) > MAX_ITEMS) throw new DamagedError('The PDF holds a list that is too long');
    }
  }

  /** Skips brackets that open a list or dictionary where a key must be: read as one, it would take the next entries. */
  #skipOpenings(): void {
    for (;;) {
      this.skipWhite();
      const code = this.position < this.end ? this.bytes[this.position] : undefined;
      if (code === 0x5b) this.position++;
      else if (code === 0x3c && this.bytes[this.position + 1] === 0x3c) this.position += 2;
      else return;
    }
  }

  #dict(depth: number): Dict {
    if (depth > MAX_NESTING) throw new DamagedError('The PDF is nested too deeply');
    const dict = new Dict();
    for (;;) {
      this.#skipOpenings();
      const key = this.#token(depth);
      if (key === END_DICT || key === END_OF_INPUT) return dict;
      if (!(key instanceof Name)) {
        // The dictionary was cut off here; the keyword is left for the caller.
        if (key instanceof Keyword && (key.text === 'endobj' || key.text === 'stream')) {
          // `#word` stops right behind the keyword, so going back by its length lands on its first
          // letter.
          this.position -= key.text.length;
          return dict;
        }
        // Something other than a name in place of a key is skipped alone, and reading resumes at
        // the next name.
        continue;
      }
      const value = this.#token(depth);
      // A key without a usable value is left out: `/A foo /B 1` keeps only `B`.
      if (value instanceof Keyword) {
        if (value === END_DICT || value === END_OF_INPUT) return dict;
      } else dict.set(key.text, value);
    }
  }
}

/** The name for its written form, in which `#20` stands for a character; without the slash. */
export function readName(written: string): string {
  if (!written.includes('#')) return written;
  return written.replace(/#([0-9a-fA-F]{2})/g, (_, hex: string) => String.fromCharCode(Number.parseInt(hex, 16)));
}

/** Decodes pairs of hexadecimal digits. Other characters are ignored, and a missing last digit counts as 0. */
export function decodeHex(text: Buffer): Buffer {
  // `9 01F A` holds five digits: they fill 90 and 1F, and the last one becomes A0, so three bytes
  // are returned.
  const out = Buffer.alloc((text.length + 1) >> 1);
  let digits = 0;
  for (const code of text) {
    const digit = HEX[code] ?? -1;
    if (digit < 0) continue;
    out[digits >> 1] = digits % 2 === 0 ? digit << 4 : (out[digits >> 1] ?? 0) | digit;
    digits++;
  }
  return out.subarray(0, (digits + 1) >> 1);
}

/**
 * Resolves escapes and turns each unescaped line end into a single line feed. Every round consumes
 * at least one byte and writes at most one, so a buffer of the raw length suffices.
 */
function unescapeString(raw: Buffer): Buffer {
  const out = Buffer.allocUnsafe(raw.length);
  let length = 0;
  for (let at = 0; at < raw.length; at++) {
    let code = raw[at] ?? 0;
    if (code === 13) {
      if (raw[at + 1] === 10) at++;
      code = 10;
    } else if (code === 0x5c) {
      code = raw[++at] ?? 0x5c;
      if (code >= 0x30 && code <= 0x37) {
        let octal = code - 0x30;
        // Up to two more octal digits follow the first: `\053` goes 0, 5, 43, which is a plus
        // sign. A shorter number ends at the first other character.
        for (let i = 0; i < 2; i++) {
          const digit = (raw[at + 1] ?? 0) - 0x30;
          if (digit < 0 || digit > 7) break;
          octal = octal * 8 + digit;
          at++;
        }
        code = octal & 255;
      } else if (code === 13 || code === 10) {
        // A backslash before a line end joins the lines, so neither is written; a pair of return
        // and line feed counts as one line end.
        if (code === 13 && raw[at + 1] === 10) at++;
        continue;
      } else code = ESCAPES[String.fromCharCode(code)] ?? code;
    }
    out[length++] = code;
  }
  return out.subarray(0, length);
}
