import { decodeAs, decodeText, decodeUnicode, decodeWindows } from '@orvend/platform-tools';
import { DocumentError } from '../method';

/** What an HTML or XML file says about its letters, near its beginning. */
const DECLARED = /<meta[^>]+charset\s*=\s*["']?([\w-]+)|<\?xml[^>]+encoding\s*=\s*["']([\w-]+)/i;

/** Japanese e-mail: its letters are written with those of ASCII, so that all of it is valid UTF-8 as well. */
const SEVEN_BITS = /^iso-2022-jp$/i;

/** Decodes as the file says; undefined where it says nothing that fits. */
function decodeDeclared(bytes: Uint8Array): string | undefined {
  const [, html, xml] = DECLARED.exec(Buffer.from(bytes.subarray(0, 2048)).toString('latin1')) ?? [];
  const declared = html ?? xml ?? '';
  const asDeclared = (): string | undefined => decodeAs(declared, bytes);
  return SEVEN_BITS.test(declared) ? asDeclared() : (decodeUnicode(bytes) ?? asDeclared());
}

/** For programs, which look for words that they know: where nothing says the encoding, it may be the wrong one. */
export const roughText = (bytes: Uint8Array): string => decodeDeclared(bytes) ?? decodeWindows(bytes);

/** The text as a person wrote it; refuses a file whose letters may be others as well. */
export async function readableText(name: string, bytes: Uint8Array): Promise<string> {
  const text = decodeDeclared(bytes) ?? (await decodeText(bytes));
  if (text !== undefined) return text;
  const detail = `It can't be told which letters “${name}” holds, since it is written in an old encoding. Save it as UTF-8 first.`;
  throw new DocumentError('UnsupportedFile', detail);
}
