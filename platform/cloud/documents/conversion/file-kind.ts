import { extname } from 'node:path';
import { DocumentError } from '../method';
import { roughText } from './text-encoding';

type FileKind = 'office' | 'picture' | 'svg' | 'html' | 'xml' | 'csv' | 'text' | 'eps';

/** Files that begin with these bytes are of this kind, whatever they are called. */
const SIGNATURES: readonly (readonly [FileKind, string])[] = [
  ['office', 'PK\x03\x04'],
  ['office', '\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1'],
  ['office', '{\\rtf'],
  // Excel 3 and 4, and Word 2, which had no container yet.
  ['office', '\x09\x02\x06\0'],
  ['office', '\x09\x04\x06\0'],
  ['office', '\xDB\xA5\x2D\0'],
  ['picture', '\x89PNG\r\n'],
  ['picture', '\xFF\xD8\xFF'],
  ['picture', 'GIF8'],
  ['picture', 'II*\0'],
  ['picture', 'MM\0*'],
  ['picture', 'II+\0'],
  ['picture', 'MM\0+'],
  ['eps', '%!PS'],
  ['eps', '\xC5\xD0\xD3\xC6'],
];
/** Text files show only by the end of their names what they are; Word and Excel open text under their old endings. */
const TEXTS: Readonly<Record<string, FileKind>> = {
  '.doc': 'text',
  '.xls': 'csv',
  '.svg': 'svg',
  '.html': 'html',
  '.htm': 'html',
  '.xml': 'xml',
  '.csv': 'csv',
  '.eps': 'eps',
  '.txt': 'text',
};

/** How Excel and Word of 2003 begin their documents when they write them as text. */
const OFFICE_XML = /<(?:\w+:)?(?:Workbook|wordDocument)\s/;

export function kindOf(name: string, bytes: Uint8Array): FileKind {
  const start = Buffer.from(bytes.subarray(0, 16)).toString('latin1');
  const bySignature = SIGNATURES.find(([, signature]) => start.startsWith(signature))?.[0];
  if (bySignature) return bySignature;
  const byName = TEXTS[extname(name).toLowerCase()];
  if (byName && isText(bytes)) return kindOfMarkup(name, roughText(bytes.subarray(0, 4096))) ?? byName;
  if (start.startsWith('%PDF')) throw new DocumentError('UnsupportedFile', `“${name}” is a PDF already.`);
  throw new DocumentError('UnsupportedFile', `“${name}” is damaged, or not of the kind that its name says.`);
}

/** Databases and web pages often write a table or a letter as markup, and give it the old ending of Excel or Word. */
function kindOfMarkup(name: string, start: string): FileKind | undefined {
  const isOldName = /\.(?:doc|xls)$/i.test(name);
  if (isOldName && /^Content-Type: multipart\/related/im.test(start)) {
    const detail = `“${name}” is a web archive. Open it in Word or Excel, and save it as a document of this kind.`;
    throw new DocumentError('UnsupportedFile', detail);
  }
  if (OFFICE_XML.test(start)) return 'office';
  return (isOldName ? /^\s*</ : /^\s*(?:<!doctype html|<html|<table)/i).test(start) ? 'html' : undefined;
}

/** Binary files have zeros near their beginning; so has UTF-16 text, which is known by its byte order mark. */
const isText = (bytes: Uint8Array): boolean =>
  (bytes[0] === 0xff && bytes[1] === 0xfe) ||
  (bytes[0] === 0xfe && bytes[1] === 0xff) ||
  !bytes.subarray(0, 4096).includes(0);
