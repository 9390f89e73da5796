import { PDFArray, PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { contentOf } from '../drawn-names';
import { dictIn } from './copier';

const name = (text: string): PDFName => PDFName.of(text);
/** A letter is about so many units high; most fonts have 1000. */
const UNITS = 100;
/** The room that a letter takes, which stands before its drawing. */
const ROOM = /^\s*((?:[-+.\d]+\s+){2,6})(d[01])\b/;

/**
 * Some programs draw letters instead of bringing their font. In a file of the first kind, Ghostscript writes drawings of
 * more than 327 units several times too large.
 */
export function shrinkDrawnLetters({ context }: PDFDocument): void {
  for (const [, font] of context.enumerateIndirectObjects()) {
    const drawings = font instanceof PDFDict ? dictIn(font, 'CharProcs') : undefined;
    if (!(font instanceof PDFDict) || !drawings) continue;
    const [matrix, frame, widths] = ['FontMatrix', 'FontBBox', 'Widths'].map((key) =>
      numbersIn(font.lookup(name(key))),
    );
    const scale = 1 / (UNITS * Math.max(...(matrix ?? []).slice(0, 4).map(Math.abs)));
    if (!matrix || !frame || !widths || !(scale > 1)) continue;
    const smaller = drawings.keys().flatMap((key) => {
      const content = contentOf(context, [drawings.get(key)]) ?? '';
      const [start, room = '', kind = ''] = ROOM.exec(content) ?? [];
      if (start === undefined) return [];
      const sides = room
        .trim()
        .split(/\s+/)
        .map((side) => Number(side) / scale);
      const drawing = `${sides.join(' ')} ${kind} ${1 / scale} 0 0 ${1 / scale} 0 0 cm${content.slice(start.length)}`;
      return [[key.decodeText(), context.register(context.flateStream(Buffer.from(drawing, 'latin1')))] as const];
    });
    if (smaller.length < drawings.keys().length) continue;
    font.set(name('CharProcs'), context.obj(Object.fromEntries(smaller)));
    font.set(name('FontMatrix'), context.obj(matrix.map((side, at) => (at < 4 ? side * scale : side))));
    font.set(name('FontBBox'), context.obj(frame.map((side) => side / scale)));
    font.set(name('Widths'), context.obj(widths.map((width) => width / scale)));
  }
}

function numbersIn(list: PDFObject | undefined): number[] | undefined {
  if (!(list instanceof PDFArray)) return undefined;
  return Array.from({ length: list.size() }, (_, at) => {
    const number = list.lookup(at);
    return number instanceof PDFNumber ? number.asNumber() : 0;
  });
}
