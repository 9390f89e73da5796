/*
 * Writes up to four information entries into a copy of a PDF; the source file is only read. The
 * parameters get the PDF's own capitalised keys on their way to changeProperties.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { changeProperties } from '../archive/properties';
import { openForEditing, saveEdited } from '../editing';
import { defineMethod } from '../method';

/**
 * May be left out, but an empty string is refused; spaces alone pass, as nothing is trimmed.
 */
const filled = z.string().min(1).optional();

export const method = defineMethod({
  params: z.strictObject({ title: filled, author: filled, subject: filled, keywords: filled }),
  async run({ files: [file], params: { title, author, subject, keywords }, folder }) {
    if (!file) throw new Error('There is no document.');
    const document = await openForEditing(await readFile(file.path), { keepsSignatures: true });
    changeProperties(document, { Title: title, Author: author, Subject: subject, Keywords: keywords });
    const path = join(folder, 'with-properties');
    await writeFile(path, await saveEdited(document));
    return { files: [{ path, name: file.name }], several: false };
  },
});
