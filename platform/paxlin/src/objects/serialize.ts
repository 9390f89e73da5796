import { Name, PdfString, Ref, Stream } from './types';
import type { PdfValue } from './types';

const LONG_STRING = 1_000_000;

export interface SerializeOptions {
  /** Whether an object exists; references to missing ones are written as null. */
  isAlive?: (ref: Ref) => boolean;
  encryptString?: (bytes: Buffer) => Buffer;
}

/** The written form of a value, one character for each byte; a stream gives its dictionary only. */
export function serialize(value: PdfValue, options: SerializeOptions = {}): string {
  if (value === null) return 'null';
  if (typeof value === 'number') return exactNumber(value);
  if (typeof value === 'boolean') return String(value);
  if (value instanceof Name) return formatName(value.text);
  if (value instanceof Ref) {
    return options.isAlive?.(value) === false ? 'null' : `${value.num} ${value.gen} R`;
  }
  if (value instanceof PdfString) {
    return formatString(options.encryptString ? options.encryptString(value.bytes) : value.bytes);
  }
  if (Array.isArray(value)) {
    let text = '[';
    for (const item of value) text += text.length > 1 ? ` ${serialize(item, options)}` : serialize(item, options);
    return `${text}]`;
  }
  const dict = value instanceof Stream ? value.dict : value;
  let text = '<<';
  dict.forEach((item, key) => {
    const written = serialize(item, options);
    // An entry with the value null means the same as no entry, and some readers fail at it.
    if (written !== 'null') text += `${formatName(key)} ${written}`;
  });
  return `${text}>>`;
}

/** A number of the document keeps all its digits: what a map measures by can be tiny. */
function exactNumber(value: number): string {
  if (Number.isInteger(value) || !Number.isFinite(value)) return formatNumber(value);
  const text = String(value);
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text;
}

/** A number in a drawing, where a millionth of a point makes no difference. */
export function formatNumber(value: number): string {
  if (Number.isInteger(value)) return Math.abs(value) < 1e15 ? String(value) : '0';
  if (!Number.isFinite(value)) return '0';
  return value.toFixed(6).replace(/\.?0+$/, '');
}

function formatName(text: string): string {
  // eslint-disable-next-line no-control-regex
  if (/^[^\x00-\x20\x7f-\xff#()<>[\]{}/%]*$/.test(text)) return `/${text}`;
  return `/${text.replace(
    // eslint-disable-next-line no-control-regex
    /[\x00-\x20\x7f-\xff#()<>[\]{}/%]/g,
    (sign) => `#${sign.charCodeAt(0).toString(16).padStart(2, '0')}`,
  )}`;
}

function formatString(bytes: Buffer): string {
  // Escaping the characters of a very long string could take too much memory, so it is written in hexadecimal digits.
  const text = bytes.length < LONG_STRING ? bytes.toString('latin1') : undefined;
  const isPlain = text !== undefined && /^[\x20-\x7e]*$/.test(text);
  return isPlain ? `(${text.replace(/[\\()]/g, '\\$&')})` : `<${bytes.toString('hex')}>`;
}
