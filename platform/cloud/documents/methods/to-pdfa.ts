/*
 * Converts a PDF to PDF/A in three stages: a copy is stripped of extras, given fonts and
 * flattened, then Ghostscript converts it, and finally what got lost on the way is put back.
 * Frames, annotations, navigation, attachments and, if wanted, properties come from the original,
 * letters and text from the prepared copy. The order matters, since each stage works on what the
 * one before produced.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { copyAnnotations } from '../archive/annotations';
import { checkAttachments, copyAttachments } from '../archive/attachments';
import { Copier } from '../archive/copier';
import { drawPages } from '../archive/drawn-pages';
import { toArchive } from '../archive/ghostscript';
import { restoreText } from '../redaction/hidden-text';
import { restoreLetters } from '../archive/letters';
import { pagesWithLostLetters } from '../archive/lost-letters';
import { checkMedia } from '../archive/media';
import { drawLackingLetters } from '../archive/missing-fonts';
import { copyNavigation, removeExtras } from '../archive/navigation';
import { restoreFrames, withPlainPages } from '../archive/page-frames';
import { archiveProperties } from '../archive/properties';
import { bringUsualFonts } from '../archive/usual-fonts';
import { openForEditing, saveEdited } from '../editing';
import { flatten } from '../pdf-operations';
import { shownPictures } from '../pictures/shown-pictures';
import { shrinkPictures } from '../pictures/shrink-pictures';
import { nameLetters, unknownLetters } from '../reading/letters/named-letters';
import { withDocument } from '../pdfium';
import { defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({
    conformance: z.enum(['1b', '2b', '3b']).default('2b'),
    /** For photographs, from 0 to 1; untouched when left out. */
    imageQuality: z.number().min(0).max(1).optional(),
    copyMetadata: z.boolean().default(true),
  }),
  async run({ files: [file], params, folder, progress }) {
    if (!file) throw new Error('There is no document.');
    const { conformance, imageQuality, copyMetadata } = params;
    const bytes = await readFile(file.path);
    // Serves the checks here and the restoring steps at the end. The changes below go to a second
    // document opened from the same bytes, so this one still has what they remove.
    const original = await openForEditing(bytes);
    // Both checks come before the slow work, so a file they refuse fails early.
    checkMedia(original);
    await checkAttachments(original, conformance);
    progress(0.1);

    const source = await openForEditing(bytes);
    removeExtras(source);
    bringUsualFonts(source, bytes);
    nameLetters(source, unknownLetters(bytes));
    const prepared = await prepare(await saveEdited(source), imageQuality);
    progress(0.3);
    const plain = await withPlainPages(prepared);
    // The conversion gets the plain pages, while the restoring steps below read `prepared`, the
    // state from before withPlainPages.
    const converted = await convert(await drawLackingLetters(plain), conformance);
    progress(0.8);

    const result = await openForEditing(converted);
    restoreFrames(result, original);
    await restoreLetters(result, prepared);
    restoreText(result, converted, prepared);
    const copier = new Copier(result, original);
    copyAnnotations(copier, conformance);
    copyNavigation(copier);
    copyAttachments(copier);
    // Without copyMetadata the original isn't handed over, so this step can't carry its properties
    // into the result.
    archiveProperties(result, copyMetadata ? original : undefined, conformance);
    const path = join(folder, 'archived');
    // PDF/A-1 doesn't allow object streams.
    await writeFile(path, await result.save({ updateFieldAppearances: false, useObjectStreams: conformance !== '1b' }));
    return { files: [{ path, name: file.name }], several: false };
  },
});

/** What the conversion leaves out of a page is drawn. */
async function convert(document: Buffer, conformance: string): Promise<Buffer> {
  const converted = await toArchive(document, conformance);
  // A second conversion runs only when letters got lost. It starts again from the unconverted
  // document: if pages 0 and 4 are lacking, those two are drawn and the whole document is
  // converted once more.
  const lacking = pagesWithLostLetters(document, converted);
  if (lacking.length === 0) return converted;
  return toArchive(await drawPages(document, (_, index) => lacking.includes(index)), conformance);
}

/** Fields and comments become part of their pages. */
async function prepare(bytes: Buffer, imageQuality: number | undefined): Promise<Buffer> {
  const flat = await flatten(bytes);
  // Flattening happens either way; without a quality, the pictures are left as they are.
  if (imageQuality === undefined) return Buffer.from(flat);
  const document = await openForEditing(flat);
  // A quality of 0.756 becomes 76, and 0 becomes 1, the lowest value passed on.
  const jpeg = Math.max(1, Math.round(imageQuality * 100));
  await shrinkPictures(document, withDocument(bytes, shownPictures), { dpi: Infinity, jpeg }, () => undefined);
  return saveEdited(document);
}
