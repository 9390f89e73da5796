import { lib, withDocument } from '../pdfium';
import type { PdfDocument } from '../pdfium';
import { recogniseText } from '../recognition/recognise';
import { planRedactions } from './regions';
import type { Redactions } from './regions';

/** Size of an empty text in bytes: its end mark. */
const EMPTY = 2;

/** What stands in the boxes on scans, where the document has titles or files that may repeat it. */
export async function scannedPhrases(
  bytes: Buffer,
  source: PdfDocument,
  redactions: Redactions,
  limits: { limitMs: number; progress: (fraction: number) => void },
): Promise<string[]> {
  if (!hasTitles(source)) return [];
  const readable = await recogniseText(bytes, {
    ...limits,
    pages: redactions.map(({ pageIndex }) => pageIndex),
    everything: true,
  });
  if (readable === bytes) return [];
  return withDocument(readable, (document) => planRedactions(document, redactions).phrases);
}

const hasTitles = ({ handle }: PdfDocument): boolean =>
  ['Title', 'Author', 'Subject', 'Keywords'].some((key) => lib.FPDF_GetMetaText(handle, key, 0, 0) > EMPTY) ||
  lib.FPDFBookmark_GetFirstChild(handle, 0) !== 0 ||
  lib.FPDFDoc_GetAttachmentCount(handle) > 0;
