import { PDFArray, PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { openForEditing, saveEdited } from '../editing';
import { writeMeanings } from '../letter-meanings';
import { direct, lib, withDocument } from '../pdfium';

const name = (text: string): PDFName => PDFName.of(text);
/** Single letters stand for themselves, others for a number of Unicode. */
const PART = /^(?:\p{L}|uni(?<code>[\dA-F]{4}))$/u;

/**
 * A font may say what its letters mean by their names alone, such as "f_i" for two that are drawn as one. PDFium doesn't
 * know these and leaves them out, so “find” would become “nd”: such fonts get a table that it can read.
 */
export async function withJoinedLetters(bytes: Buffer): Promise<Buffer> {
  if (!lacksLetters(bytes)) return bytes;
  const document = await openForEditing(bytes);
  nameJoinedLetters(document);
  return saveEdited(document);
}

const lacksLetters = (bytes: Buffer): boolean =>
  withDocument(bytes, (document) => {
    for (let index = 0; index < document.pageCount; index += 1) {
      if (document.page(index, (page) => page.withText(hasUnknownLetter))) return true;
    }
    return false;
  });

function hasUnknownLetter(text: number): boolean {
  const count = lib.FPDFText_CountChars(text);
  for (let index = 0; index < count; index += 1) {
    if (direct.FPDFText_HasUnicodeMapError(text, index) === 1) return true;
  }
  return false;
}

export function nameJoinedLetters({ context }: PDFDocument): void {
  for (const [, font] of context.enumerateIndirectObjects()) {
    if (!(font instanceof PDFDict) || font.has(name('ToUnicode'))) continue;
    const encoding = font.lookup(name('Encoding'));
    const names = encoding instanceof PDFDict ? encoding.lookup(name('Differences')) : undefined;
    const meanings = names instanceof PDFArray ? joinedLetters(names) : new Map<number, string>();
    if (meanings.size === 0) continue;
    font.set(name('ToUnicode'), context.register(context.flateStream(writeMeanings(meanings, 1))));
  }
}

/** The list holds the number of a letter, its name, and the names of those that follow. */
function joinedLetters(names: PDFArray): Map<number, string> {
  const meanings = new Map<number, string>();
  let code = 0;
  for (let index = 0; index < names.size(); index += 1) {
    const entry = names.lookup(index);
    if (entry instanceof PDFNumber) code = entry.asNumber();
    else if (entry instanceof PDFName) {
      const text = joinedText(entry.decodeText());
      if (text) meanings.set(code, text);
      code += 1;
    }
  }
  return meanings;
}

/** What follows a dot only tells variants apart. */
function joinedText(letter: string): string | undefined {
  const parts = letter.replace(/\..*/, '').split('_');
  if (parts.length < 2) return undefined;
  const texts = parts.map((part) => {
    const found = PART.exec(part);
    return found?.groups?.['code'] ? String.fromCharCode(parseInt(found.groups['code'], 16)) : found?.[0];
  });
  return texts.includes(undefined) ? undefined : texts.join('');
}
