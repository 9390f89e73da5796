import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PDFDocument } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { openForEditing, saveEdited } from '../editing';
import { PdfDocument, withDocument } from '../pdfium';
import { joinDuplicates } from '../pictures/duplicates';
import { shownPictures } from '../pictures/shown-pictures';
import type { ShownPicture } from '../pictures/shown-pictures';
import { shrinkPictures } from '../pictures/shrink-pictures';
import { drawAnnotations, markAnnotations, removeMarked } from '../redaction/annotations';
import { removeHiddenCopies } from '../redaction/hidden-copies';
import { ownContent } from '../redaction/own-content';
import { EVERYWHERE, replaceByPicture } from '../redaction/page-as-picture';
import { paintsWithContent } from '../redaction/painted-content';
import { CHECK_DPI, holdsLetters, holdsPainted, looksDifferent, marksIn, redactPage } from '../redaction/redact-page';
import { REDACTIONS, planRedactions } from '../redaction/regions';
import type { Regions } from '../redaction/regions';
import { placeReplacements } from '../redaction/replacement-texts';
import { removeRepeats } from '../redaction/repeats';
import { scannedPhrases } from '../redaction/scanned-phrases';
import { withPartsBeyondPages } from '../redaction/shared-pictures';
import { removeSpoken } from '../redaction/spoken';
import { markUnreadableFiles } from '../redaction/text-streams';
import { removeUndrawn } from '../redaction/undrawn-objects';
import { defineMethod, needsPassword } from './method';

/** For photographs that redaction has changed, so that they must be packed again. */
const JPEG_QUALITY = 90;
/** How much of the time goes into scans, where their text has to be known. */
const RECOGNITION_SHARE = 0.7;

export const method = defineMethod({
  params: z.strictObject({ redactions: REDACTIONS }),
  async run({ files: [file], params, folder, limitMs, progress }) {
    if (!file) throw new Error('There is no document.');
    const bytes = await readFile(file.path);
    const source = PdfDocument.open(bytes);
    try {
      if (source.isProtected) throw needsPassword();
      const { regions: shown, phrases } = planRedactions(source, params.redactions);
      const regions = withPartsBeyondPages(source, shown);
      let read = 0;
      const limits = {
        limitMs: limitMs * RECOGNITION_SHARE,
        progress: (part: number) => progress((read = part * RECOGNITION_SHARE)),
      };
      phrases.push(...(await scannedPhrases(bytes, source, params.redactions, limits)));
      const pictures = shownPictures(source);

      const { prepared, painted } = await prepare(source, regions);
      const { redacted, spoilt } = redactPages(source, prepared, regions, (part) =>
        progress(read + part * (0.9 - read)),
      );
      const document = await openForEditing(redacted);
      placeReplacements(document, regions.keys());
      const replaced = new Set([...painted, ...spoilt]);
      for (const index of replaced) await replaceByPicture(document, index, source, regions.get(index) ?? []);
      markUnreadableFiles(document);
      removeMarked(document);
      const gone = [...regions].map(([index, boxes]) => {
        const places = replaced.has(index) ? [EVERYWHERE] : boxes;
        return [index, source.page(index, (page) => marksIn(page, places))] as const;
      });
      removeSpoken(document, new Map(gone));
      removeRepeats(document, phrases);
      removeUndrawn(document);
      await packNewPictures(document, redacted, pictures);
      // Each page got a copy of its own of what all of them show.
      joinDuplicates(document);

      const path = join(folder, 'redacted');
      await writeFile(path, withoutRemains(await saveEdited(document)));
      return { files: [{ path, name: file.name }], several: false };
    } finally {
      source.close();
    }
  },
});

/** Prepares a document for redaction; `painted` are the pages from which nothing can be taken out safely. */
async function prepare(source: PdfDocument, regions: Regions): Promise<{ prepared: Buffer; painted: number[] }> {
  const document = await openForEditing(source.save());
  removeHiddenCopies(document);
  const painted: number[] = [];
  for (const [index, boxes] of regions) {
    const page = document.getPage(index);
    if (paintsWithContent(page) && source.page(index, (shown) => holdsPainted(shown, boxes))) painted.push(index);
    markAnnotations(page, boxes);
    ownContent(document, page);
  }
  return { prepared: await saveEdited(document), painted };
}

/** Redacts the pages; `spoilt` are those that lost more than what lies in their boxes, or less. */
function redactPages(source: PdfDocument, prepared: Buffer, regions: Regions, progress: (part: number) => void) {
  const document = PdfDocument.open(prepared);
  try {
    const spoilt: number[] = [];
    let done = 0;
    for (const [index, boxes] of regions) {
      const before = source.page(index, (page) => page.render(CHECK_DPI));
      drawAnnotations(document, index, boxes);
      const isWritten = document.page(index, (page) => redactPage(page, boxes));
      // A fresh look at the page, as the next reader gets it.
      const isSpoilt = document.page(
        index,
        (page) => holdsLetters(page, boxes) || looksDifferent(before, page.render(CHECK_DPI), page, boxes),
      );
      if (!isWritten || isSpoilt) spoilt.push(index);
      progress((done += 1) / regions.size);
    }
    return { redacted: document.save(), spoilt };
  } finally {
    document.close();
  }
}

/** PDFium leaves pictures that it has blackened in part unpacked. */
async function packNewPictures(document: PDFDocument, redacted: Buffer, known: ReadonlyMap<string, ShownPicture>) {
  const changed = new Map([...withDocument(redacted, shownPictures)].filter(([key]) => !known.has(key)));
  await shrinkPictures(document, changed, { dpi: Infinity, jpeg: JPEG_QUALITY }, () => undefined);
}

/** Written anew from its first page on, so that nothing stays that the document no longer refers to. */
const withoutRemains = (bytes: Buffer): Buffer => withDocument(bytes, (document) => document.save());
