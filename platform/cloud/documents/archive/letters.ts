import { PDFArray, PDFDict, PDFName, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { saveEdited } from '../editing';
import { readMeanings, writeMeanings } from '../letter-meanings';
import type { Meanings } from '../letter-meanings';
import { withDocument } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { mostFrequent } from '../usual-values';
import { placeOf, placedLetters } from './placed-letters';

interface Font {
  dict: PDFDict;
  /** Says its name, which may be a part of it. */
  named: PDFDict;
  baseFont: PDFName | undefined;
  /** How many bytes a letter's number has. */
  bytes: 1 | 2;
  meanings: Meanings;
  /** The letters' numbers in the font; the place of a number in this list is its label. */
  codes: number[];
}

const name = (text: string): PDFName => PDFName.of(text);
const BASE_FONT = name('BaseFont');
const MEANINGS = name('ToUnicode');
const SIMPLE_FONTS = ['Type1', 'MMType1', 'TrueType', 'Type3'].map(name);
/** Labels are letters of Unicode's private area, which no text uses; a font rarely needs more. */
const FIRST_LABEL = 0xe000;
const LAST_LABEL = 0xf8ff;
const MAX_LABELS = LAST_LABEL - FIRST_LABEL + 1;
const ONE_BYTE = Array.from({ length: 256 }, (_, code) => code);
const TWO_BYTES = Array.from({ length: MAX_LABELS }, (_, code) => code);
/** Readers may know the names of letters for which only a stand-in is known here, or a number. */
const MEANING = /[^\p{Cc}\p{Cs}\uFFFD]/u;
/** Places are compared in a grid of squares, and the conversion moves letters a little: the nearest come first. */
const NEIGHBOURS = [0, -1, 1, -2, 2].flatMap((dx) => [0, -1, 1].map((dy) => [dx, dy] as const));

/**
 * Ghostscript rewrites fonts, and forgets or mixes up what some of their letters mean: the page looks right, but nobody
 * finds “Parties” on it. So each letter gets the meaning of the one that stands at its place in `source`.
 */
export async function restoreLetters(document: PDFDocument, source: Uint8Array): Promise<void> {
  const fonts = writtenFonts(document);
  if (fonts.length === 0) return;
  // PDFium tells a letter's meaning and the name of its font, but not its number there: so each number gets a label as
  // its meaning, and each font a name of its own.
  fonts.forEach(({ dict, named, bytes, codes }, index) => {
    const labels = codes.map((code, at) => [code, String.fromCharCode(FIRST_LABEL + at)] as const);
    named.set(BASE_FONT, name(`Letters${index}`));
    setMeanings(document, dict, new Map(labels), bytes);
  });
  const found = compare(await saveEdited(document), source);
  fonts.forEach(({ dict, named, baseFont, bytes, meanings, codes }, index) => {
    const votes = [...(found.get(`Letters${index}`) ?? [])];
    const right = votes.map(([label, texts]) => {
      const code = codes[label] ?? 0;
      // Several letters may stand at one place: where none of them is known, the right one does so most often.
      const known = meanings.get(code)?.normalize('NFKC') ?? '';
      return [code, texts.has(known) ? known : (mostFrequent(texts) ?? '')] as const;
    });
    if (baseFont) named.set(BASE_FONT, baseFont);
    else named.delete(BASE_FONT);
    setMeanings(document, dict, new Map([...meanings, ...right].filter(([, text]) => MEANING.test(text))), bytes);
  });
}

function writtenFonts(document: PDFDocument): Font[] {
  return document.context.enumerateIndirectObjects().flatMap(([, dict]) => {
    if (!(dict instanceof PDFDict)) return [];
    const [type, encoding, parts] = ['Subtype', 'Encoding', 'DescendantFonts'].map((key) => dict.lookup(name(key)));
    const part = parts instanceof PDFArray ? parts.lookup(0) : undefined;
    const named = part instanceof PDFDict ? part : dict;
    // Fonts whose letters are drawings have no name.
    const baseFont = named.lookupMaybe(BASE_FONT, PDFName);
    const isSimple = SIMPLE_FONTS.includes(type as PDFName) && dict.has(name('FirstChar'));
    if (!isSimple && type !== name('Type0')) return [];
    const hasOneByte =
      isSimple || (encoding instanceof PDFStream && encoding.dict.get(name('CMapName')) === name('OneByteIdentityH'));
    if (encoding instanceof PDFStream && !hasOneByte) {
      // The encoding is a standard one for a language, which defines what its numbers mean.
      dict.delete(MEANINGS);
      return [];
    }
    const meanings = readMeanings(dict);
    const codes = hasOneByte ? ONE_BYTE : meanings.size > 0 ? [...meanings.keys()] : TWO_BYTES;
    return [{ dict, named, baseFont, bytes: hasOneByte ? 1 : 2, meanings, codes: codes.slice(0, MAX_LABELS) }];
  });
}

/** Without any, readers go by the names of the letters. */
function setMeanings({ context }: PDFDocument, font: PDFDict, meanings: Meanings, bytes: 1 | 2): void {
  const known = font.get(MEANINGS);
  if (meanings.size > 0) font.set(MEANINGS, context.register(context.flateStream(writeMeanings(meanings, bytes))));
  else font.delete(MEANINGS);
  // The old table can go, since no other font uses it.
  if (known instanceof PDFRef) context.delete(known);
}

/** How often, and how near, a letter of the source stands where a label does, by font and label. */
type Votes = Map<string, Map<number, Map<string, number>>>;

function compare(labelled: Uint8Array, original: Uint8Array): Votes {
  const votes: Votes = new Map();
  withDocument(original, (source) => {
    withDocument(labelled, (result) => {
      for (let index = 0; index < result.pageCount; index += 1) {
        result.page(index, (page) => source.page(index, (before) => comparePage(page, before, votes)));
      }
    });
  });
  return votes;
}

function comparePage(labelled: PdfPage, original: PdfPage, votes: Votes): void {
  const letters = new Map<string, string[]>();
  for (const letter of placedLetters(original)) {
    const texts = entryOf(letters, placeOf(letter), () => []);
    // Beside text that is read from the right, a blank may stand where a letter does.
    if (letter.text.trim()) texts.unshift(letter.text);
    else texts.push(letter.text);
  }
  for (const { text: labels, x, y, font } of placedLetters(labelled)) {
    const found = entryOf(votes, font, () => new Map<number, Map<string, number>>());
    const near = NEIGHBOURS.flatMap(([dx, dy]) => letters.get(placeOf({ x: x + dx, y: y + dy })) ?? []);
    near.forEach((text, distance) => {
      // Several letters may be drawn as one, or an accent over its letter, in any order.
      const texts = labels.length === 1 ? [text] : Array.from(text);
      if (texts.length !== labels.length) return;
      texts.forEach((each, place) => {
        for (let at = 0; at < labels.length; at += 1) {
          const code = labels.charCodeAt(at);
          if (code < FIRST_LABEL || code > LAST_LABEL) continue;
          const counts = entryOf(found, code - FIRST_LABEL, () => new Map<string, number>());
          counts.set(each, (counts.get(each) ?? 0) + 1 / (1 + distance + Math.abs(place - at)));
        }
      });
    });
  }
}

function entryOf<Key, Value>(map: Map<Key, Value>, key: Key, create: () => Value): Value {
  const value = map.get(key) ?? create();
  map.set(key, value);
  return value;
}
