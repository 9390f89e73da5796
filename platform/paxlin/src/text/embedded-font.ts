/*
 * Embeds a font as a composite font whose character codes are the glyph numbers of a growing
 * subset. The constructor reserves `ref` with a null object, so that drawing commands can name the
 * font before it is written. `use` then collects widths and texts under the number it answers, and
 * `finish` encodes the subset and puts the real font in the place of the null.
 */
import { readFileSync } from 'node:fs';
import { fontLibrary } from './font-library';
import type { Font, Glyph, Subset } from 'fontkit';
import type { PdfFile } from '../objects/pdf-file';
import { Name, PdfString, Stream, dictOf, storedBytes } from '../objects/types';
import type { PdfValue, Ref } from '../objects/types';
import { resource } from '../resources';
import { unpackWoff } from './unpack-woff';

/** A font in a document, which stores only the characters in use. */
export class EmbeddedFont {
  readonly font: Font;
  readonly ref: Ref;
  readonly #subset: Subset;
  /**
   * Both lists are indexed by glyph number and may have gaps, which `flatMap` skips in `W` and in
   * the character map.
   */
  readonly #widths: number[] = [];
  readonly #texts: string[] = [];

  constructor(
    private readonly file: PdfFile,
    fontFile: string,
  ) {
    this.font = fontLibrary().create(unpackWoff(readFileSync(resource(`fonts/${fontFile}`))));
    this.#subset = this.font.createSubset();
    this.ref = file.add(null);
  }

  /** Adds a character's glyph to the font and answers its number there. */
  use(glyph: Glyph): number {
    const id = this.#subset.includeGlyph(glyph);
    // PDF counts widths in thousandths of the font size: an advance of 1024 in an em of 2048
    // becomes 500.
    this.#widths[id] = (glyph.advanceWidth * 1000) / this.font.unitsPerEm;
    // A ligature keeps all its code points; a glyph without any gets an empty text, which the
    // character map leaves out.
    this.#texts[id] = String.fromCodePoint(...glyph.codePoints);
    return id;
  }

  /** Writes the font; no glyph can be added afterwards. */
  finish(): void {
    const { file, font } = this;
    const data = Buffer.from(this.#subset.encode());
    // The first four bytes of the encoded subset decide its kind, on which the stream, the
    // descriptor and the descendant font must agree.
    const isTrueType = data.readUInt32BE(0) === 0x00010000 || data.toString('latin1', 0, 4) === 'true';
    const scale = 1000 / font.unitsPerEm;
    const name = Name.of(`PXLNFT+${font.postscriptName}`);
    const program = new Stream(
      isTrueType ? dictOf({}) : dictOf({ Subtype: Name.of('CIDFontType0C') }),
      storedBytes(data),
    );
    const descriptor = dictOf({
      Type: Name.of('FontDescriptor'),
      FontName: name,
      Flags: 4,
      FontBBox: [font.bbox.minX, font.bbox.minY, font.bbox.maxX, font.bbox.maxY].map((value) => value * scale),
      ItalicAngle: font.italicAngle,
      Ascent: font.ascent * scale,
      Descent: font.descent * scale,
      CapHeight: (font.capHeight || font.ascent) * scale,
      StemV: 80,
      [isTrueType ? 'FontFile2' : 'FontFile3']: file.add(program),
    });
    const descendant = dictOf({
      Type: Name.of('Font'),
      Subtype: Name.of(isTrueType ? 'CIDFontType2' : 'CIDFontType0'),
      BaseFont: name,
      CIDSystemInfo: dictOf({
        Registry: PdfString.ofText('Adobe'),
        Ordering: PdfString.ofText('Identity'),
        Supplement: 0,
      }),
      FontDescriptor: file.add(descriptor),
      W: this.#widths.flatMap((width, id): PdfValue[] => [id, [width]]),
      ...(isTrueType && { CIDToGIDMap: Name.of('Identity') }),
    });
    file.replace(
      this.ref,
      dictOf({
        Type: Name.of('Font'),
        Subtype: Name.of('Type0'),
        BaseFont: name,
        Encoding: Name.of('Identity-H'),
        DescendantFonts: [file.add(descendant)],
        ToUnicode: file.add(new Stream(dictOf({}), storedBytes(Buffer.from(this.#toUnicode(), 'latin1')))),
      }),
    );
  }

  /** Maps glyph numbers to characters, so that readers can search and copy the text. */
  #toUnicode(): string {
    // The map needs big-endian UTF-16 but Node writes little-endian, hence the swap: `A` becomes
    // `0041`.
    const hex = (text: string): string => Buffer.from(text, 'utf16le').swap16().toString('hex');
    const lines = this.#texts.flatMap((text, id) =>
      text ? [`<${id.toString(16).padStart(4, '0')}> <${hex(text)}>`] : [],
    );
    let map =
      '/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapType 2 def /CMapName /Px def\n' +
      '1 begincodespacerange <0000> <ffff> endcodespacerange\n';
    // A `beginbfchar` block may hold at most 100 entries, so 250 lines become blocks of 100, 100
    // and 50.
    for (let start = 0; start < lines.length; start += 100) {
      const part = lines.slice(start, start + 100);
      map += `${part.length} beginbfchar\n${part.join('\n')}\nendbfchar\n`;
    }
    return `${map}endcmap CMapName currentdict /CMap defineresource pop end end`;
  }
}
