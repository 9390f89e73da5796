import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PDFName } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { openForEditing, saveEdited } from '../editing';
import { defineMethod } from './method';

const filled = z.string().min(1).optional();

export const method = defineMethod({
  params: z.strictObject({ title: filled, author: filled, subject: filled, keywords: filled }),
  async run({ files: [file], params: { title, author, subject, keywords }, folder }) {
    if (!file) throw new Error('There is no document.');
    const document = await openForEditing(await readFile(file.path));
    if (title) document.setTitle(title);
    if (author) document.setAuthor(author);
    if (subject) document.setSubject(subject);
    if (keywords) document.setKeywords([keywords]);
    document.setModificationDate(new Date());
    // Viewers prefer this second record of the same properties, which would still say the old ones.
    document.catalog.delete(PDFName.of('Metadata'));

    const path = join(folder, 'with-properties');
    await writeFile(path, await saveEdited(document));
    return { files: [{ path, name: file.name }], several: false };
  },
});
