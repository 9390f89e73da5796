import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { treeFigures } from '../pictures/figure-pictures';
import { documentTree } from '../reading/document-tree';
import { readPage } from '../reading/page-content';
import { readTwice } from '../reading/read-document';
import { placedPages } from '../word/placed-pages';
import { flowingSections } from '../word/test-print';
import { wordDocument } from '../word/word-document';
import { defineMethod } from './method';

/** How much of the time a print to see whether text may flow takes at most. */
const PRINT_SHARE = 0.3;

/** Makes a Word document with text that flows, but for pages where each text has its own place. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const document = await readTwice(task, readPage, async (contents, usePage) => {
      const tree = documentTree(contents);
      const sections = await flowingSections(tree, task.limitMs * PRINT_SHARE);
      const placed = await placedPages(tree, sections, usePage);
      const flowing = tree.pages.map((page, index) => (placed.has(index) ? undefined : page));
      return wordDocument(tree, sections, await treeFigures(flowing, usePage), placed);
    });
    const path = join(task.folder, 'document');
    await writeFile(path, document);
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.docx` }], several: false };
  },
});
