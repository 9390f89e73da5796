import { createHash } from 'node:crypto';
import { PDFArray, PDFDict, PDFRawStream, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';

/** Equal fonts only become one after their equal parts have, so it takes several rounds. */
const ROUNDS = 3;

/** Merged documents bring the same logo and the same fonts many times; afterwards one of each is used. */
export function joinDuplicates({ context }: PDFDocument): void {
  for (let round = 0; round < ROUNDS; round += 1) {
    const first = new Map<string, PDFRef>();
    const same = new Map<PDFRef, PDFRef>();
    for (const [ref, object] of context.enumerateIndirectObjects()) {
      if (!(object instanceof PDFRawStream)) continue;
      const hash = createHash('sha256').update(object.dict.toString()).update(object.contents).digest('base64');
      const earlier = first.get(hash);
      if (earlier) same.set(ref, earlier);
      else first.set(hash, ref);
    }
    if (same.size === 0) return;
    for (const [ref, object] of context.enumerateIndirectObjects()) {
      if (same.has(ref)) context.delete(ref);
      else redirect(object, same);
    }
  }
}

function redirect(object: PDFObject, same: Map<PDFRef, PDFRef>): void {
  if (object instanceof PDFStream) redirect(object.dict, same);
  else if (object instanceof PDFDict) {
    for (const [key, value] of object.entries()) {
      const other = value instanceof PDFRef && same.get(value);
      if (other) object.set(key, other);
      else redirect(value, same);
    }
  } else if (object instanceof PDFArray) {
    object.asArray().forEach((value, index) => {
      const other = value instanceof PDFRef && same.get(value);
      if (other) object.set(index, other);
      else redirect(value, same);
    });
  }
}
