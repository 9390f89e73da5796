import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { Office } from '../conversion/office';
import { officeProperties } from '../conversion/office-properties';
import { readPage } from '../reading/pages/page-content';
import { readTwice } from '../reading/pages/read-document';
import { withOwnHyphens } from '../reading/texts/hyphens';
import { provenDocument } from '../word/proven-document';
import { defineMethod } from '../method';

/** How much of the time a print to see whether text may flow takes at most. */
const PRINT_SHARE = 0.3;

/** Makes a Word document with text that flows, but for pages where each text has its own place. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const office = new Office();
    const properties = await officeProperties(task);
    const document = await readTwice(task, readPage, async (contents, usePage) => {
      return provenDocument(withOwnHyphens(contents), usePage, properties, office, task.limitMs * PRINT_SHARE);
    });
    const path = join(task.folder, 'document');
    await writeFile(path, document);
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.docx` }], several: false };
  },
});
