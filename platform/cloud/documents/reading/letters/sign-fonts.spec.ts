/*
 * Checks which signs `shownCharacters` puts in place of typed keys. `shown` builds a PDF whose
 * font draws some signs while its table of meanings claims others were typed, so the result
 * depends on the claimed text and the font's name, not on the drawing.
 */
import { readFileSync } from 'node:fs';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { create } from 'fontkit';
import { expect, it } from 'vitest';
import { fontFile } from '../../font-files';
import { writeMeanings } from '../../letter-meanings';
import { withDocument } from '../../pdfium';
import { shownCharacters } from './sign-fonts';

/** What a page shows whose font draws these signs in place of others. */
async function shown(signs: string, typed: string, BaseFont = 'Own'): Promise<string> {
  const program = readFileSync(fontFile('liberation/LiberationMono', false, false));
  const font = create(program);
  // Glyph numbers serve as character codes, which works because both the encoding and the map to
  // glyphs are identities.
  const codes = Array.from(signs, (sign) => font.glyphForCodePoint(sign.codePointAt(0) ?? 0).id);
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([200, 100]);
  const own = { Type: 'Font', BaseFont };
  const FontFile2 = context.register(context.flateStream(program, { Length1: program.length }));
  const FontDescriptor = context.register(
    context.obj({ Type: 'FontDescriptor', FontName: 'Own', Flags: 4, Ascent: 800, Descent: -200, FontFile2 }),
  );
  const letters = context.obj({ ...own, Subtype: 'CIDFontType2', CIDToGIDMap: 'Identity', DW: 600, FontDescriptor });
  // Pairs signs and keys by position, so both strings need the same length, and a sign given twice
  // would keep its last meaning.
  const meanings = new Map(codes.map((code, at) => [code, typed.charAt(at)]));
  const ToUnicode = context.register(context.flateStream(writeMeanings(meanings, 2)));
  const DescendantFonts = [context.register(letters)];
  const whole = context.obj({ ...own, Subtype: 'Type0', Encoding: 'Identity-H', DescendantFonts, ToUnicode });
  node.setFontDictionary(PDFName.of('F'), context.register(whole));
  // The encoding reads two bytes for each code, hence four hex digits.
  const text = codes.map((code) => code.toString(16).padStart(4, '0')).join('');
  node.addContentStream(context.register(context.stream(`BT /F 12 Tf 20 50 Td <${text}> Tj ET`)));
  return withDocument(Buffer.from(await document.save()), (read) =>
    read.page(0, (page) =>
      shownCharacters(page)
        .map((letter) => letter.text)
        .join(''),
    ),
  );
}

it('reads what fonts of signs show for the keys that type it, and leaves what no text can have to be drawn', async () => {
  // “4” is 0x34, one after the row that begins at 0x33, so it gives the second sign there. “A”,
  // 0x41, is 14 after it, beyond the six signs of that row, and becomes the mark for what must be
  // drawn.
  expect(await shown('abc', '4lA', 'ABCDEF+D050000L')).toBe('✔●\uFFFD');
  expect(await shown('ab', '{¤', 'ABCDEF+MarVoSym')).toBe('◦€');
  // What the document itself calls so is no key.
  expect(await shown('ab', '①➋', 'ZapfDingbats')).toBe('①➋');
});
