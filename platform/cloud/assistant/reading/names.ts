import { quotesIn } from './quotes';

/** Words that lead from a key to its value: "password is …", "title: …". */
const LINKS =
  "is are be to as of should the it its it's them called named with protection read changed set = : -".split(' ');
/** After these whatever follows is the value; after the others it must look like one. */
const SURE_LINKS = "is be as called named it's its = :".split(' ');
/** What can stand behind a key without being its value. */
const NO_VALUE = `a an the on in to for from and or so that them it this these those please needed required necessary
  last same usual before always wrong different missing known unknown gone lost forgotten removed deleted empty there secret not also too step workflow everywhere`.split(
  /\s+/,
);

/** Words that only point at the documents. */
const POINTERS = 'all every each of my our your document documents file files pdf pdfs'.split(' ');

/** The one word behind a key: "the password is hunter2". It is taken as typed, but for the end of the sentence. */
export function secretIn(text: string, keys: readonly string[]): string | undefined {
  const parts = text.split(/\s+/);
  for (const [index, part] of parts.entries()) {
    if (!keys.includes(plain(part))) continue;
    let at = index + 1;
    let isSure = /[:=]$/.test(part);
    for (; LINKS.includes(linkOf(parts[at])); at += 1) {
      isSure ||= SURE_LINKS.includes(linkOf(parts[at])) || /.[:=]$/.test(parts[at] ?? '');
    }
    const value = (parts[at] ?? '').replace(/^\(|[.,;?)]+$/g, '');
    if (/^["“„«'‘]/.test(value)) return quotesIn(parts.slice(at).join(' '))[0];
    // "The password Cobalt" is one, "a password. Then …" isn't.
    const isName = /^\p{Lu}\p{Ll}/u.test(value) && !/[.,;!?]$/.test(parts[at - 1] ?? '');
    if (value !== '' && !NO_VALUE.includes(value.toLowerCase()) && (isSure || isName || looksSecret(value)))
      return value;
    // "Use Sesam4 as the password."
    const before = parts.slice(0, index).filter((word) => !LINKS.includes(word.toLowerCase()));
    const given = before.at(-1)?.replace(/^["“'‘]|["”'’]$/g, '') ?? '';
    if (parts.slice(0, index).includes('as') && !NO_VALUE.includes(given.toLowerCase())) return given;
  }
  return distantSecretIn(text);
}

/** "There's a password on them, it's harbor12", "locked with 0000": further away, it must look like one. */
function distantSecretIn(text: string): string | undefined {
  // "The password for lifting that should be sunflower."
  const plainly = /\bpass(?:word|code|phrase)\b[^.,;!?]*\b(?:is|be) ([^\s.,;?!]+)(?=[.,;!]|$)/i.exec(text)?.[1];
  if (plainly !== undefined && !NO_VALUE.includes(plainly.toLowerCase())) return plainly;
  const linked = text.matchAll(
    /\b(?:is|was|be|are|it['’]?s|they['’]re|with|using|to|as|take|use|need)(?: all)?:?\s+["“'‘]?([^\s.,;?"”)]+)(?=([.,;?!)]|$)?)/gi,
  );
  for (const [, value = '', end] of linked) {
    // "With 2024 figures" names none.
    if (looksSecret(value) && (end !== undefined || !/^\d+$/.test(value))) return value;
  }
  // "A password please, Moon-5."
  return /(?<=[\s,(])\p{L}{3,}[-_]?\d+(?=[\s.,;?!)]|$)/u.exec(` ${text}`)?.[0];
}

const looksSecret = (value: string): boolean =>
  (/[\d_!@#$%&*]/.test(value) && !/^\d{1,3}$/.test(value)) || (/\p{Ll}\p{Lu}/u.test(value) && value.length > 3);

/** The words behind a key, up to the next comma, stop or "and". */
export function nameAfter(text: string, keys: RegExp): string | undefined {
  const found = keys.exec(text);
  if (!found) return undefined;
  const rest = text.slice(found.index + found[0].length);
  const words = rest.replace(/^[\s,]+/, '').split(/\s+/);
  // "The" with a capital belongs to a name.
  const first = words.findIndex(
    (word) => /^(?:The|It)$/.test(word) || !LINKS.includes(word.toLowerCase().replace(/[:=]$/, '') || ':'),
  );
  if (first === -1) return undefined;
  const value = words.slice(first).join(' ');
  if (/^["“„«'‘]/.test(value)) return quotesIn(value)[0];
  const name = (
    /^[^,;:\n]{1,200}?(?=$|[,;:\n]|(?<!\b\p{Lu}\p{Ll}{0,2})[.!?](?:\s|$)|\s(?:and|then|for|on|in|which|that|please|before|after|so|with)\s|\s(?:please|instead)\b)/u.exec(
      value,
    )?.[0] ?? ''
  ).trim();
  // "The author of all of these" names nobody.
  const isEmpty = name.split(' ').every((word) => [...NO_VALUE, ...POINTERS].includes(word.toLowerCase()));
  return isEmpty ? undefined : name;
}

/** Everything behind a key, up to the end of the sentence, as one list. */
export function listAfter(text: string, keys: RegExp): string | undefined {
  const found = keys.exec(text);
  if (!found) return undefined;
  const [rest = ''] = text
    .slice(found.index + found[0].length)
    .split(/[.!?](?:\s|$)|\n|\band (?:the |its )?(?:title|author|subject)\b/i, 1);
  const quotes = quotesIn(rest);
  const parts =
    quotes.length > 0
      ? quotes
      : rest
          .replace(/^[\s:=]*(?:(?:them|it|these|all|everything) )?(?:(?:should be|to|are|with|as|is) )?/i, '')
          .split(/,| and /);
  return (
    parts
      .map((part) => part.trim())
      .filter(Boolean)
      .join(', ') || undefined
  );
}

/** The name in front of a key: "Jane Miller as the author". Only capitals tell where it begins. */
export function nameBefore(text: string, key: string): string | undefined {
  const end = text.search(new RegExp(`\\s(?:as|is|in|into)(?: the| its| their)? ${key}\\b`, 'i'));
  if (end === -1) return undefined;
  const quoted = quotesIn(text.slice(0, end)).at(-1);
  if (quoted !== undefined) return quoted;
  const words = text
    .slice(0, end)
    // "Put Jane Miller in as the author."
    .replace(/ (?:in|down)$/i, '')
    .split(/\s+/);
  const start = words.findLastIndex((word) => !/^[\p{Lu}\d&]/u.test(word)) + 1;
  return words.slice(start).join(' ') || undefined;
}

/** "Protection:" links like "protection". */
const linkOf = (word = ''): string => word.toLowerCase().replace(/(?<=.)[:=]$/, '');

const plain = (word: string): string => word.toLowerCase().replace(/[^\p{L}\d]/gu, '');
