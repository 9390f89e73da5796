/*
 * Turns one file into a PDF along a path chosen by its name and bytes. Office files go through an
 * office program, EPS through distill and pictures through picturePages, while SVG, HTML, XML, CSV
 * and text become pages that a browser prints. Whatever the path, the resulting bytes are written
 * to one file in the task's folder, named after the source.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { mapAtOnce } from '../at-once';
import { printHtml } from '../conversion/browser';
import type { PrintedPage } from '../conversion/browser';
import { csvPages } from '../conversion/csv-page';
import { distill } from '../conversion/eps';
import { kindOf } from '../conversion/file-kind';
import { joinDocuments } from '../conversion/join-documents';
import { Office } from '../conversion/office';
import { checkOfficeFile, isProtected, protectedFile } from '../conversion/office-file';
import { picturePages } from '../conversion/picture-pages';
import { useSimilarFonts } from '../conversion/similar-fonts';
import { svgPage } from '../conversion/svg-page';
import { readableText } from '../conversion/text-encoding';
import { plainPage, xmlPage } from '../conversion/text-pages';
import { withDocument } from '../pdfium';
import { DocumentError, defineMethod } from '../method';
import type { MethodTask } from '../method';

/** Makes a PDF of office documents, pictures, web pages, data and text. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const [file] = task.files;
    if (!file) throw new Error('There is no document.');
    // Awaited before the conversion, so what it sets up is finished when a program starts drawing
    // text.
    await useSimilarFonts();
    const result = await convert(file, await readFile(file.path), task);
    const path = join(task.folder, 'converted');
    await writeFile(path, result);
    return { files: [{ path, name: `${parse(file.name).name}.pdf` }], several: false };
  },
});

/** Of a long table. */
const PARTS_AT_ONCE = 3;

type File = MethodTask<unknown>['files'][number];

async function convert(file: File, bytes: Buffer, task: MethodTask<unknown>): Promise<Uint8Array> {
  const { path, name } = file;
  const { limitMs, progress } = task;
  // A function, so the bytes are decoded only for the kinds that are read as text.
  const text = (): Promise<string> => readableText(name, bytes);
  // The title is the file name without its extension, unless the page brings a title of its own,
  // since the spread comes later.
  const print = (page: PrintedPage): Promise<Buffer> => printHtml({ title: parse(name).name, ...page }, limitMs);
  switch (kindOf(name, bytes)) {
    case 'office':
      return printOffice(file, bytes);
    case 'eps':
      return withPages(await distill(bytes));
    case 'picture':
      return picturePages(path, progress);
    case 'svg':
      return print(await svgPage(bytes));
    case 'html':
      return print({ html: await text() });
    case 'xml':
      return print({ html: xmlPage(await text()) });
    case 'csv':
      // Each part of the table is printed as a document of its own, and the results are joined
      // into one.
      return joinDocuments(await mapAtOnce(csvPages(await text()), PARTS_AT_ONCE, async (html) => print({ html })));
    case 'text':
      return print({ html: plainPage(await text()) });
  }
}

async function printOffice({ path, name }: File, bytes: Buffer): Promise<Buffer> {
  // Stands outside the try, so its errors reach the caller unchanged.
  checkOfficeFile(name, bytes);
  try {
    return withPages(await readFile(await new Office().print(path, name)));
  } catch (error) {
    // Only a DocumentFailed error for a protected file is replaced by the one about protection.
    // Any other error, or the same one for an unprotected file, is thrown on as it came.
    const isUnread = error instanceof DocumentError && error.type === 'DocumentFailed';
    throw isUnread && isProtected(bytes) ? protectedFile(name) : error;
  }
}

/** Refuses a result without pages, for which the converting programs report success. */
function withPages(pdf: Buffer): Buffer {
  if (withDocument(pdf, ({ pageCount }) => pageCount) === 0)
    throw new DocumentError('DocumentFailed', 'The document is empty.');
  return pdf;
}
