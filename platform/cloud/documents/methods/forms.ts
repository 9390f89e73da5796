import { readFile } from 'node:fs/promises';
import {
  PDFCheckBox,
  PDFDocument,
  PDFDropdown,
  PDFHexString,
  PDFName,
  PDFOptionList,
  PDFRadioGroup,
  PDFSignature,
  PDFString,
  PDFTextField,
  decodePDFRawStream,
  PDFRawStream,
} from '@cantoo/pdf-lib';
import type { PDFDict, PDFField, PDFObject } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { PdfDocument } from '../pdfium';
import { defineMethod } from './method';

interface Reading {
  type: string;
  value: unknown;
  options?: string[];
}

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
    const hasForm = document.catalog.has(PDFName.of('AcroForm'));
    const fields = hasForm ? document.getForm().getFields() : [];
    return { data: { fields: fields.map((field) => describe(field, pages)) } };
  },
});

/** Also what everybody may read, but nobody change. */
async function open(bytes: Buffer): Promise<PDFDocument> {
  // PDFium tells damaged documents from those that need a password.
  PdfDocument.open(bytes).close();
  return PDFDocument.load(bytes, { updateMetadata: false, password: '' });
}

function describe(field: PDFField, pages: ReadonlyMap<PDFObject | undefined, number>): object {
  const label = textOf(field.acroField.dict.lookup(PDFName.of('TU')));
  const page = field.acroField.getWidgets().flatMap((widget) => pages.get(widget.dict) ?? [])[0];
  return {
    name: field.getName(),
    ...read(field),
    ...(label && { label }),
    ...(page !== undefined && { page }),
    ...(field.isRequired() && { required: true }),
    ...(field.isReadOnly() && { readOnly: true }),
  };
}

function read(field: PDFField): Reading {
  if (field instanceof PDFCheckBox) return { type: 'checkbox', value: field.isChecked() };
  if (field instanceof PDFRadioGroup) {
    return { type: 'radio', value: field.getSelected() ?? null, options: field.getOptions() };
  }
  if (field instanceof PDFDropdown) {
    return { type: 'dropdown', value: field.getSelected()[0] ?? null, options: field.getOptions() };
  }
  if (field instanceof PDFOptionList) {
    return { type: 'list', value: field.getSelected(), options: field.getOptions() };
  }
  const value = inherited(field.acroField.dict, 'V');
  if (field instanceof PDFSignature) return { type: 'signature', value: value !== undefined };
  if (field instanceof PDFTextField) return { type: 'text', value: textOf(value) ?? null };
  return { type: 'button', value: null };
}

/** Looks an entry up in a field and its parents, since the library fails on rich text and on inherited values. */
function inherited(dict: PDFDict, key: string): PDFObject | undefined {
  const parent = dict.lookup(PDFName.of('Parent'));
  return dict.lookup(PDFName.of(key)) ?? (parent && 'lookup' in parent ? inherited(parent as PDFDict, key) : undefined);
}

function textOf(value: PDFObject | undefined): string | undefined {
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText();
  if (value instanceof PDFRawStream) return new TextDecoder().decode(decodePDFRawStream(value).decode());
  return undefined;
}
