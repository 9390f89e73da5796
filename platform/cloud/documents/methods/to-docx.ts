import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { treeFigures } from '../pictures/figure-pictures';
import { documentTree } from '../reading/document-tree';
import { readPage } from '../reading/page-content';
import { readTwice } from '../reading/read-document';
import { wordDocument } from '../word/word-document';
import { defineMethod } from './method';

/** Makes a Word document with text that flows. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const document = await readTwice(task, readPage, async (contents, usePage) => {
      const tree = documentTree(contents);
      return wordDocument(tree, await treeFigures(tree.pages, usePage));
    });
    const path = join(task.folder, 'document');
    await writeFile(path, document);
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.docx` }], several: false };
  },
});
