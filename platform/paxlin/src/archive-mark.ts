import type { PdfFile } from './objects/pdf-file';
import { Name, Ref, Stream, dictOf, storedBytes } from './objects/types';

/** What an archive file (PDF/A) says of itself, in an element or an attribute. */
const MARK = /<pdfaid:(\w+)>([^<]*)<\/pdfaid:\1>|\spdfaid:(\w+)\s*=\s*["']([^"']*)["']/g;
const DEVICE_COLORS: Readonly<Record<string, number>> = { DeviceRGB: 3, DeviceCMYK: 4 };

/** Takes the mark of an archive file away, unless the pages that come in are of the same kind: it would be a lie. */
export function keepMarkWith(file: PdfFile, added: PdfFile): void {
  const kind = kindOf(file);
  if (kind && kind !== kindOf(added)) dropMark(file);
}

/** The same for a picture: the first kind knows no transparency, and none knows the colors of another device. */
export function keepMarkUnder(file: PdfFile, image: Ref, isTransparent: boolean): void {
  const kind = kindOf(file);
  const picture = file.dict(image);
  const space = picture?.get('ColorSpace');
  const colors = space instanceof Name ? DEVICE_COLORS[space.text] : undefined;
  const isClear = isTransparent || picture?.has('SMask') === true;
  if ((kind.startsWith('1') && isClear) || (colors && !kind.endsWith(` ${colors}`))) dropMark(file);
}

/** Such as "2B 3": the standard, and how many colors the device has that its colors are meant for; "" for other files. */
function kindOf(file: PdfFile): string {
  const marks = new Map(
    [...packetOf(file).matchAll(MARK)].map(([, element, text, attribute, value]) => [
      element ?? attribute,
      text ?? value,
    ]),
  );
  if (!marks.has('part')) return '';
  const [intent] = file.array(file.catalog.get('OutputIntents')) ?? [];
  const profile = file.dict(file.dict(intent)?.get('DestOutputProfile'));
  return `${marks.get('part')}${marks.get('conformance')} ${file.number(profile?.get('N'))}`;
}

function dropMark(file: PdfFile): void {
  const packet = packetOf(file);
  const rest = packet.replace(MARK, '');
  const place = file.catalog.get('Metadata');
  if (rest === packet || !(place instanceof Ref)) return;
  const dict = dictOf({ Type: Name.of('Metadata'), Subtype: Name.of('XML') });
  file.replace(place, new Stream(dict, storedBytes(Buffer.from(rest, 'latin1'))));
}

function packetOf(file: PdfFile): string {
  const stream = file.get(file.catalog.get('Metadata'));
  return (stream instanceof Stream ? file.decode(stream) : undefined)?.toString('latin1') ?? '';
}
