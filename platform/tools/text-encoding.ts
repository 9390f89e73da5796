/** In which files are written that aren't Unicode, as the package names them. */
const OLD_ENCODINGS = [
  ...['windows-1250', 'windows-1251', 'windows-1252', 'windows-1253', 'windows-1254', 'windows-1255', 'windows-1256'],
  ...['windows-1257', 'iso-8859-2', 'iso-8859-5', 'iso-8859-7', 'koi8-r', 'koi8-u', 'cp874'],
  ...['cp932', 'euc-jp', 'gb18030', 'big5', 'cp949'],
];
/** Where the system has another name for one of them. */
const SYSTEM_NAMES: Readonly<Record<string, string>> = { cp874: 'windows-874', cp932: 'shift_jis', cp949: 'euc-kr' };

/** More tells no more. */
const SAMPLE_BYTES = 64 * 1024;

/** Below it the package only says that nothing speaks against an encoding. */
const LEAST_LIKELY = 0.004;
/** The same for all but that of the West: “Noël”, “naïve” and “Liège” alone look like Baltic or Czech words. */
const LEAST_ELSEWHERE = 0.02;
/** Another reading must be clearly less likely than the best one, or nobody knows which is right. */
const CLEARLY_LESS = 0.85;
/** Found on messages and lists of places in 29 languages: the package weighs neither. */
const MIXED = 0.2;
const BROKEN = 0.3;
const USUAL = 1.7;
const OTHER_ALPHABET = '[\\p{sc=Cyrillic}\\p{sc=Greek}\\p{sc=Hebrew}\\p{sc=Arabic}\\p{sc=Thai}]';
/** “cafй”: nobody writes letters of two alphabets in one word. */
const MIXED_WORD = new RegExp(`\\p{sc=Latin}${OTHER_ALPHABET}|${OTHER_ALPHABET}\\p{sc=Latin}`, 'gu');
/** “Wa³êsa” and “jakoЖci”. */
const BROKEN_WORD = /\p{L}[¡-¿×÷˘˛ˇ˝˙]\p{L}|\p{Ll}\p{Lu}(?=\p{Ll})/gu;
/** Only Icelandic has them. Turkish and Romanian have other letters at their places, and more people write these. */
const ICELANDIC = /[ðþý]/i;
/** “§ 5” and “£7” have none: signs that stand in no word mean what they do in the West. */
const IN_WORDS = /(?=[^\0-\x7F])\p{L}|\p{L}[^\0-\x7F]|[^\0-\x7F]\p{L}/u;
/** “5 µm” and “20 °C”. */
const UNIT = /(?<![^\d\s])[µ°]\p{L}{1,2}(?!\p{L})/gu;
const FOREIGN = /[^\0-\x7F]+/g;
const EVERY_BYTE = Uint8Array.from({ length: 256 }, (_, byte) => byte);
/** Signs that no text holds. */
const NO_TEXT = /[\x80-\x9F\uFFFD\uE000-\uF8FF]/;

/** What Windows has where Latin-1 has signs that nobody sees. Node.js takes the one for the other. */
const WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ';

export const decodeWindows = (bytes: Uint8Array): string =>
  Buffer.from(bytes)
    .toString('latin1')
    .replace(/[\x80-\x9F]/g, (sign) => WINDOWS.charAt(sign.charCodeAt(0) - 0x80));

/** Undefined where the bytes can't be a text of this encoding, or nobody knows it. */
export function decodeAs(encoding: string, bytes: Uint8Array, isPart = false): string | undefined {
  try {
    const decoder = new TextDecoder(encoding, { fatal: true });
    const text = decoder.decode(bytes, { stream: isPart });
    return decoder.encoding === 'windows-1252' ? decodeWindows(bytes) : text;
  } catch {
    return undefined;
  }
}

/** A text that says itself how it is written, by the mark at its beginning or by being valid Unicode. */
export function decodeUnicode(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  return decodeAs('utf-8', bytes);
}

/** Reads a text of any age, in the encoding that its letters tell; undefined where they leave a doubt. */
export async function decodeText(bytes: Uint8Array): Promise<string | undefined> {
  const text = decodeUnicode(bytes) ?? damagedUnicode(bytes);
  if (text !== undefined) return text;
  const sample = sampleOf(bytes);
  if (!IN_WORDS.test(decodeWindows(sample).replace(UNIT, ''))) return decodeWindows(bytes);
  // Large, and seldom needed.
  const { detectAll } = await import('jschardet');
  const options = { detectEncodings: OLD_ENCODINGS, minimumThreshold: 0 };
  /** Most encodings have their capitals at the same places, so there are few of them. */
  const found = new Map<string, ReturnType<typeof detectAll>>();
  const [best, ...others] = OLD_ENCODINGS.flatMap((name) => {
    const encoding = SYSTEM_NAMES[name] ?? name;
    const text = decodeAs(encoding, sample, true);
    if (text === undefined || NO_TEXT.test(text)) return [];
    const small = inSmallLetters(sample, encoding);
    const key = small.toString('latin1');
    const judged = found.get(key) ?? detectAll(small, options);
    found.set(key, judged);
    const { confidence = 0 } = judged.find((one) => one.encoding?.toLowerCase() === name) ?? {};
    const isUsual = encoding === 'windows-1252' && !ICELANDIC.test(text);
    return { encoding, text, likely: confidence * looksOf(text) * (isUsual ? USUAL : 1) };
  }).sort((a, b) => b.likely - a.likely);
  const isSure =
    best &&
    best.likely >= (best.encoding === 'windows-1252' ? LEAST_LIKELY : LEAST_ELSEWHERE) &&
    others.every(({ text, likely }) => text === best.text || likely <= best.likely * CLEARLY_LESS);
  return isSure ? decodeAs(best.encoding, bytes) : undefined;
}

/** A file that was cut off, or joined from others, shows where something is missing. */
function damagedUnicode(bytes: Uint8Array): string | undefined {
  const text = new TextDecoder().decode(bytes);
  const missing = text.split('\uFFFD').length - 1;
  const letters = text.match(/[^\0-\x7F\uFFFD]/g)?.length ?? 0;
  return letters > 2 * missing ? text : undefined;
}

/** Lines of nothing but English letters are the same in all encodings. */
function sampleOf(bytes: Uint8Array): Buffer {
  const lines = Buffer.from(bytes).toString('latin1').split('\n');
  const telling = lines.filter((line) => /[\x80-\xFF]/.test(line)).join('\n');
  return Buffer.from(telling.slice(0, SAMPLE_BYTES), 'latin1');
}

/** The package knows how small letters follow each other, and hardly anything of capitals. */
function inSmallLetters(sample: Buffer, encoding: string): Buffer {
  const letters = new TextDecoder(encoding).decode(EVERY_BYTE);
  // Not so in Asian encodings, whose letters take two bytes, and which have no capitals.
  if (letters.length !== EVERY_BYTE.length) return sample;
  const small = EVERY_BYTE.map((byte) => Math.max(letters.indexOf(letters.charAt(byte).toLowerCase()), 0) || byte);
  return Buffer.from(sample.map((byte) => small[byte] ?? byte));
}

/** How much of a reading looks like words, from 1 downwards. */
function looksOf(text: string): number {
  const words = text.match(FOREIGN)?.length ?? 1;
  const share = (pattern: RegExp): number => Math.min(1, (text.match(pattern)?.length ?? 0) / words);
  return (1 - (1 - MIXED) * share(MIXED_WORD)) * (1 - (1 - BROKEN) * share(BROKEN_WORD));
}
