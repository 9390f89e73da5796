import { existsSync, readFileSync } from 'node:fs';
import type { WrappedPdfiumModule } from '@embedpdf/pdfium';
import { fontFile } from './font-files';
import { eastAsianFont } from './packages.mjs';

type FontCall = (...args: number[]) => number;

/** How the library asks for text in Japanese and the two kinds of Chinese; the font has no Korean. */
const EAST_ASIAN = [128, 134, 136];
/** PDFium brings these three families itself, but only with Western letters. */
const FAMILIES = [
  ['Helvetica', 'Sans'],
  ['Times', 'Serif'],
  ['Courier', 'Mono'],
] as const;
const BOLD_FROM = 600;
const WHOLE_FILE = 0;
const VERSION = 1;

/**
 * Fonts for text whose document doesn't bring its own: the library finds none of this machine by itself, and leaves out
 * what it can't draw. Answers whether it had to, because a font is missing here.
 */
export function useFallbackFonts({ pdfium, FPDF_SetSystemFontInfo }: WrappedPdfiumModule, heap: () => ArrayBuffer) {
  const files: string[] = [];
  const contents = new Map<string, Buffer>();
  let isMissing = false;

  /** Answers the number of the font, or 0 for none. */
  const mapFont: FontCall = (_, weight = 0, isItalic, charset = 0, _pitch, face = 0) => {
    const isEastAsian = EAST_ASIAN.includes(charset);
    const file = isEastAsian ? eastAsianFont : similarFont(pdfium.UTF8ToString(face), weight, isItalic === 1);
    if (!existsSync(file)) {
      isMissing ||= isEastAsian;
      return 0;
    }
    return files.includes(file) ? files.indexOf(file) + 1 : files.push(file);
  };
  const getFontData: FontCall = (_, font = 0, table, target = 0, size = 0) => {
    const file = files[font - 1];
    if (file === undefined || table !== WHOLE_FILE) return 0;
    const content = contents.get(file) ?? readFileSync(file);
    contents.set(file, content);
    if (size >= content.length) new Uint8Array(heap()).set(content, target);
    return content.length;
  };
  // A new one each time: the library's runtime keeps only one signature for a function.
  const nothing = (): FontCall => () => 0;

  const calls: [call: FontCall, signature: string][] = [
    [nothing(), 'vi'], // Release
    [nothing(), 'vii'], // EnumFonts
    [mapFont, 'iiiiiiii'],
    [nothing(), 'iii'], // GetFont
    [getFontData, 'iiiiii'],
    [nothing(), 'iiiii'], // GetFaceName
    [nothing(), 'iii'], // GetFontCharset
    [nothing(), 'vii'], // DeleteFont
  ];
  // Never freed, since the library goes on using it.
  const info = pdfium.wasmExports.malloc(4 * (calls.length + 1));
  [VERSION, ...calls.map((call) => pdfium.addFunction(...call))].forEach((value, index) => {
    pdfium.setValue(info + 4 * index, value, 'i32');
  });
  FPDF_SetSystemFontInfo(info);
  return () => isMissing;
}

function similarFont(face: string, weight: number, isItalic: boolean): string {
  const family = FAMILIES.find(([start]) => face.startsWith(start))?.[1];
  if (!family) return '';
  const isBold = weight >= BOLD_FROM || face.includes('Bold');
  return fontFile(`liberation/Liberation${family}`, isBold, isItalic || /Italic|Oblique/.test(face));
}
