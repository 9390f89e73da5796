import { readFileSync } from 'node:fs';
import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { create } from 'fontkit';
import type { Font } from 'fontkit';
import { fontFile } from '../font-files';
import { readMeanings, writeMeanings } from '../letter-meanings';
import type { Meanings } from '../letter-meanings';
import { withDocument } from '../pdfium';
import { dictIn, names } from './copier';
import { FOREIGN, fontMissing, lackingLetters } from './missing-fonts';

const name = (text: string): PDFName => PDFName.of(text);
/** What stands for the fonts that everybody has, and is as wide. */
const FAMILIES = [
  [/arial|helvetica/i, 'Sans'],
  [/times/i, 'Serif'],
  [/courier/i, 'Mono'],
] as const;
/** In these fonts, the letters begin with number 3 and these; what follows differs from version to version. */
const FIRST = 3;
const ORDER =
  ' !"#$%&\'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_`abcdefghijklmnopqrstuvwxyz{|}~' +
  'ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»…';
const USUAL: Meanings = new Map(Array.from(ORDER, (text, index) => [FIRST + index, text]));
export const PROGRAMS = names('FontFile', 'FontFile2', 'FontFile3');
const CODES = 0x10000;

/**
 * Some documents number the letters of a font that they don't bring, since everybody has it. Ghostscript takes these
 * numbers for those of Japanese letters, so such fonts get a program here. `bytes` are the document's own.
 */
export function bringUsualFonts({ context }: PDFDocument, bytes: Buffer): void {
  const programs = new Map<string, { font: Font; ref: PDFRef }>();
  const programOf = (file: string) => {
    const known = programs.get(file);
    if (known) return known;
    const content = readFileSync(file);
    const ref = context.register(context.flateStream(content, { Length1: content.length }));
    const program = { font: create(content), ref };
    programs.set(file, program);
    return program;
  };

  let shown: ReturnType<typeof shownLetters> | undefined;
  for (const [, font] of context.enumerateIndirectObjects()) {
    const letters = font instanceof PDFDict ? numberedLetters(font) : undefined;
    if (!(font instanceof PDFDict) || !letters) continue;
    const baseFont = letters.lookup(name('BaseFont'));
    const face = baseFont instanceof PDFName ? baseFont.decodeText() : '';
    const used = (shown ??= shownLetters(bytes)).get(face) ?? '';
    const family = FAMILIES.find(([form]) => form.test(face))?.[1];
    const known = meaningsOf(font);
    if (known) {
      // They are drawn, or refused.
      if (FOREIGN.test(used)) continue;
    } else if (Array.from(used).some((text) => !family || !USUAL.has(text.codePointAt(0) ?? 0))) throw fontMissing();

    const isBold = /bold|black/i.test(face);
    const isItalic = /italic|oblique/i.test(face);
    const program = programOf(fontFile(`liberation/Liberation${family ?? 'Sans'}`, isBold, isItalic));
    const descriptor = (dictIn(letters, 'FontDescriptor') ?? context.obj({})).clone(context);
    descriptor.set(name('FontFile2'), program.ref);
    letters.set(name('FontDescriptor'), context.register(descriptor));
    const numbers = numbersIn(program.font, known ?? USUAL);
    letters.set(name('CIDToGIDMap'), context.register(context.flateStream(numbers)));
    if (!known) font.set(name('ToUnicode'), context.register(context.flateStream(writeMeanings(USUAL, 2))));
  }
}

/** By the names of fonts that the document doesn't bring; letters without a meaning stand there by their numbers. */
const shownLetters = (bytes: Buffer): Map<string, string> =>
  withDocument(bytes, (source) => {
    const shown = new Map<string, string>();
    for (let index = 0; index < source.pageCount; index += 1) {
      for (const { letter, font } of source.page(index, lackingLetters)) {
        shown.set(font, (shown.get(font) ?? '') + letter.text);
      }
    }
    return shown;
  });

/** The part of a font that describes its letters, if the numbers of these are known to a program alone that is missing. */
function numberedLetters(font: PDFDict): PDFDict | undefined {
  const parts = font.lookup(name('DescendantFonts'));
  const letters = parts instanceof PDFArray ? parts.lookup(0) : undefined;
  if (font.lookup(name('Encoding')) !== name('Identity-H') || !(letters instanceof PDFDict)) return undefined;
  // Others number their letters by a standard for a language.
  const order = dictIn(letters, 'CIDSystemInfo')?.lookup(name('Ordering'));
  const isOwnOrder = !order || /identity/i.test(order.toString());
  const hasProgram = PROGRAMS.some((key) => dictIn(letters, 'FontDescriptor')?.has(key));
  return isOwnOrder && !hasProgram && letters.lookup(name('Subtype')) === name('CIDFontType2') ? letters : undefined;
}

/** Undefined where the font doesn't say what its letters mean. */
function meaningsOf(font: PDFDict): Meanings | undefined {
  const table = font.lookup(name('ToUnicode'));
  // By its name: the letters have the numbers of Unicode.
  if (table instanceof PDFName)
    return new Map(Array.from({ length: CODES }, (_, code) => [code, String.fromCharCode(code)]));
  const meanings = readMeanings(font);
  return meanings.size > 0 ? meanings : undefined;
}

/** By which number the program knows each of the document's. */
function numbersIn(font: Font, meanings: Meanings): Buffer {
  const numbers = Buffer.alloc(2 * CODES);
  for (const [code, text] of meanings) {
    numbers.writeUInt16BE(font.glyphForCodePoint(text.codePointAt(0) ?? 0).id, 2 * code);
  }
  return numbers;
}
