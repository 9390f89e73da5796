import { PDFArray, PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { decodeWindows } from '@orvend/platform-tools';
import { openForEditing, saveEdited } from '../../editing';
import { writeMeanings } from '../../letter-meanings';
import { fontName } from '../../page-objects';
import { direct, lib, withDocument } from '../../pdfium';
import { contentOf } from '../../drawn-names';
import { EURO_FONT, numberedLetters, textOfName } from './letter-names';
import type { Letters } from './letter-names';

const name = (text: string): PDFName => PDFName.of(text);
/** How a font's own program numbers its letters. */
const NUMBERED = /dup\s+(\d+)\s*\/(\S+)\s+put/g;

/** A font with signs of its own, as far as it says itself; most have letters. */
const SYMBOLIC = 4;
/** The letters that come after those of a keyboard. */
const BEYOND = Uint8Array.from({ length: 128 }, (_, index) => 128 + index);

/** The numbers of letters whose meaning PDFium doesn't know, by the names of their fonts; none where it may be wrong. */
type Unknown = ReadonlyMap<string, ReadonlySet<number>>;

/**
 * A font may say what its letters mean by their names alone, such as "f_i" for two that are drawn as one. PDFium doesn't
 * know these and takes their numbers for letters, or leaves them out, so “find” would become “nd”: such fonts get a
 * table that it can read.
 */
export async function withNamedLetters(bytes: Buffer): Promise<Buffer> {
  const unknown = unknownLetters(bytes);
  if (unknown.size === 0) return bytes;
  const document = await openForEditing(bytes);
  return nameLetters(document, unknown) ? saveEdited(document) : bytes;
}

export const unknownLetters = (bytes: Buffer): Unknown =>
  withDocument(bytes, (document) => {
    const unknown = new Map<string, Set<number>>();
    const names = new Map<number, string>();
    const look = (text: number): void => {
      const count = lib.FPDFText_CountChars(text);
      let last = 0;
      let font = '';
      let isSymbolic = false;
      for (let index = 0; index < count; index += 1) {
        const object = direct.FPDFText_GetTextObject(text, index);
        if (object !== last && object !== 0) {
          const handle = lib.FPDFTextObj_GetFont(object);
          font = names.get(handle) ?? fontName(handle);
          names.set(handle, font);
          isSymbolic = (lib.FPDFFont_GetFlags(handle) & SYMBOLIC) !== 0;
          last = object;
        }
        const code = direct.FPDFText_GetUnicode(text, index);
        const isUnknown = direct.FPDFText_HasUnicodeMapError(text, index) === 1 || EURO_FONT.test(font);
        const isDoubtful = isSymbolic && code >= 128;
        if (!isUnknown && !isDoubtful) continue;
        const codes = unknown.get(font) ?? new Set();
        // A letter that PDFium knows is no number of its font.
        unknown.set(font, isUnknown ? codes.add(code) : codes);
      }
    };
    for (let index = 0; index < document.pageCount; index += 1) {
      document.page(index, (page) => {
        // Another page's fonts may take the places of these.
        names.clear();
        page.withText(look);
      });
    }
    return unknown;
  });

/** Whether there was anything to say. */
export function nameLetters({ context }: PDFDocument, unknown: Unknown): boolean {
  let isChanged = false;
  for (const [, font] of context.enumerateIndirectObjects()) {
    if (!(font instanceof PDFDict)) continue;
    const baseFont = font.lookup(name('BaseFont'));
    const face = baseFont instanceof PDFName ? baseFont.decodeText() : '';
    // Some programs take the key that types a euro sign for its meaning.
    if (font.has(name('ToUnicode')) && !EURO_FONT.test(face)) continue;
    const codes = unknown.get(face) ?? unknown.get(face.replace(/^[A-Z]{6}\+/, ''));
    const parts = font.lookup(name('DescendantFonts'));
    const isWide = parts instanceof PDFArray;
    const meanings = codes && (isWide ? placedLetters(parts) : meaningsOf(font, face, [...codes]));
    if (!meanings?.size) continue;
    // Fonts whose letters are drawings are named elsewhere, if at all.
    const drawn = font.lookup(name('Name'));
    if (!baseFont && drawn) font.set(name('BaseFont'), drawn);
    font.set(name('ToUnicode'), context.register(context.flateStream(writeMeanings(meanings, isWide ? 2 : 1))));
    isChanged = true;
  }
  return isChanged;
}

/** Where the letters of a keyboard begin among those of a usual TrueType font, and those beyond them. */
const FIRST_PLACE = 3;
const FIRST_BEYOND = 98;

/** A font that isn't part of the document is one that everybody has: their letters stand in the order of a Mac's. */
function placedLetters(parts: PDFArray): Letters {
  const part = parts.lookup(0);
  const descriptor = part instanceof PDFDict ? part.lookup(name('FontDescriptor')) : undefined;
  const isOwn = descriptor instanceof PDFDict && ['FontFile2', 'FontFile3'].some((key) => descriptor.has(name(key)));
  if (isOwn || !(part instanceof PDFDict) || part.lookup(name('Subtype')) !== name('CIDFontType2')) return new Map();
  const keyboard = Array.from({ length: 95 }, (_, at) => [FIRST_PLACE + at, String.fromCharCode(32 + at)] as const);
  const beyond = Array.from(new TextDecoder('macintosh').decode(BEYOND));
  return new Map([...keyboard, ...beyond.map((letter, at) => [FIRST_BEYOND + at, letter] as const)]);
}

function meaningsOf(font: PDFDict, face: string, codes: readonly number[]): Letters {
  const encoding = font.lookup(name('Encoding'));
  // PDFium may take the numbers of Windows for those of a Mac, and “ä” for “‰”.
  if (
    font.lookup(name('Subtype')) === name('TrueType') &&
    !/symbol|dings/i.test(face) &&
    !(encoding instanceof PDFDict)
  ) {
    const isMac = encoding === name('MacRomanEncoding');
    const letters = isMac ? new TextDecoder('macintosh').decode(BEYOND) : decodeWindows(BEYOND);
    return new Map(Array.from(letters, (text, index) => [128 + index, text]));
  }
  const names = namesIn(font);
  const numbered = font.has(name('CharProcs')) ? numberedLetters(names) : undefined;
  const textOf = (code: number): string | undefined =>
    EURO_FONT.test(face) ? '€' : (numbered?.get(code) ?? textOfName(names.get(code) ?? ''));
  return new Map(codes.flatMap((code) => [[code, textOf(code) ?? ''] as const]).filter(([, text]) => text));
}

/** What the font's program calls its letters, unless the document says otherwise. */
function namesIn(font: PDFDict): Letters {
  const descriptor = font.lookup(name('FontDescriptor'));
  const program = descriptor instanceof PDFDict ? descriptor.lookup(name('FontFile')) : undefined;
  const own = program ? (contentOf(font.context, [program]) ?? '').matchAll(NUMBERED) : [];
  const encoding = font.lookup(name('Encoding'));
  const others = encoding instanceof PDFDict ? encoding.lookup(name('Differences')) : undefined;
  return new Map([
    ...Array.from(own, ([, code, letter = '']) => [Number(code), letter] as const),
    ...(others instanceof PDFArray ? listed(others.asArray().map((entry) => font.context.lookup(entry))) : []),
  ]);
}

/** The list holds the number of a letter, its name, and the names of those that follow. */
function listed(entries: readonly (PDFObject | undefined)[]): (readonly [number, string])[] {
  let code = -1;
  return entries.flatMap((entry) => {
    if (entry instanceof PDFNumber) code = entry.asNumber() - 1;
    else if (entry instanceof PDFName) return [[(code += 1), entry.decodeText()] as const];
    return [];
  });
}
