/*
 * Checks that damaged files either open with their content or are refused with an error of the
 * library. Sound samples and small handmade files are cut or altered in memory, opened through
 * `Document` or `openPdf`, and in many cases saved again to compare the result with the sound
 * content. Further cases cover protected files, data whose last byte looks like a line end, and
 * hostile input that must stay within limits of unpacked data and processor time.
 */
import { deflateSync } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { DAMAGES } from '../../fixtures/damage';
import { HOSTILE } from '../../fixtures/hostile';
import { faults, fixture, startEngine, text, textThatQpdfSaves, unpacked } from '../../fixtures/judges';
import { pdf } from '../../fixtures/small-pdf';
import { Document } from '../document';
import { readPages } from '../pages/page-tree';
import { PasswordType } from '../surface';
import { openPdf } from './open';
import { DamagedError, PdfError, Stream } from './types';

const SAMPLES = ['form.pdf', 'hier.pdf', 'rot.pdf'];

describe('damaged files', () => {
  it('open whole more often than with qpdf, and never with less than they had', () => {
    const opened = { here: 0, qpdf: 0 };
    const refused: string[] = [];
    for (const sample of SAMPLES) {
      const before = text(fixture(sample));
      for (const [kind, damage] of Object.entries(DAMAGES)) {
        const damaged = damage(fixture(sample));
        if (textThatQpdfSaves(damaged) === before) opened.qpdf++;
        try {
          const saved = new Document(damaged).save();
          expect(faults(saved)).toBe('');
          // The sample and the kind of damage are compared too, only so that a failure message
          // names them.
          expect([sample, kind, text(saved)]).toEqual([sample, kind, before]);
          opened.here++;
        } catch (error) {
          // A failed expectation from the `try` block also lands here; it is no `PdfError`, so it
          // is thrown on and not counted as a refusal.
          if (!(error instanceof PdfError)) throw error;
          expect(error.reason).toBe('damaged-file');
          refused.push(kind);
        }
      }
    }
    // A refusal is accepted only where a large part of the file is gone, such as `half is
    // missing`; any other kind left in this list fails the test.
    expect(refused.filter((kind) => !/^(half|the last (tenth|third)) is (missing|empty)$/.test(kind))).toEqual([]);
    expect(opened.here).toBeGreaterThan(opened.qpdf);
  });

  it('are refused wherever the end of something that a page shows was cut off', () => {
    for (const sample of SAMPLES) {
      const pdf = fixture(sample);
      const before = text(pdf);
      const table = pdf.lastIndexOf('\nxref');
      // Cuts the file off behind the last object, and within its last word, data, dictionary and header.
      for (const missing of [0, 3, 12, 30, 150, 400]) {
        const cut = pdf.subarray(0, table - missing);
        // Starts out equal, so a refusal passes the comparison below, while a file that opens with
        // less text fails it.
        let after = before;
        try {
          after = text(new Document(cut).save());
        } catch (error) {
          expect(error).toMatchObject({ reason: 'damaged-file' });
        }
        expect([sample, missing, after]).toEqual([sample, missing, before]);
      }
    }
  });
});

describe('a file whose newest version was cut off', () => {
  const page = (width: number, rest = ''): string =>
    `3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} 300]${rest}>>\nendobj\n`;
  // Object 3, the only page, is left out here, so it can come only from what `withEnd` appends.
  const before = pdf({ 1: '<</Type/Catalog/Pages 2 0 R>>', 2: '<</Type/Pages/Count 1/Kids[3 0 R]>>' });
  const withEnd = (end: string): Document => new Document(Buffer.concat([before, Buffer.from(end)]));

  it('gives what viewers show: all that is there of the newest', () => {
    // Both versions of object 3 are complete and only the table after them is cut off. `repair`
    // records headers in file order, so the later one, with width 200, replaces the one with 100.
    expect(unpacked(withEnd(`${page(100)}${page(200)}xref\n3 1`).save())).toContain('200');
  });

  it.each([
    ['in a page', page(200, '/Contents 4 0 R').slice(0, -20)],
    ['before what a page shows', page(200, '/Contents 4 0 R')],
  ])('is refused when it ends %s', (_, end) => {
    // The sound older page comes first, so this also shows that the file isn't quietly opened with
    // that version.
    expect(() => withEnd(page(100) + end)).toThrow(DamagedError);
  });
});

describe('a file with a small damage', () => {
  // As latin1, each byte becomes one character, so positions in the string are positions in the
  // file and the bytes survive the way back.
  const pdf = fixture('form.pdf').toString('latin1');

  it('keeps its pages, whichever row of its table is wrong', () => {
    const rows = [...pdf.matchAll(/^\d{10} \d{5} n/gm)];
    expect(rows.length).toBeGreaterThan(50);
    for (const { 0: row, index } of rows) {
      // `f` marks an object in use as free, while `?` makes the row invalid.
      for (const kind of ['f', '?']) {
        const damaged = `${pdf.slice(0, index)}${row.slice(0, -1)}${kind}${pdf.slice(index + row.length)}`;
        expect(new Document(Buffer.from(damaged, 'latin1')).getPageCount()).toBe(2);
      }
    }
  });

  it('loses nothing behind a stream whose end is gone', () => {
    // A `Length` of 1 no longer leads to the end of the data, so that end has to be found by
    // searching for `endstream`.
    const damaged = pdf.replace(/startxref[^]*/, '').replace(/\/Length \d+/g, '/Length 1');
    const ends = [...damaged.matchAll(/endstream\s+endobj/g)];
    const numbers = [...pdf.matchAll(/^(\d+) 0 obj/gm)].map(([, num]) => Number(num));
    // Guards against a loop that checks nothing because the pattern no longer matches the sample.
    expect(ends.length).toBeGreaterThan(10);
    for (const { 0: end, index } of ends) {
      const bytes = Buffer.from(`${damaged.slice(0, index)}${damaged.slice(index + end.length)}`, 'latin1');
      const file = openPdf(bytes);
      expect(numbers.filter((num) => !file.has(num))).toEqual([]);
    }
  });
});

