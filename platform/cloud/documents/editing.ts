import { PDFArray, PDFDocument, PDFName, PDFNumber, PDFPageTree, PDFRawStream, PageSizes } from '@cantoo/pdf-lib';
import type { LoadOptions, PDFPage } from '@cantoo/pdf-lib';
import { DocumentError, needsPassword } from './method';
import { PdfDocument } from './pdfium';

const MEDIA_BOX = PDFName.of('MediaBox');

export interface EditingOptions {
  /** A signature holds for the bytes before it, so a signed document gets its changes appended. */
  keepsSignatures?: boolean;
  /** Keeps what describes a form in the XFA format. */
  preserveXFA?: boolean;
}

/** A document whose objects can be changed. Damage that PDFium can read past is repaired first. */
export async function openForEditing(bytes: Uint8Array, options: EditingOptions = {}): Promise<PDFDocument> {
  const { keepsSignatures = false, preserveXFA = false } = options;
  const source = PdfDocument.open(bytes);
  try {
    // Saving the changed document would remove its protection.
    if (source.isProtected) throw needsPassword();
    const { pageCount } = source;
    if (pageCount === 0) throw new DocumentError('DocumentFailed', 'The document has no pages, or is damaged.');
    const forIncrementalUpdate = keepsSignatures && source.isSigned;
    const document = await load(bytes, pageCount, { preserveXFA, forIncrementalUpdate });
    if (document && (forIncrementalUpdate || hasWholeStreams(document))) return document;
    const repaired = await load(source.save(), pageCount, { preserveXFA });
    return repaired ?? (await PDFDocument.load(source.savePages(), { updateMetadata: false }));
  } finally {
    source.close();
  }
}

/** Undefined if the library doesn't find all pages, or what they inherit. */
async function load(bytes: Uint8Array, pageCount: number, options: LoadOptions): Promise<PDFDocument | undefined> {
  try {
    const document = await PDFDocument.load(bytes, { updateMetadata: false, ...options });
    const pages = document.getPages();
    for (const { node } of pages) node.Resources();
    if (!options.forIncrementalUpdate) {
      pages.forEach(giveSize);
      dropEmptyBranches(document.catalog.Pages());
    }
    return pages.length === pageCount ? document : undefined;
  } catch {
    return undefined;
  }
}

/** A page that names no size, or none to see, is shown as a letter. */
function giveSize({ node }: PDFPage): void {
  const box = node.context.lookup(node.getInheritableAttribute(MEDIA_BOX));
  const { width, height } = box instanceof PDFArray ? box.asRectangle() : { width: 0, height: 0 };
  if (width === 0 || height === 0) node.set(MEDIA_BOX, node.context.obj([0, 0, ...PageSizes.Letter]));
}

/** Some programs list branches without pages, and each several times, which others take for a loop. */
function dropEmptyBranches(tree: PDFPageTree): void {
  const kids = tree.Kids();
  for (let index = kids.size() - 1; index >= 0; index -= 1) {
    const kid = kids.lookup(index);
    if (!(kid instanceof PDFPageTree)) continue;
    dropEmptyBranches(kid);
    if (kid.Kids().size() === 0) kids.remove(index);
  }
}

/** Where a stream's length stands elsewhere in the file, the library searches its end instead, and may cut off a byte. */
const hasWholeStreams = ({ context }: PDFDocument): boolean =>
  context.enumerateIndirectObjects().every(([, object]) => {
    if (!(object instanceof PDFRawStream)) return true;
    const length = context.lookup(object.dict.get(PDFName.of('Length')));
    return !(length instanceof PDFNumber) || length.asNumber() === object.getContentsSize();
  });

export const saveEdited = async (document: PDFDocument): Promise<Buffer> =>
  Buffer.from(await document.save({ updateFieldAppearances: false }));
