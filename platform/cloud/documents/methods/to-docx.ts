import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import * as z from 'zod';
import { readPage } from '../reading/page-content';
import { readDocument } from '../reading/read-document';
import { figurePictures } from '../pictures/figure-pictures';
import { wordDocument } from '../word/word-document';
import { defineMethod } from './method';

/** Makes a Word document with text that flows. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const pages = await readDocument(task, async (page) => {
      const content = readPage(page);
      return { content, figures: await figurePictures(page, content.upright, content.figures) };
    });
    const path = join(task.folder, 'document');
    await writeFile(path, await wordDocument(pages));
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.docx` }], several: false };
  },
});