it('finds the end of packed data that ends like a line', () => {
  let drawing = '';
  let packed = Buffer.alloc(0);
  // The last byte of packed data belongs to its checksum and changes with the drawing, so widths
  // are tried until it is 10, a line feed. Taking that byte for the line end before `endstream`
  // would cut the checksum short.
  for (let width = 0; packed.at(-1) !== 10; width++) {
    drawing = `0 0 ${width} 9 re f`;
    packed = deflateSync(drawing);
  }
  const damaged = [
    '%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj 2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj',
    '3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R>> endobj',
    `4 0 obj <</Length 1/Filter/FlateDecode>>\nstream\n${packed.toString('latin1')}\nendstream endobj`,
    'trailer <</Root 1 0 R>>',
  ];
  const saved = new Document(Buffer.from(damaged.join('\n'), 'latin1')).save();
  expect(unpacked(saved)).toContain(drawing);
});

it('restores the line ends of a long page', () => {
  // Each line has 15 bytes, so `Length` states 450,000, but 420,000 are left once the carriage
  // returns are gone. The 30,000 missing bytes match the 30,000 line ends, which leaves a single
  // way to put them back.
  const lines = '0 0 m 9 9 l S\r\n'.repeat(30_000);
  const sound = [
    '%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj 2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj',
    '3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R>> endobj',
    `4 0 obj <</Length ${lines.length}>>\nstream\n${lines}\nendstream endobj trailer <</Root 1 0 R>>`,
  ];
  const saved = new Document(Buffer.from(sound.join('\n').replaceAll('\r\n', '\n'))).save();
  expect(Buffer.from(saved).includes(lines)).toBe(true);
});

describe('a damaged file that is protected', () => {
  it('still opens with its password alone, and never as noise', () => {
    // The new name is as long as the old one, so nothing moves. `findObjects` then no longer
    // recognizes the protection, and without a trailer nothing else leads to it.
    const withoutKey = fixture('enc256.pdf').toString('latin1').replace('/Standard', '/Sstandar');
    expect(() => new Document(Buffer.from(withoutKey.replaceAll('trailer', ''), 'latin1'))).toThrow('damaged');
    const cut = fixture('enc256.pdf').subarray(0, -100);
    expect(() => new Document(cut)).toThrow('Password required');
    const document = new Document(cut, 'owner');
    document.removePassword(PasswordType.User);
    document.removePassword(PasswordType.Owner);
    expect(text(document.save())).toContain('Form page 1');
  });
});

it('finds the end of protected data that ends like a line', () => {
  let damaged = '';
  // Saves again until some protected data happens to end in a carriage return, which together with
  // the following line feed looks like one line end. The limit keeps the loop finite, and the
  // check after it reports when no such file came up.
  for (let tries = 0; tries < 5_000 && !damaged.includes('\r\nendstream'); tries++) {
    const document = new Document(fixture('rot.pdf'));
    document.addPassword(PasswordType.Owner, 'owner');
    damaged = Buffer.from(document.save())
      .toString('latin1')
      .replace(/\/Length \d+/g, '/Length 1');
  }
  expect(damaged.includes('\r\nendstream')).toBe(true);
  const document = new Document(Buffer.from(damaged, 'latin1'), 'owner');
  document.removePassword(PasswordType.Owner);
  const saved = document.save();
  expect(faults(saved)).toBe('');
  expect(text(saved)).toBe(text(fixture('rot.pdf')));
});

describe('hostile files', () => {
  it('unpack no page once the whole document has had its share', () => {
    const file = openPdf(fixture('form.pdf'));
    const content = file.get(readPages(file).pages[0]?.dict.get('Contents'));
    if (!(content instanceof Stream)) throw new Error('The page is empty');
    expect(file.decode(content)?.length).toBeGreaterThan(0);
    expect(() => file.allowance.spend(1e9)).toThrow('more packed data');
    // The same stream could be decoded a moment ago; it is refused now because the allowance
    // belongs to the whole file and is used up.
    expect(() => file.decode(content)).toThrow('more packed data');
  });

  it.each(Object.keys(HOSTILE))('%s neither hangs nor crashes the library', async (name) => {
    // Awaited before the clock is read, so that starting the engine doesn't count towards the time
    // limit.
    await startEngine();
    const bytes = HOSTILE[name]?.() ?? Buffer.alloc(0);
    const start = process.cpuUsage();
    try {
      const document = new Document(bytes);
      document.rotateRight(1);
      document.flattenPageAnnotations([1]);
      if (document.getPageCount() > 1) document.deletePage(2);
      expect(faults(document.save())).toBe('');
    } catch (error) {
      // A failed check of `faults` has another name than `PdfError`, so it fails here as well.
      expect(error).toMatchObject({ name: 'PdfError' });
    }
    // Measured in microseconds of processor time, so the limit is 15 seconds, and waiting for
    // other processes doesn't count.
    expect(process.cpuUsage(start).user).toBeLessThan(15_000_000);
  });
});
