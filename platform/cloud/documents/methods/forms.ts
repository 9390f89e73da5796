import { readFile } from 'node:fs/promises';
import { PDFName, PDFSignature } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFField, PDFObject } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { openForEditing } from '../editing';
import { mendFieldLists } from '../forms/field-lists';
import { readField, textOf } from '../forms/field-values';
import { PdfDocument } from '../pdfium';
import { DocumentError, defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({}),
  async run({ files: [file] }) {
    if (!file) throw new Error('There is no document.');
    const document = await open(await readFile(file.path));
    const pages = new Map<PDFObject | undefined, number>();
    document.getPages().forEach((page, index) => {
      for (const annotation of page.node.Annots()?.asArray() ?? []) {
        pages.set(document.context.lookup(annotation), index + 1);
      }
    });
    if (!document.catalog.has(PDFName.of('AcroForm'))) return { data: { fields: [] } };
    mendFieldLists(document);
    const form = document.getForm();
    const fields = form.getFields();
    // What such a form shows is drawn from a description of its own; the usual fields are just its signatures.
    if (form.hasXFA() && fields.every((field) => field instanceof PDFSignature)) {
      const detail =
        'The fields are kept in the XFA format, which this step can’t read. Save the form as an ordinary PDF.';
      throw new DocumentError('NotSupported', detail);
    }
    return { data: { fields: fields.map((field) => describe(field, pages)) } };
  },
});

/** Also what everybody may read, but nobody change. */
async function open(bytes: Buffer): Promise<PDFDocument> {
  const source = PdfDocument.open(bytes);
  try {
    const readable = source.isProtected ? source.save({ isProtected: false }) : bytes;
    return await openForEditing(readable, { preserveXFA: true });
  } finally {
    source.close();
  }
}

function describe(field: PDFField, pages: ReadonlyMap<PDFObject | undefined, number>): object {
  const label = textOf(field.acroField.dict.lookup(PDFName.of('TU')));
  const page = field.acroField.getWidgets().flatMap((widget) => pages.get(widget.dict) ?? [])[0];
  return {
    name: field.getName(),
    ...readField(field),
    ...(label && { label }),
    ...(page !== undefined && { page }),
    ...(field.isRequired() && { required: true }),
    ...(field.isReadOnly() && { readOnly: true }),
  };
}
