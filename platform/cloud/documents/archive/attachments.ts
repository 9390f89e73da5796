/*
 * Decides whether a PDF's attached files may stay in an archive file, and carries them over. The
 * check goes through the tree of names, the catalog's AF list and the pages' comments, and throws
 * when the conformance forbids a file. Copying takes the tree and the list here, while a comment's
 * file comes in through `copyFile`. The copier's `places` joins both ways: a file copied once is
 * found there again under the same entry, so it is embedded once, whichever comes first.
 */
import { PDFArray, PDFDict, PDFHexString, PDFName, PDFRawStream, PDFString, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { openForEditing } from '../editing';
import { DocumentError } from '../method';
import { orderNames } from '../redaction/name-trees';
import { dictIn, names, namesIn } from './copier';
import type { Copier } from './copier';
import { archivePartOf, pdfDate } from './properties';

const name = (text: string): PDFName => PDFName.of(text);
const TREE = 'EmbeddedFiles';
/** Where a file's content may stand, for one system or for all. */
const CONTENTS = names('F', 'UF', 'Unix', 'Mac', 'DOS');

interface AttachedFile {
  description: PDFDict;
  content: PDFRawStream;
}

/** The file that the document brings along; an entry may also name one that lies elsewhere. */
export function attachedFile({ context }: PDFDocument, entry: PDFObject | undefined): AttachedFile | undefined {
  const description = context.lookup(entry);
  const contents = description instanceof PDFDict ? dictIn(description, 'EF') : undefined;
  // The first key that leads to a stream wins, in the order of CONTENTS; an entry without any
  // yields undefined and counts as no attachment.
  const content = CONTENTS.map((key) => contents?.lookup(key)).find((each) => each instanceof PDFRawStream);
  return content && { description: description as PDFDict, content };
}

/** An archive file of the second kind may only hold others of its kind, one of the first kind none. */
export async function checkAttachments(document: PDFDocument, conformance: string): Promise<void> {
  if (conformance === '3b') return;
  const forbidden: string[] = [];
  for (const { description, content } of filesOf(document)) {
    // For 1b the content isn't even opened, since no file is allowed there.
    if (conformance === '1b' || !(await isArchive(content))) forbidden.push(nameOf(description));
  }
  const [first, ...others] = forbidden;
  if (first === undefined) return;
  // One forbidden file “a.txt” gives “The file “a.txt” is”, three give “3 files, such as “a.txt”,
  // are”.
  const [files, them] =
    others.length === 0
      ? [`The file “${first}” is`, 'it']
      : [`${forbidden.length} files, such as “${first}”, are`, 'them'];
  const problem = `${files} attached to the document, and PDF/A-${conformance} can’t hold ${them}.`;
  throw new DocumentError('AttachmentsNotAllowed', `${problem} Choose PDF/A-3b, which keeps attached files.`);
}

function filesOf(document: PDFDocument): AttachedFile[] {
  const comments = document.getPages().flatMap(({ node }) => node.Annots()?.asArray() ?? []);
  const attached = comments.map((entry) => {
    const comment = document.context.lookup(entry);
    return comment instanceof PDFDict ? comment.get(name('FS')) : undefined;
  });
  // The same reference may stand in the tree, the list and a comment. The set keeps it once, so
  // the number in the message is that of files, not of mentions.
  return [...new Set([...entriesIn(document), ...attached])].flatMap((entry) => attachedFile(document, entry) ?? []);
}

/** The files of the document itself; some programs only say that they belong to it, and not what they are called. */
function entriesIn(document: PDFDocument): PDFObject[] {
  const associated = document.catalog.lookup(name('AF'));
  const others = associated instanceof PDFArray ? associated.asArray() : [];
  return [...new Set([...namesIn(document, TREE).map(({ value }) => value), ...others])];
}

async function isArchive(content: PDFRawStream): Promise<boolean> {
  try {
    const part = archivePartOf(await openForEditing(decodePDFRawStream(content).decode()));
    return part === 1 || part === 2;
  } catch {
    // What can't be decoded or opened as a PDF, such as a text file, is no archive; the error must
    // not end the check.
    return false;
  }
}

function nameOf(description: PDFDict): string {
  const shown = ['UF', 'F'].map((key) => description.lookup(name(key)));
  const text = shown.find((each) => each instanceof PDFString || each instanceof PDFHexString);
  // An empty name falls back as well, which `??` would let through.
  return text?.decodeText() || 'attachment';
}

/** Attaches the source's files to the document. */
export function copyAttachments(copier: Copier): void {
  const { document, source } = copier;
  // Files keep the key they had in the source's tree; those that only the AF list mentions have
  // none and are filed under their shown name below.
  const keys = new Map(namesIn(source, TREE).map(({ key, value }) => [value, copier.copy(key)]));
  const files = entriesIn(source).flatMap((entry) => {
    const file = attachedFile(source, entry);
    if (!file) return [];
    return [
      [keys.get(entry) ?? PDFHexString.fromText(nameOf(file.description)), copyFile(copier, entry, file)] as const,
    ];
  });
  copier.addNames(TREE, files);
  // `addNames` keeps the order it is given, and files from the AF list come after those of the
  // tree, whereas readers search a tree of names by sorted keys.
  orderNames(document);
}

/** With all that an archive file has to say of it. */
export function copyFile(copier: Copier, entry: PDFObject, { description, content }: AttachedFile): PDFRef {
  const { places, document } = copier;
  const { catalog, context } = document;
  const place = places.get(entry);
  // Returning here also keeps the file from being added to the AF list twice.
  if (place) return place;

  const type = content.dict.lookup(name('Subtype'));
  const known = dictIn(content.dict, 'Params');
  const params = known ? copier.copyOf(known, known.keys()) : context.obj({});
  if (!params.has(name('ModDate'))) params.set(name('ModDate'), pdfDate(new Date()));
  const bytes = decodePDFRawStream(content).decode();
  // Set after copying, so that the length of the decoded bytes replaces whatever size the source
  // claimed.
  params.set(name('Size'), context.obj(bytes.length));
  const stream = context.flateStream(bytes, { Type: 'EmbeddedFile' });
  stream.dict.set(name('Subtype'), type instanceof PDFName ? type : name('application/octet-stream'));
  stream.dict.set(name('Params'), params);

  const copy = copier.copyOf(description, names('Desc', 'AFRelationship'));
  const shownName = PDFHexString.fromText(nameOf(description));
  const contents = context.register(stream);
  copy.set(name('Type'), name('Filespec'));
  for (const key of names('F', 'UF')) copy.set(key, shownName);
  // Both keys point to one stream, so the bytes are stored once.
  copy.set(name('EF'), context.obj({ F: contents, UF: contents }));
  if (!copy.has(name('AFRelationship'))) copy.set(name('AFRelationship'), name('Unspecified'));
  const ref = context.register(copy);
  // From here on, a comment or a tree entry that refers to the same file gets this copy.
  places.set(entry, ref);

  const files = catalog.lookup(name('AF'));
  if (files instanceof PDFArray) files.push(ref);
  else catalog.set(name('AF'), context.obj([ref]));
  return ref;
}
