import bidiFactory from 'bidi-js';
import type { PdfFile } from '../objects/pdf-file';
import { formatNumber } from '../objects/serialize';
import { Dict } from '../objects/types';
import { EmbeddedFont } from './embedded-font';
import { GENERAL_FONT, LAST_FONT, fontFileFor, hanFontFor } from './font-files';

const bidi = bidiFactory();

interface Run {
  readonly text: string;
  readonly font: EmbeddedFont;
  readonly level: number;
}

/** Writes text of any script with fonts that become part of the document. */
export class Typesetter {
  readonly #fonts = new Map<string, EmbeddedFont>();
  readonly #wordWidths = new Map<string, number>();

  constructor(private readonly file: PdfFile) {}

  /** The line's width at a font size of 1. */
  width(line: string): number {
    return this.#runs(line).reduce((sum, { text, font, level }) => {
      const { positions } = font.font.layout(text, undefined, undefined, undefined, level % 2 ? 'rtl' : 'ltr');
      return sum + positions.reduce((width, { xAdvance }) => width + xAdvance, 0) / font.font.unitsPerEm;
    }, 0);
  }

  /** The drawing commands for a line; `x` and `y` are its beginning on the base line. */
  draw(line: string, size: number, x: number, y: number): string {
    let drawing = '';
    let pen = x;
    for (const { text, font, level } of this.#runs(line)) {
      const scale = size / font.font.unitsPerEm;
      drawing += `/F${font.ref.num} ${formatNumber(size)} Tf\n`;
      const { glyphs, positions } = font.font.layout(text, undefined, undefined, undefined, level % 2 ? 'rtl' : 'ltr');
      for (const [index, glyph] of glyphs.entries()) {
        const place = positions[index] ?? { xAdvance: 0, xOffset: 0, yOffset: 0 };
        const at = [pen + place.xOffset * scale, y + place.yOffset * scale].map(formatNumber).join(' ');
        drawing += `1 0 0 1 ${at} Tm <${font.use(glyph).toString(16).padStart(4, '0')}> Tj\n`;
        pen += place.xAdvance * scale;
      }
    }
    return drawing;
  }

  /** Breaks a text into lines that are no wider than `width` at a font size of 1. */
  wrap(text: string, width: number): string[] {
    const lines: string[] = [];
    for (const paragraph of text.split(/\r\n|[\r\n\u2028\u2029]/)) {
      let line = '';
      let used = 0;
      for (const { segment } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(paragraph)) {
        if (line !== '' && used + this.#wordWidth(segment.trimEnd()) > width) {
          lines.push(line.trimEnd());
          line = segment.trimStart();
          used = this.#wordWidth(line);
        } else {
          line += segment;
          used += this.#wordWidth(segment);
        }
      }
      lines.push(line);
    }
    return lines;
  }

  /** Kept for each word, since a long text is wrapped several times until it fits, and words repeat. */
  #wordWidth(word: string): number {
    let width = this.#wordWidths.get(word);
    if (width === undefined) {
      width = this.width(word);
      this.#wordWidths.set(word, width);
    }
    return width;
  }

  /** The fonts in use, under the names in the drawing commands. */
  get resources(): Dict {
    return new Dict([['Font', new Dict([...this.#fonts.values()].map(({ ref }) => [`F${ref.num}`, ref]))]]);
  }

  finish(): void {
    for (const font of this.#fonts.values()) font.finish();
  }

  /** Splits a line into pieces of one font and direction, in the order from left to right. */
  #runs(line: string): Run[] {
    const { levels } = bidi.getEmbeddingLevels(line, 'auto');
    const hanFont = hanFontFor(line);
    const runs: Run[] = [];
    let at = 0;
    for (const character of line) {
      const level = levels[at] ?? 0;
      at += character.length;
      const last = runs.at(-1);
      // Spaces and accents keep the font of the character before them, which they are shaped with.
      const isNeutral = /[\s\p{M}]/u.test(character);
      const font = last && isNeutral && this.#has(last.font, character) ? last.font : this.#fontFor(character, hanFont);
      if (last && last.font === font && last.level === level)
        runs[runs.length - 1] = { ...last, text: last.text + character };
      else runs.push({ text: character, font, level });
    }
    return inVisualOrder(runs);
  }

  #fontFor(character: string, hanFont: string): EmbeddedFont {
    const candidates = [fontFileFor(character, hanFont), GENERAL_FONT, LAST_FONT];
    for (const name of candidates) {
      const font = this.#font(name);
      if (this.#has(font, character)) return font;
    }
    return this.#font(GENERAL_FONT);
  }

  #has(font: EmbeddedFont, character: string): boolean {
    return font.font.hasGlyphForCodePoint(character.codePointAt(0) ?? 0);
  }

  #font(name: string): EmbeddedFont {
    let font = this.#fonts.get(name);
    if (!font) {
      font = new EmbeddedFont(this.file, name);
      this.#fonts.set(name, font);
    }
    return font;
  }
}

/** Puts the pieces into their visible order by reversing those that read from right to left, the innermost first. */
function inVisualOrder(runs: readonly Run[]): Run[] {
  const ordered = [...runs];
  for (let level = Math.max(0, ...runs.map((run) => run.level)); level > 0; level--) {
    for (let start = 0; start < ordered.length; start++) {
      let end = start;
      while ((ordered[end]?.level ?? -1) >= level) end++;
      if (end - start > 1) ordered.splice(start, end - start, ...ordered.slice(start, end).reverse());
      start = Math.max(start, end - 1);
    }
  }
  return ordered;
}
