import { PDFArray, PDFDict, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';

/**
 * The keys by which a drawing leads to its parts. Programs keep anything under other keys, such as the text that a page
 * once had.
 */
const PARTS = new Set(
  [
    'AcroForm Annots Contents Group RO OutputIntents DestOutputProfile',
    'DescendantFonts FontDescriptor FontFile FontFile2 FontFile3 CIDSet CIDToGIDMap Encoding UseCMap ToUnicode',
    'SMask Mask G DecodeParms JBIG2Globals',
    'CS ColorSpace Alternate Process Shading Function Functions',
    'ExtGState Font BG BG2 UCR UCR2 TR TR2 TransferFunction SpotFunction',
  ].flatMap((keys) => keys.split(' ')),
);
/** The same where names follow that the document has chosen, and how many below each other. */
const NAMED_PARTS: ReadonlyMap<string, number> = new Map(
  Object.entries({ CharProcs: 1, Colorants: 1, HT: 1, MK: 1, Resources: 2, DR: 2, AP: 2 }),
);

/** All that pages, comments and fields are drawn with, and the colors of the whole document. */
export function drawnStreams(document: PDFDocument): Set<PDFObject> {
  const { catalog, context } = document;
  const seen = new Map<PDFObject, number>();
  const waiting: [part: PDFObject | undefined, names: number][] = [
    [catalog, 0],
    ...document.getPages().flatMap(({ node }): typeof waiting => [
      [node, 0],
      [node.Resources(), 2],
    ]),
  ];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const object = context.lookup(next[0]);
    const names = object instanceof PDFRawStream ? 0 : next[1];
    if (!object || (seen.get(object) ?? -1) >= names) continue;
    seen.set(object, names);
    const dict = object instanceof PDFRawStream ? object.dict : object;
    if (dict instanceof PDFArray) waiting.push(...dict.asArray().map((part): (typeof waiting)[0] => [part, names]));
    if (!(dict instanceof PDFDict)) continue;
    for (const [key, part] of dict.entries()) {
      const below = NAMED_PARTS.get(key.decodeText()) ?? 0;
      if (names > 0) waiting.push([part, names - 1]);
      else if (below > 0 || PARTS.has(key.decodeText())) waiting.push([part, below]);
    }
  }
  return new Set(seen.keys());
}
