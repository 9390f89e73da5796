/*
 * Reads every page of the documents behind the chosen conversion and reading cases, builds one
 * tree from them and expects withoutOwner to find nothing on any page.
 */
import { expect, it } from 'vitest';
import { PdfDocument } from '../pdfium';
import { CONVERSION_CASES } from './conversion-cases';
import type { MethodCase } from './method-cases';
import { READING_CASES } from './reading-cases';
import { documentTree } from '../reading/tree/document-tree';
import { withoutOwner } from './owners';
import { readPage } from '../reading/pages/page-content';

const isRead = ({ method, refusal }: MethodCase): boolean =>
  !refusal && ['to-docx', 'to-xlsx', 'tables', 'invoices'].includes(method);

it.for([...CONVERSION_CASES, ...READING_CASES].filter(isRead))(
  'every word and picture has one owner where “$name”',
  { timeout: 60_000 },
  async (entry) => {
    const document = PdfDocument.open(await entry.document());
    const pages = Array.from({ length: document.pageCount }, (_, index) => document.page(index, readPage));
    // Array.from has read all pages by now, and the tree is built from these results alone.
    document.close();
    expect(documentTree(pages).pages.flatMap(withoutOwner)).toEqual([]);
  },
);
