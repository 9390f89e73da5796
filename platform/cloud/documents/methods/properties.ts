/*
 * Reads a PDF's page count, protection flag and information entries and returns them as plain
 * data, writing no file. The whole file is loaded into memory, opened and queried, and the
 * document is closed again even when a read throws. Both dates pass through a parser that turns
 * them into UTC.
 */
import { readFile } from 'node:fs/promises';
import * as z from 'zod';
import { PdfDocument } from '../pdfium';
import { defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({}),
  async run({ files: [file] }) {
    if (!file) throw new Error('There is no document.');
    const document = PdfDocument.open(await readFile(file.path));
    try {
      const text = (key: string): string => document.property(key);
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

/** "D:20260729102030+02'00'" as ISO 8601; undefined for what is no such date. */
function readDate(value: string): string | undefined {
  const parts = /^D:(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:Z|([+-]\d\d)'?(\d\d)?)?/.exec(value);
  if (!parts) return undefined;
  const [, year, month = '01', day = '01', hour = '00', minute = '00', second = '00', zone, zoneMinutes = '00'] = parts;
  // Without a zone the time counts as UTC. “D:20260729102030+02'00'” leaves as
  // 2026-07-29T08:20:30.000Z, and “D:2026” as midnight on 1 January.
  const offset = zone ? `${zone}:${zoneMinutes}` : 'Z';
  const date = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}${offset}`);
  // A month of 13 passes the pattern but gives an invalid date, on which toISOString would throw.
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}
