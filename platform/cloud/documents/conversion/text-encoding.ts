/** What an HTML or XML file says about its letters, near its beginning. */
const DECLARED = /<meta[^>]+charset\s*=\s*["']?([\w-]+)|<\?xml[^>]+encoding\s*=\s*["']([\w-]+)/i;

/** Japanese e-mail: its letters are written with those of ASCII, so that all of it is valid UTF-8 as well. */
const SEVEN_BITS = /^iso-2022-jp$/i;

/** Decodes by the byte order mark, else as UTF-8 if that is valid, else as the file declares, else as Windows-1252. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const [, html, xml] = DECLARED.exec(Buffer.from(bytes.subarray(0, 2048)).toString('latin1')) ?? [];
  const declared = html ?? xml ?? '';
  for (const encoding of SEVEN_BITS.test(declared) ? [declared] : ['utf-8', declared]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // The text has another encoding, or names an unknown one.
    }
  }
  return decodeWindows(bytes);
}

/** What Windows has where Latin-1 has signs that nobody sees. Node.js takes the one for the other. */
const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ';

export const decodeWindows = (bytes: Uint8Array): string =>
  Buffer.from(bytes)
    .toString('latin1')
    .replace(/[\x80-\x9F]/g, (sign) => WINDOWS.charAt(sign.charCodeAt(0) - 0x80));
