/*
 * Checks the page sizes read from small handmade PDFs and from fixtures, both as stated in the
 * file and as shown by a viewer. The handmade files have no cross-reference table, so their
 * objects must be found without one.
 */
import { deflateSync } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { fixture, pictures } from '../fixtures/judges';
import { readPageSizes, readShownSizes } from './page-sizes';

describe('readPageSizes', () => {
  it('finds boxes that are inherited, stated elsewhere or packed away', () => {
    // Each pair in front is an object's number and its offset after the first 14 characters. The
    // padding makes them true: 14 + 60 = 74 for the box, and 74 + 30 = 104 = 14 + 90 for object 5.
    const packed =
      '3 0 4 60 5 90 <</Type/Page/Parent 2 0 R/MediaBox 4 0 R>>'.padEnd(74) + '[10 20 110 320]'.padEnd(30) + '7';
    const data = deflateSync(Buffer.from(packed));
    const pdf = [
      '%PDF-1.5',
      '1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj',
      '2 0 obj <</Type/Pages/Count 2/Kids[3 0 R 6 0 R]/MediaBox[0 0 595 842]>> endobj',
      '6 0 obj <</Type/Page/Parent 2 0 R>> endobj',
      `7 0 obj <</Type/ObjStm/N 3/First 14/Filter/FlateDecode/Length ${data.length}>> stream\n${data.toString('latin1')}\nendstream endobj`,
      'trailer <</Root 1 0 R>>',
    ];
    // The first box runs from 10 to 110 and from 20 to 320, hence 100 by 300; the second page
    // inherits its box from object 2.
    expect(readPageSizes(Buffer.from(pdf.join('\n'), 'latin1'))).toEqual([
      { width: 100, height: 300 },
      { width: 595, height: 842 },
    ]);
  });

  it('gives them as they are before a turn, also of a file that opens without its password', () => {
    const tall = { width: 595.2756, height: 841.8898 };
    expect(readPageSizes(fixture('rot.pdf'))).toEqual(Array(6).fill(tall));
    expect(readPageSizes(fixture('enc256-ownonly.pdf'))).toEqual([tall, tall]);
  });

  it('gives them as a viewer shows the pages, if asked to', () => {
    const drawn = pictures(fixture('rot.pdf')).map(({ width, height }) => [width, height]);
    const shown = readShownSizes(fixture('rot.pdf'));
    // Pictures have whole pixels, so a width of 595.2756 counts as 596.
    expect(shown.map(({ width, height }) => [Math.ceil(width), Math.ceil(height)])).toEqual(drawn);
  });

  it.each<[string, string[]]>([
    ['has no size', ['3 0 obj <</Type/Page/Parent 2 0 R>> endobj']],
    ['has an empty one', ['3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[10 10 10 10]>> endobj']],
    ['is lost', []],
  ])('gives nothing, and no guess, where a page %s', (_, page) => {
    const pdf = [
      '%PDF-1.5',
      '1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj',
      '2 0 obj <</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>> endobj',
      '4 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>> endobj',
      ...page,
      'trailer <</Root 1 0 R>>',
    ];
    // Object 4 has a good size in each case, yet the list is empty: a shorter one would no longer
    // show which size belongs to which page.
    expect(readPageSizes(Buffer.from(pdf.join('\n'), 'latin1'))).toEqual([]);
  });

  it('gives nothing for what is no PDF or needs a password', () => {
    expect(readPageSizes(Buffer.from('hello'))).toEqual([]);
    expect(readPageSizes(fixture('enc256.pdf'))).toEqual([]);
  });
});
