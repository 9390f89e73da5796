import { PDFArray, PDFDict, PDFName, PDFNumber, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFContext, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { openForEditing, saveEdited } from '../editing';
import { readMeanings, writeMeanings } from '../letter-meanings';
import { OBJECT, fontName, objectsOf } from '../page-objects';
import { lib, readFloats, scratch, withDocument } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { contentOf } from '../drawn-names';
import { dictIn } from './copier';
import { shrinkDrawnLetters } from './drawn-letters';
import { replaceFirstLetter } from './shown-letters';

const name = (text: string): PDFName => PDFName.of(text);
/** Drawn lines of a sign, in thousandths of the font's size. */
type Outline = string;
/** The library's kinds of a path's parts, as a page's content writes them. */
const PARTS = ['l', 'c', 'm'];
const UNIT = 1000;

/**
 * A font's first letter stands for all that it lacks, and an archive file may not show it. Here it becomes a letter of a
 * font of its own, which looks the same.
 */
export async function replacePlaceholders(document: Buffer): Promise<Buffer> {
  const outlines = firstLetters(document);
  const changed = await openForEditing(document);
  const { context } = changed;
  const replace = (resources: PDFDict | undefined, streams: readonly (PDFObject | undefined)[]) => {
    const fonts = resources && dictIn(resources, 'Font');
    const content = fonts && contentOf(context, streams);
    if (!content) return undefined;
    const sizes = fonts.keys().flatMap((key) => {
      const size = letterSize(fonts.lookup(key));
      return size ? [[key.decodeText(), size] as const] : [];
    });
    return replaceFirstLetter(content, new Map(sizes), (key) => {
      const other = name(`${key}Placeholder`);
      const font = dictIn(fonts, key);
      if (font && !fonts.has(other)) fonts.set(other, placeholderFont(context, font, outlines));
      return other.decodeText();
    });
  };
  for (const { node } of changed.getPages()) {
    const content = replace(node.Resources(), [node.Contents()]);
    if (content) node.set(name('Contents'), context.register(context.flateStream(content)));
  }
  for (const [ref, form] of context.enumerateIndirectObjects()) {
    const content = form instanceof PDFRawStream && replace(dictIn(form.dict, 'Resources'), [form]);
    if (!content) continue;
    const stream = context.flateStream(content);
    for (const [key, value] of form.dict.entries()) if (!stream.dict.has(key)) stream.dict.set(key, value);
    context.assign(ref, stream);
  }
  shrinkDrawnLetters(changed);
  return saveEdited(changed);
}

/** In bytes; undefined for fonts whose first letter may be a real one, or have another number. */
function letterSize(font: PDFObject | undefined): 1 | 2 | undefined {
  const encoding = font instanceof PDFDict ? font.lookup(name('Encoding')) : undefined;
  if (encoding === name('Identity-H') || encoding === name('Identity-V')) return 2;
  const isShort = encoding instanceof PDFRawStream && encoding.dict.get(name('CMapName')) === name('OneByteIdentityH');
  return isShort ? 1 : undefined;
}

function placeholderFont(context: PDFContext, font: PDFDict, outlines: ReadonlyMap<string, Outline>): PDFRef {
  const meaning = readMeanings(font).get(0);
  const baseFont = font.lookup(name('BaseFont'));
  const outline = outlines.get(baseFont instanceof PDFName ? baseFont.decodeText() : '') ?? '';
  const width = firstWidth(font);
  const type3 = {
    ...{ Type: 'Font', Subtype: 'Type3', FontMatrix: [1 / UNIT, 0, 0, 1 / UNIT, 0, 0], FontBBox: [0, 0, 0, 0] },
    ...{ FirstChar: 0, LastChar: 0, Widths: [width], Resources: {} },
    CharProcs: { sign: context.register(context.stream(`${width} 0 d0 ${outline} f`)) },
    Encoding: { Type: 'Encoding', Differences: [0, 'sign'] },
    ...(meaning && { ToUnicode: context.register(context.flateStream(writeMeanings(new Map([[0, meaning]]), 1))) }),
  };
  return context.register(context.obj(type3));
}

/** In thousandths of the font's size. */
function firstWidth(font: PDFDict): number {
  const letters = font.lookup(name('DescendantFonts'));
  const descendant = letters instanceof PDFArray ? letters.lookup(0) : undefined;
  if (!(descendant instanceof PDFDict)) return UNIT;
  const widths = descendant.lookup(name('W'));
  const isListed = widths instanceof PDFArray && numberOf(widths.lookup(0)) === 0;
  // The list goes on with the widths of the next letters, or with the last one that is as wide.
  const next = isListed ? widths.lookup(1) : undefined;
  const width = next instanceof PDFArray ? next.lookup(0) : isListed ? widths.lookup(2) : undefined;
  return numberOf(width) ?? numberOf(descendant.lookup(name('DW'))) ?? UNIT;
}

const numberOf = (value: PDFObject | undefined): number | undefined =>
  value instanceof PDFNumber ? value.asNumber() : undefined;

/** What the first letter of each font looks like, by the fonts' names. */
function firstLetters(bytes: Buffer): Map<string, Outline> {
  const outlines = new Map<string, Outline>();
  const readFonts = (page: PdfPage): void => {
    for (const { type, handle } of objectsOf(page)) {
      if (type !== OBJECT.text) continue;
      const font = lib.FPDFTextObj_GetFont(handle);
      const baseFont = fontName(font);
      if (!outlines.has(baseFont)) outlines.set(baseFont, outlineOf(lib.FPDFFont_GetGlyphPath(font, 0, UNIT)));
    }
  };
  withDocument(bytes, (document) => {
    for (let index = 0; index < document.pageCount; index += 1) document.page(index, readFonts);
  });
  return outlines;
}

function outlineOf(path: number): Outline {
  if (path === 0) return '';
  let outline = '';
  let curve = 0;
  for (let index = 0; index < lib.FPDFGlyphPath_CountGlyphSegments(path); index += 1) {
    const part = lib.FPDFGlyphPath_GetGlyphPathSegment(path, index);
    const kind = PARTS[lib.FPDFPathSegment_GetType(part)] ?? '';
    const point = scratch(8, (p) => (lib.FPDFPathSegment_GetPoint(part, p, p + 4), readFloats(p, 2)));
    curve = kind === 'c' ? (curve + 1) % 3 : 0;
    // A curve comes in three parts, one for each of its points.
    outline += `${point.map((side) => Math.round(side * UNIT)).join(' ')} ${curve === 0 ? kind : ''} `;
  }
  return outline;
}
