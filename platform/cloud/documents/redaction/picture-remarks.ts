import { PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { filePictures } from '../pictures/file-pictures';

const MARK = 0xff;
const START = 0xd8;
const PIXELS = 0xda;
const REMARK = 0xfe;
/** What cameras and programs add for themselves; the first kind and the last but one tell how colors are packed. */
const FIRST_RECORD = 0xe1;
const COLORS = 0xee;
const LAST_RECORD = 0xef;

/** Takes out what photographs say of themselves: who took them and where, what they show, and a small copy of it. */
export function removeRemarks(document: PDFDocument): void {
  for (const { ref, stream } of filePictures(document)) {
    const rest = withoutRemarks(Buffer.from(stream.contents));
    if (rest) document.context.assign(ref, PDFRawStream.of(stream.dict, rest));
  }
}

/** Undefined for pictures that are no JPEG files, or damaged. */
function withoutRemarks(jpeg: Buffer): Buffer | undefined {
  if (jpeg[0] !== MARK || jpeg[1] !== START) return undefined;
  const parts = [jpeg.subarray(0, 2)];
  for (let at = 2; at + 4 <= jpeg.length && jpeg[at] === MARK;) {
    const kind = jpeg[at + 1] ?? 0;
    if (kind === PIXELS) return Buffer.concat([...parts, jpeg.subarray(at)]);
    const end = kind === MARK ? at + 1 : at + 2 + jpeg.readUInt16BE(at + 2);
    const isRemark = kind === REMARK || (kind >= FIRST_RECORD && kind <= LAST_RECORD && kind !== COLORS);
    if (!isRemark) parts.push(jpeg.subarray(at, end));
    at = end;
  }
  return undefined;
}
