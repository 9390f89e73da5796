import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFContext, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { contentOf, drawnNames } from '../drawn-names';
import { withoutMatrix } from './form-matrix';
import { moveInlinePictures } from './inline-pictures';

const name = (text: string): PDFName => PDFName.of(text);
const MAX_DEPTH = 8;

/**
 * Gives a page its own copy of everything that it draws: what is blacked out in a logo or a stamp would be gone from
 * every page that shows the same one.
 */
export function ownContent({ context }: PDFDocument, page: PDFPage): void {
  const { node } = page;
  moveInlinePictures(page);
  ownResources(context, node, node.Resources(), contentOf(context, [node.Contents()]), 0);
  for (const entry of node.Annots()?.asArray() ?? []) {
    const annotation = context.lookup(entry);
    const looks = annotation instanceof PDFDict ? annotation.lookup(name('AP')) : undefined;
    if (annotation instanceof PDFDict && looks instanceof PDFDict) annotation.set(name('AP'), ownLooks(context, looks));
  }
}

/** Streams by name, or by name and state. */
function ownLooks(context: PDFContext, looks: PDFDict): PDFDict {
  const own = looks.clone(context);
  for (const [key] of looks.entries()) {
    const look = looks.lookup(key);
    if (look instanceof PDFRawStream) own.set(key, context.register(ownStream(context, look, undefined, 0)));
    else if (look instanceof PDFDict) own.set(key, ownLooks(context, look));
  }
  return own;
}

/** Only what `content` draws: each of many forms may name all that stand before it. */
function ownResources(
  context: PDFContext,
  holder: PDFDict,
  resources: PDFDict | undefined,
  content: string | undefined,
  depth: number,
): void {
  if (!resources || depth > MAX_DEPTH) return;
  const names = content === undefined ? undefined : new Set(Array.from(drawnNames(content).XObject, name));
  const own = resources.clone(context);
  const drawn = resources.lookup(name('XObject'));
  if (drawn instanceof PDFDict) {
    const copies = drawn.clone(context);
    for (const [key] of drawn.entries()) {
      const stream = drawn.lookup(key);
      if (names && !names.has(key)) copies.delete(key);
      else if (stream instanceof PDFRawStream) {
        copies.set(key, context.register(ownStream(context, stream, resources, depth)));
      }
    }
    own.set(name('XObject'), copies);
  }
  holder.set(name('Resources'), own);
}

/** A form without resources uses those around it. */
function ownStream(
  context: PDFContext,
  stream: PDFRawStream,
  around: PDFDict | undefined,
  depth: number,
): PDFRawStream {
  const copy = withoutMatrix(context, PDFRawStream.of(stream.dict.clone(context), stream.contents));
  if (copy.dict.get(name('Subtype')) === name('Image')) return copy;
  const resources = copy.dict.lookup(name('Resources'));
  const used = resources instanceof PDFDict ? resources : around;
  ownResources(context, copy.dict, used, contentOf(context, [copy]), depth + 1);
  return copy;
}
