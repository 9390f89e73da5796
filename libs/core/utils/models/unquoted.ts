/** What JSON, addresses, forms and HTML write in place of a sign, or a letter with its accent apart. */
const QUOTED = new RegExp(
  [
    String.raw`\\(?:u[\da-f]{4}|["/\\])`,
    String.raw`%[0-7][\da-f]|%[c-f][\da-f](?:%[89ab][\da-f])+`,
    String.raw`\+`,
    String.raw`&(?:#\d{1,6}|#x[\da-f]{1,5}|amp|lt|gt|quot|apos|nbsp|szlig|[a-z](?:uml|acute|grave|circ|tilde|cedil|ring));`,
    String.raw`\p{L}[\u0300-\u036f]+`,
  ].join('|'),
  'giu',
);
const HTML_SIGNS: ReadonlyMap<string, string> = new Map(
  Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ', szlig: 'ß' }),
);
const HTML_ACCENTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...{ uml: '\u0308', acute: '\u0301', grave: '\u0300', circ: '\u0302' },
    ...{ tilde: '\u0303', cedil: '\u0327', ring: '\u030A' },
  }),
);
/** One within the other; nobody quotes as often as this. */
const MAX_LAYERS = 8;

/** The text itself, however it is quoted. */
export const unquoted = (text: string): string => layerByLayer(text, (quoted) => quoted.replace(QUOTED, signOf));

function layerByLayer(text: string, takeOff: (quoted: string) => string): string {
  let plain = text;
  for (let layer = 0; layer < MAX_LAYERS && plain.search(QUOTED) >= 0; layer++) plain = takeOff(plain);
  return plain;
}

/** Replaces what the pattern finds in the unquoted text, wherever that stands in the quoted one. */
export function replaceUnquoted(text: string, pattern: RegExp, standIn: string): string {
  if (unquoted(text).search(pattern) < 0) return text;
  /** Where each sign of the plain text stood; last comes the end. */
  let places = Array.from({ length: text.length + 1 }, (_, place) => place);
  const plain = layerByLayer(text, (quoted) => {
    const left: number[] = [];
    let end = 0;
    const rest = quoted.replace(QUOTED, (written: string, at: number) => {
      const sign = signOf(written);
      for (; end < at; end++) left.push(places[end] ?? 0);
      for (let unit = 0; unit < sign.length; unit++) left.push(places[at] ?? 0);
      end += written.length;
      return sign;
    });
    places = left.concat(places.slice(end));
    return rest;
  });
  let clean = '';
  let end = 0;
  for (const { 0: found, index } of plain.matchAll(pattern)) {
    clean += text.slice(end, places[index]) + standIn;
    end = places[index + found.length] ?? text.length;
  }
  return clean + text.slice(end);
}

function signOf(written: string): string {
  if (written === '+') return ' ';
  if (/^\p{L}/u.test(written)) return written.normalize('NFC');
  const digits = written.replace(/[^\da-f]/gi, '');
  if (/^\\u/i.test(written)) return String.fromCharCode(parseInt(digits, 16));
  if (written.startsWith('\\')) return written.slice(1);
  if (written.startsWith('%')) {
    const bytes = digits.match(/../g) ?? [];
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => parseInt(byte, 16)));
  }
  if (written.startsWith('&#')) return String.fromCodePoint(parseInt(digits, /^&#x/i.test(written) ? 16 : 10));
  const name = written.slice(1, -1);
  const accent = HTML_ACCENTS.get(name.slice(1).toLowerCase()) ?? '';
  return HTML_SIGNS.get(name.toLowerCase()) ?? `${name.slice(0, 1)}${accent}`.normalize('NFC');
}
