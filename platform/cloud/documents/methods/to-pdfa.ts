import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PDFDocument } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { settleAttachments } from '../archive/attachments';
import { drawnPages, restoreText } from '../archive/drawn-pages';
import { restoreLetters } from '../archive/letters';
import { drawLackingLetters } from '../archive/missing-fonts';
import { copyNavigation, removeNavigation } from '../archive/navigation';
import { restoreFrames, withPlainPages } from '../archive/page-frames';
import { readProperties, writeProperties } from '../archive/properties';
import { openForEditing, saveEdited } from '../editing';
import { flatten } from '../pdf-operations';
import { shownPictures } from '../pictures/shown-pictures';
import { shrinkPictures } from '../pictures/shrink-pictures';
import { PdfDocument } from '../pdfium';
import { DocumentError, defineMethod } from './method';
import { runProgram } from './programs';

const PROFILE = '/usr/share/color/icc/ghostscript/srgb.icc';

/** Resolution of pages that have to become a picture. */
const DPI = 300;
const TEXT_ALONE = ['-dFILTERIMAGE', '-dFILTERVECTOR', '-dNOTRANSPARENCY'];

/** Says which colors "RGB" means, and keeps pictures that have to be converted as good as they were. */
const SETTINGS = `%!
/kept << /QFactor 0.15 /Blend 1 /HSamples [1 1 1 1] /VSamples [1 1 1 1] >> def
<< /ColorACSImageDict kept /GrayACSImageDict kept /ColorImageDict kept /GrayImageDict kept >> setdistillerparams
[/_objdef {icc} /type /stream /OBJ pdfmark
[{icc} << /N 3 >> /PUT pdfmark
[{icc} (${PROFILE}) (r) file /PUT pdfmark
[/_objdef {intent} /type /dict /OBJ pdfmark
[{intent} << /Type /OutputIntent /S /GTS_PDFA1 /DestOutputProfile {icc} /OutputConditionIdentifier (sRGB) /Info (sRGB) >> /PUT pdfmark
[{Catalog} << /OutputIntents [ {intent} ] >> /PUT pdfmark
`;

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
    const original = await openForEditing(bytes);
    const properties = copyMetadata ? readProperties(original) : {};
    progress(0.1);

    const prepared = await prepare(bytes, imageQuality);
    progress(0.3);
    const plain = await withPlainPages(prepared);
    const converted = await convert(await drawLackingLetters(plain), conformance);
    progress(0.8);

    const result = await openForEditing(converted);
    restoreFrames(result, original);
    const drawn = drawnPages(prepared, converted);
    if (drawn.length > 0) await restoreText(result, drawn, await convert(plain, conformance, TEXT_ALONE));
    await restoreLetters(result, prepared);
    copyNavigation(result, original);
    settleAttachments(result, conformance);
    writeProperties(result, properties, conformance);
    const path = join(folder, 'archived');
    // PDF/A-1 doesn't allow object streams.
    await writeFile(path, await result.save({ updateFieldAppearances: false, useObjectStreams: conformance !== '1b' }));
    return { files: [{ path, name: file.name }], several: false };
  },
});

/** Fields and comments become part of their pages. */
async function prepare(original: Uint8Array, imageQuality: number | undefined): Promise<Buffer> {
  const source = await openForEditing(original);
  removeNavigation(source);
  const bytes = await saveEdited(source);
  const flat = await flatten(bytes);
  if (imageQuality === undefined) return Buffer.from(flat);
  const document = await openForEditing(flat);
  await packPhotographs(document, bytes, imageQuality);
  return saveEdited(document);
}

async function packPhotographs(document: PDFDocument, bytes: Uint8Array, quality: number): Promise<void> {
  const source = PdfDocument.open(bytes);
  try {
    const jpeg = Math.max(1, Math.round(quality * 100));
    await shrinkPictures(document, shownPictures(source), { dpi: Infinity, jpeg }, () => undefined);
  } finally {
    source.close();
  }
}

async function convert(document: Buffer, conformance: string, extra: string[] = []): Promise<Buffer> {
  const [settings, input, output] = ['settings.ps', 'prepared.pdf', 'converted.pdf'].map((name) =>
    join(tmpdir(), name),
  ) as [string, string, string];
  await writeFile(settings, SETTINGS);
  await writeFile(input, document);
  const said = await runProgram('gs', [
    ...['-q', '-dSAFER', '-dBATCH', '-dNOPAUSE', `--permit-file-read=${PROFILE}`, '-sDEVICE=pdfwrite'],
    // 1: what an archive file can't hold is left out; 0 would write an ordinary one instead.
    ...[`-dPDFA=${conformance.charAt(0)}`, '-dPDFACompatibilityPolicy=1', '-sColorConversionStrategy=RGB'],
    ...['-dDownsampleColorImages=false', '-dDownsampleGrayImages=false', '-dDownsampleMonoImages=false'],
    ...['-dPassThroughJPEGImages=true', '-dEmbedAllFonts=true', '-dAutoRotatePages=/None', `-r${DPI}`],
    ...[...extra, `-sOutputFile=${output}`, settings, input],
  ]);
  if (!/reverting to normal/i.test(said)) return readFile(output);
  throw new DocumentError('DocumentFailed', 'The document holds something that no archive file may hold.');
}
