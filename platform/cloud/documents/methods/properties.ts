import { readFile } from 'node:fs/promises';
import * as z from 'zod';
import { PdfDocument, lib, scratch } from '../pdfium';
import { defineMethod } from './method';

export const method = defineMethod({
  params: z.strictObject({}),
  async run({ files: [file] }) {
    if (!file) throw new Error('There is no document.');
    const document = PdfDocument.open(await readFile(file.path));
    try {
      const text = (key: string): string => readText(document, key);
      const data = {
        pageCount: document.pageCount,
        encrypted: document.isProtected,
        title: text('Title'),
        author: text('Author'),
        subject: text('Subject'),
        keywords: text('Keywords'),
        creator: text('Creator'),
        producer: text('Producer'),
        creationDate: readDate(text('CreationDate')),
        modificationDate: readDate(text('ModDate')),
      };
      return { data };
    } finally {
      document.close();
    }
  },
});

function readText({ handle }: PdfDocument, key: string): string {
  const size = lib.FPDF_GetMetaText(handle, key, 0, 0);
  // A document without any properties doesn't even get an end of text.
  if (size === 0) return '';
  return scratch(size, (buffer) => {
    lib.FPDF_GetMetaText(handle, key, buffer, size);
    return lib.pdfium.UTF16ToString(buffer);
  });
}

/** "D:20260729102030+02'00'" as ISO 8601; undefined for what is no such date. */
function readDate(value: string): string | undefined {
  const parts = /^D:(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:Z|([+-]\d\d)'?(\d\d)?)?/.exec(value);
  if (!parts) return undefined;
  const [, year, month = '01', day = '01', hour = '00', minute = '00', second = '00', zone, zoneMinutes = '00'] = parts;
  const offset = zone ? `${zone}:${zoneMinutes}` : 'Z';
  const date = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}${offset}`);
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}
