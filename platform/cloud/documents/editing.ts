import { PDFDocument, PDFName, PDFNumber, PDFRawStream } from '@cantoo/pdf-lib';
import type { LoadOptions } from '@cantoo/pdf-lib';
import { needsPassword } from './methods/method';
import { PdfDocument } from './pdfium';

export interface EditingOptions {
  /** A signature holds for the bytes before it, so a signed document gets its changes appended. */
  keepsSignatures?: boolean;
}

/** A document whose objects can be changed. Damage that PDFium can read past is repaired first. */
export async function openForEditing(bytes: Uint8Array, options: EditingOptions = {}): Promise<PDFDocument> {
  const source = PdfDocument.open(bytes);
  try {
    // Saving the changed document would remove its protection.
    if (source.isProtected) throw needsPassword();
    const forIncrementalUpdate = options.keepsSignatures === true && source.isSigned;
    const document = await load(bytes, { forIncrementalUpdate }).catch(() => undefined);
    const isSound =
      document?.getPageCount() === source.pageCount && (forIncrementalUpdate || hasWholeStreams(document));
    return isSound ? document : await load(source.save());
  } finally {
    source.close();
  }
}

const load = (bytes: Uint8Array, options: LoadOptions = {}): Promise<PDFDocument> =>
  PDFDocument.load(bytes, { updateMetadata: false, ...options });

/** Where a stream's length stands elsewhere in the file, the library searches its end instead, and may cut off a byte. */
const hasWholeStreams = ({ context }: PDFDocument): boolean =>
  context.enumerateIndirectObjects().every(([, object]) => {
    if (!(object instanceof PDFRawStream)) return true;
    const length = context.lookup(object.dict.get(PDFName.of('Length')));
    return !(length instanceof PDFNumber) || length.asNumber() === object.getContentsSize();
  });

export const saveEdited = async (document: PDFDocument): Promise<Buffer> =>
  Buffer.from(await document.save({ updateFieldAppearances: false }));
