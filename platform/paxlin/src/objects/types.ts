import type { SdkFailureReason } from '../surface';

/** The values a PDF is made of. Numbers, booleans, null and arrays are the language's own. */
export type PdfValue = null | boolean | number | Name | PdfString | Ref | PdfValue[] | Dict | Stream;

/** The position of an object's text, possibly with more text after it. */
export interface Source {
  readonly bytes: Buffer;
  readonly start: number;
  readonly end: number;
  /** The numbers of all objects that the value refers to, where they are known already. */
  readonly refs?: readonly number[];
}

export class Dict extends Map<string, PdfValue> {}

export class Name {
  static readonly #known = new Map<string, Name>();

  private constructor(readonly text: string) {}

  /** Frequent names share one object to save memory; rare ones don't, so compare names with `isName`. */
  static of(text: string): Name {
    let name = Name.#known.get(text);
    if (!name) {
      name = new Name(text);
      // A hostile file may hold millions of different names.
      if (Name.#known.size < 20_000) Name.#known.set(text, name);
    }
    return name;
  }
}

export const isName = (value: PdfValue | undefined, text: string): boolean =>
  value instanceof Name && value.text === text;

/** The characters of a text from 0x80 to 0xA0; below and above, they are those of Latin-1. */
export const SIGNS_FROM_80 = '•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž\u009F€';

export class PdfString {
  constructor(readonly bytes: Buffer) {}

  static ofText(text: string): PdfString {
    if (/^[\x20-\x7e]*$/.test(text)) return new PdfString(Buffer.from(text, 'latin1'));
    const utf16 = Buffer.from(`\ufeff${text}`, 'utf16le');
    return new PdfString(utf16.swap16());
  }

  withSuffix(suffix: string): PdfString {
    return PdfString.ofText(this.text + suffix);
  }

  /** The text of a text string; from 0x18 to 0x1F, it would have accents that stand alone, which hardly occur. */
  get text(): string {
    const { bytes } = this;
    if (bytes[0] === 0xfe && bytes[1] === 0xff) {
      return Buffer.from(bytes.subarray(2, bytes.length & ~1))
        .swap16()
        .toString('utf16le');
    }
    if (bytes[0] === 0xff && bytes[1] === 0xfe) return bytes.toString('utf16le', 2);
    if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return bytes.toString('utf8', 3);
    return bytes.toString('latin1').replace(/[\x80-\xa0]/g, (sign) => SIGNS_FROM_80.charAt(sign.charCodeAt(0) - 0x80));
  }
}

export class Ref {
  constructor(
    readonly num: number,
    readonly gen: number,
  ) {}
}

/** A stream; `data` is encoded with the stream's filters, but not encrypted. */
export class Stream {
  constructor(
    readonly dict: Dict,
    readonly data: StreamData,
  ) {}
}

/** Data whose length is known before it exists, so that large streams can be decrypted while they are written. */
export interface StreamData {
  readonly length: number;
  read(): Buffer;
  /** Writes the data directly to its target, without a second copy in memory. */
  copyTo?(target: Buffer, offset: number): void;
}

export function storedBytes(bytes: Buffer): StreamData {
  return { length: bytes.length, read: () => bytes };
}

export class PdfError extends Error {
  override readonly name = 'PdfError';
  /** Set when the document itself is at fault, so that another attempt would fail too. */
  readonly reason?: SdkFailureReason;
}

export class DamagedError extends PdfError {
  override readonly reason = 'damaged-file';

  constructor(message = 'The file is damaged or no PDF') {
    super(message);
  }
}

/** Viewers make the pages anew from a description of the form, in XFA; those in the file only ask to wait. */
export class FormWithoutPagesError extends PdfError {
  override readonly reason = 'form-without-pages';

  constructor() {
    super(
      'This form has no pages of its own: they are made each time it is opened (XFA). Print it to a new PDF first.',
    );
  }
}

/** The document is undamaged, but the password is missing or doesn't allow the operation. */
export class ProtectedError extends PdfError {
  constructor(
    message: string,
    override readonly reason: 'password-protected' | 'wrong-password' = 'password-protected',
  ) {
    super(message);
  }
}

export function dictOf(entries: Record<string, PdfValue>): Dict {
  return new Dict(Object.entries(entries));
}

/** A copy whose lists and dictionaries are its own. */
export function deepCopy(value: PdfValue): PdfValue {
  if (Array.isArray(value)) return value.map(deepCopy);
  if (value instanceof Stream) return new Stream(copyDict(value.dict), value.data);
  return value instanceof Dict ? copyDict(value) : value;
}

function copyDict(dict: Dict): Dict {
  const copy = new Dict();
  dict.forEach((value, key) => copy.set(key, deepCopy(value)));
  return copy;
}
