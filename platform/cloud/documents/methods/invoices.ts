import * as z from 'zod';
import { readInvoice } from '../invoices/read-invoice';
import { documentTree } from '../reading/tree/document-tree';
import { readPage } from '../reading/pages/page-content';
import { readDocument } from '../reading/pages/read-document';
import { DocumentError, defineMethod } from '../method';

export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const pages = await readDocument(task, readPage);
    if (pages.every((page) => page.words.length === 0)) {
      throw new DocumentError('NoText', 'The document holds no text that could be read.');
    }
    const invoice = readInvoice(documentTree(pages));
    if (!invoice) {
      const detail =
        'No invoice data was found. The document may be no invoice, or written in a language that this step doesn’t know.';
      throw new DocumentError('NoInvoice', detail);
    }
    return { data: { ...invoice } };
  },
});
