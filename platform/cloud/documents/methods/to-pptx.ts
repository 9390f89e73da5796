import { copyFile, readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { convertOffice } from '../conversion/office';
import { PdfDocument } from '../pdfium';
import { defineMethod } from './method';

/** Slides that keep every piece of text in its place. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run({ files: [file], folder }) {
    if (!file) throw new Error('There is no document.');
    // PDFium says what is wrong with a document; LibreOffice would only fail.
    PdfDocument.open(await readFile(file.path)).close();
    const importFilter = 'impress_pdf_import';
    const slides = await convertOffice({ path: file.path, extension: '.pdf', to: 'pptx', importFilter });
    const path = join(folder, 'slides');
    await copyFile(slides, path);
    return { files: [{ path, name: `${parse(file.name).name}.pptx` }], several: false };
  },
});
