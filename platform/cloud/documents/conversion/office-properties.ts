import { readFile } from 'node:fs/promises';
import { escaped, withoutControls } from '../markup-text';
import type { MethodTask } from '../method';
import { withDocument } from '../pdfium';

/** What a document says of itself, by the words that Office files have for it; "" for nothing. */
export type OfficeProperties = Readonly<Record<'title' | 'creator' | 'subject' | 'keywords', string>>;

/** Those of the uploaded document, for the Office file that is made of it. */
export async function officeProperties({
  files: [file],
}: Pick<MethodTask<unknown>, 'files'>): Promise<OfficeProperties> {
  if (!file) throw new Error('There is no document.');
  return withDocument(await readFile(file.path), (document) => {
    const text = (key: string): string => withoutControls(document.property(key));
    return { title: text('Title'), creator: text('Author'), subject: text('Subject'), keywords: text('Keywords') };
  });
}

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const NAMESPACES = `xmlns:cp="${PACKAGE}/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/"`;

/** The file that holds them, and how the others name it. */
export const PROPERTIES = {
  path: 'docProps/core.xml',
  relation: `<Relationship Id="properties" Type="${PACKAGE}/relationships/metadata/core-properties" Target="docProps/core.xml"/>`,
  contentType:
    '<Override PartName="/docProps/core.xml" ContentType="application/vnd.openxmlformats-package.core-properties+xml"/>',
  write: ({ title, creator, subject, keywords }: OfficeProperties): string =>
    `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<cp:coreProperties ${NAMESPACES}>` +
    `<dc:title>${escaped(title)}</dc:title><dc:subject>${escaped(subject)}</dc:subject>` +
    `<dc:creator>${escaped(creator)}</dc:creator><cp:keywords>${escaped(keywords)}</cp:keywords></cp:coreProperties>`,
} as const;
