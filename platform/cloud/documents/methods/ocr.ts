import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { recogniseText } from '../recognition/recognise';
import { DocumentError, defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({
    language: z.string().default('english'),
    // Accepted without effect: there is only one way of recognising text, and one of writing the result.
    quality: z.string().optional(),
    compressionLevel: z.string().optional(),
    PDFVersion: z.string().optional(),
    isOutputPDFEditable: z.boolean().default(false),
    pageIndices: z.array(z.int().min(0)).min(1).optional(),
  }),
  async run({ files: [file], params, folder, limitMs, progress }) {
    if (!file) throw new Error('There is no document.');
    if (params.isOutputPDFEditable) {
      const detail = 'Scans can be made searchable here, but not editable. Switch “isOutputPDFEditable” off.';
      throw new DocumentError('NotSupported', detail);
    }
    const { language, pageIndices: pages } = params;
    const path = join(folder, 'searchable');
    await writeFile(path, await recogniseText(await readFile(file.path), { language, pages, limitMs, progress }));
    return { files: [{ path, name: file.name }], several: false };
  },
});
