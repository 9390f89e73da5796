/*
 * Turns pictures that stand inside a page's content into image objects of their own, and leaves a
 * `Do` operator in place of each. Their entries are parsed as a dictionary, short names are
 * spelled out, and the color space is replaced by what the page's resources hold under its name.
 * Content is handled as latin1 throughout, so that one character is one byte and offsets and
 * pixels stay exact.
 */
import { PDFArray, PDFDict, PDFName, PDFObjectParser, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFContext, PDFObject, PDFPage } from '@cantoo/pdf-lib';
import { contentOf, inlinePictures } from '../drawn-names';

const name = (text: string): PDFName => PDFName.of(text);
/** How a picture in a page's content shortens the names of its entries, and what these may say. */
const KEYS: Record<string, string> = {
  ...{ W: 'Width', H: 'Height', BPC: 'BitsPerComponent', CS: 'ColorSpace', F: 'Filter', DP: 'DecodeParms' },
  ...{ D: 'Decode', IM: 'ImageMask', I: 'Interpolate' },
};
const VALUES: Record<string, string> = {
  ...{ AHx: 'ASCIIHexDecode', A85: 'ASCII85Decode', LZW: 'LZWDecode', Fl: 'FlateDecode', RL: 'RunLengthDecode' },
  ...{ CCF: 'CCITTFaxDecode', DCT: 'DCTDecode' },
};

/**
 * Moves the pictures out of a page's content whose colors the page names: the library would write them anew without
 * these, and nobody could draw them.
 */
export function moveInlinePictures({ node, doc: { context } }: PDFPage): void {
  const spaces = node.Resources()?.lookup(name('ColorSpace'));
  const content = spaces instanceof PDFDict ? contentOf(context, [node.Contents()]) : undefined;
  if (content === undefined || !(spaces instanceof PDFDict)) return;
  let rest = '';
  let at = 0;
  for (const { start, end, entries, pixels } of inlinePictures(content)) {
    const dict = pictureDict(context, entries);
    const space = dict?.get(name('ColorSpace'));
    // A name that the resources don't define, or a color space that is no name, gives nothing
    // here, and the picture stays where it is.
    const known = space instanceof PDFName ? spaces.get(space) : undefined;
    // `at` doesn't move, so the skipped picture is copied with the next slice.
    if (!dict || !known) continue;
    dict.set(name('ColorSpace'), known);
    const picture = PDFRawStream.of(dict, Buffer.from(pixels, 'latin1'));
    const key = node.newXObject('Picture', context.register(picture));
    // With a picture from 40 to 60, this adds characters 0 to 39 and the operator, and copying
    // goes on at 60.
    rest += `${content.slice(at, start)} ${key.toString()} Do `;
    at = end;
  }
  // Still 0 if nothing was moved; the contents then stay as they were.
  if (at > 0)
    node.set(name('Contents'), context.register(context.flateStream(Buffer.from(rest + content.slice(at), 'latin1'))));
}

function pictureDict(context: PDFContext, entries: string): PDFDict | undefined {
  const written = PDFObjectParser.forBytes(Buffer.from(`<<${entries}>>`, 'latin1'), context).parseObject();
  if (!(written instanceof PDFDict)) return undefined;
  const dict = context.obj({ Type: 'XObject', Subtype: 'Image' });
  for (const [key, value] of written.entries())
    dict.set(name(KEYS[key.decodeText()] ?? key.decodeText()), whole(context, value));
  return dict;
}

/**
 * Goes into arrays, so that `[/A85 /Fl]` becomes `[/ASCII85Decode /FlateDecode]`; names without a
 * long form stay.
 */
function whole(context: PDFContext, value: PDFObject): PDFObject {
  if (value instanceof PDFName) return name(VALUES[value.decodeText()] ?? value.decodeText());
  return value instanceof PDFArray ? context.obj(value.asArray().map((part) => whole(context, part))) : value;
}
