import { PDFArray, PDFName, PDFRawStream, drawObject } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { openForEditing, saveEdited } from '../editing';
import { shrinkDrawnLetters } from './drawn-letters';

const name = (text: string): PDFName => PDFName.of(text);
const AREAS = ['CropBox', 'BleedBox', 'TrimBox', 'ArtBox'].map(name);
const [MEDIA_BOX, ROTATE, UNIT] = ['MediaBox', 'Rotate', 'UserUnit'].map(name) as [PDFName, PDFName, PDFName];
const FRAME = [MEDIA_BOX, ROTATE, UNIT, ...AREAS];

/**
 * Ghostscript turns, moves and enlarges what a page shows until it needs no turning any more, so that nothing lies where
 * it was found before. It gets pages that leave it nothing to do.
 */
export async function withPlainPages(bytes: Buffer): Promise<Buffer> {
  const document = await openForEditing(bytes);
  for (const { node } of document.getPages()) {
    const whole = node.getInheritableAttribute(MEDIA_BOX);
    for (const key of [UNIT, ...AREAS]) node.delete(key);
    node.set(ROTATE, document.context.obj(0));
    // Without a crop box of its own, a page would take the one that all pages share.
    if (whole) node.set(name('CropBox'), whole);
  }
  shrinkDrawnLetters(document);
  return saveEdited(document);
}

/** Gives the pages the size, place and turn that they have in `source`. */
export function restoreFrames(document: PDFDocument, source: PDFDocument): void {
  source.getPages().forEach((before, index) => {
    const page = document.getPage(index);
    const { x, y } = before.getMediaBox();
    if (x !== 0 || y !== 0) move(page, x, y);
    for (const key of FRAME) {
      const value = source.context.lookup(before.node.getInheritableAttribute(key));
      page.node.delete(key);
      if (value instanceof PDFArray) {
        const sides = Array.from({ length: value.size() }, (_, side) => value.lookup(side) ?? 0);
        page.node.set(key, document.context.obj(sides));
      } else if (value) page.node.set(key, value);
    }
  });
}

/** Moves the page's content as a form, since patterns and gradients wouldn't move otherwise. */
function move(page: PDFPage, x: number, y: number): void {
  const { node } = page;
  const { context } = page.doc;
  const content = node.Contents();
  if (!(content instanceof PDFRawStream)) return;
  const { width, height } = page.getMediaBox();
  const entries = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, width, height], Matrix: [1, 0, 0, 1, x, y] };
  const dict = content.dict.clone(context);
  for (const [key, value] of context.obj(entries).entries()) dict.set(key, value);
  const resources = node.Resources();
  if (resources) dict.set(name('Resources'), resources);
  const form = context.register(PDFRawStream.of(dict, content.contents));
  node.set(name('Resources'), context.obj({ XObject: { Moved: form } }));
  node.set(name('Contents'), context.register(context.contentStream([drawObject('Moved')])));
}
