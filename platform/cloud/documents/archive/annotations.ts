import { PDFDict, PDFName, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { attachedFile, copyFile } from './attachments';
import { names } from './copier';
import type { Copier } from './copier';

const [CONTENT, WRITTEN, FREE_TEXT] = names('FS', 'DA', 'FreeText') as [PDFName, PDFName, PDFName];
const [SUBTYPE, LINK, NOTE, BOX, FILE] = names('Subtype', 'Link', 'Text', 'Square', 'FileAttachment') as [
  ...[PDFName, PDFName, PDFName, PDFName, PDFName],
];
/** Kinds of comments that every archive file may hold, and those that the first one doesn't know. */
const COMMENTS = [
  ...names('Text', 'FreeText', 'Line', 'Square', 'Circle', 'Highlight', 'Underline', 'Squiggly', 'StrikeOut'),
  ...names('Stamp', 'Ink', 'Popup'),
];
const LATER_COMMENTS = names('Polygon', 'PolyLine', 'Caret', 'FileAttachment');

const OF_LINKS = names('Type', 'Subtype', 'Rect', 'QuadPoints', 'Border', 'BS', 'H', 'C', 'Contents', 'Dest');
const OF_COMMENTS = [
  ...names('Type', 'Rect', 'Contents', 'RC', 'NM', 'M', 'T', 'Subj', 'CreationDate', 'Name', 'Open', 'RT', 'State'),
  ...names('StateModel', 'QuadPoints', 'InkList', 'L', 'LE', 'Vertices', 'BS', 'Border', 'C', 'IC', 'DA', 'Q'),
];
/** A comment's window, the comment of a window, and the comment that another one answers. */
const RELATIVES = names('Popup', 'Parent', 'IRT');

/** Flags that an archive file asks for: all of it is printed, and notes keep their size and stay upright. */
const PRINTED = 4;
const AS_NOTE = 4 + 8 + 16;

/**
 * Gives the pages the links and comments of their source. What a comment looks like has become part of the page, since
 * an archive file allows less in a comment; here remains where it is, and what it says.
 */
export function copyAnnotations(copier: Copier, conformance: string): void {
  const { document, source, places } = copier;
  const { context } = document;
  const found = source.getPages().flatMap(({ node }, page) =>
    (node.Annots()?.asArray() ?? []).flatMap((entry) => {
      const annotation = source.context.lookup(entry);
      const kind = annotation instanceof PDFDict ? kindOf(copier, annotation, conformance) : undefined;
      if (!(annotation instanceof PDFDict) || !kind) return [];
      // They refer to each other, so each has its place before any is copied.
      const ref = context.nextRef();
      places.set(entry, ref);
      return [{ page, annotation, kind, ref }];
    }),
  );
  const nothing = context.register(context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 1, 1] }));
  for (const { page, annotation, kind, ref } of found) {
    const copy = kind === LINK ? copier.withAction(annotation, OF_LINKS) : copyComment(copier, annotation, kind);
    copy.set(PDFName.of('F'), PDFNumber.of(kind === NOTE ? AS_NOTE : PRINTED));
    if (kind !== LINK) copy.set(PDFName.of('AP'), context.obj({ N: nothing }));
    context.assign(ref, copy);
    document.getPage(page).node.addAnnot(ref);
  }
}

/** What it becomes; form fields and the like remain as a part of the page alone. */
function kindOf({ source }: Copier, annotation: PDFDict, conformance: string): PDFName | undefined {
  const kind = annotation.lookup(SUBTYPE) as PDFName;
  if (kind === LINK || COMMENTS.includes(kind)) return kind;
  if (!LATER_COMMENTS.includes(kind)) return undefined;
  return conformance === '1b' || (kind === FILE && !attachedFile(source, annotation.get(CONTENT))) ? BOX : kind;
}

function copyComment(copier: Copier, comment: PDFDict, kind: PDFName): PDFDict {
  const copy = copier.copyOf(comment, OF_COMMENTS);
  copy.set(SUBTYPE, kind);
  // Every text on the page has to say how it is written.
  if (kind === FREE_TEXT && !copy.has(WRITTEN)) copy.set(WRITTEN, PDFString.of('0 g'));
  for (const key of RELATIVES) {
    const relative = copier.places.get(comment.get(key) as never);
    if (relative) copy.set(key, relative);
  }
  const entry = comment.get(CONTENT);
  const file = kind === FILE && attachedFile(copier.source, entry);
  if (entry && file) copy.set(CONTENT, copyFile(copier, entry, file));
  return copy;
}
