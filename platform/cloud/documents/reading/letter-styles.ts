import { direct, lib, readFloats, scratch } from '../pdfium';
import type { Character } from '../pdfium';
import { fontStyle } from './font-style';
import type { Font } from './lines';

/** The invisible letters that text recognition lays over a scan. */
const RECOGNISED_FONT = 'GlyphLessFont';

export interface Style {
  font: Font;
  /** By how much the text's own space is stretched. */
  scale: number;
  isRecognised: boolean;
}

/** How the letters of a page look; those of one text look alike. */
export function stylesIn(text: number): (character: Character) => Style {
  const styles = new Map<number, Style>();
  return ({ index }) => {
    const object = direct.FPDFText_GetTextObject(text, index);
    const style = styles.get(object) ?? readStyle(text, index);
    styles.set(object, style);
    return style;
  };
}

function readStyle(text: number, index: number): Style {
  const [name, flags] = scratch(256, (p): [string, number] =>
    lib.FPDFText_GetFontInfo(text, index, p, 250, p + 252)
      ? [lib.pdfium.UTF8ToString(p), lib.pdfium.getValue(p + 252, 'i32')]
      : ['', 0],
  );
  const scale = scratch(24, (p) => {
    if (!lib.FPDFText_GetMatrix(text, index, p)) return 0;
    const [, , c = 0, d = 0] = readFloats(p, 4);
    return Math.hypot(c, d);
  });
  const color = colorOf(text, index);
  return {
    font: { ...fontStyle(name, flags), ...(color && { color }) },
    scale,
    isRecognised: name === RECOGNISED_FONT,
  };
}

function colorOf(text: number, index: number): string | undefined {
  return scratch(16, (p) => {
    if (!lib.FPDFText_GetFillColor(text, index, p, p + 4, p + 8, p + 12)) return undefined;
    const parts = [0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
    return Math.max(...parts) < 24 ? undefined : parts.map((part) => part.toString(16).padStart(2, '0')).join('');
  });
}
