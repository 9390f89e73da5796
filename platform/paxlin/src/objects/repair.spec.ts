import { describe, expect, it } from 'vitest';
import { DAMAGES } from '../../fixtures/damage';
import { HOSTILE } from '../../fixtures/hostile';
import { faults, fixture, pagesThatQpdfSaves, startEngine, text } from '../../fixtures/judges';
import { Document } from '../document';
import { readPageSizes } from '../page-sizes';
import { PasswordType } from '../surface';
import { openPdf } from './open';

const SAMPLES = ['form.pdf', 'hier.pdf', 'rot.pdf'];

describe('damaged files', () => {
  it('open more often than with qpdf, which accepts the results', () => {
    const opened = { here: 0, qpdf: 0 };
    const refused: string[] = [];
    for (const [kind, damage] of Object.entries(DAMAGES)) {
      for (const sample of SAMPLES) {
        const damaged = damage(fixture(sample));
        if (pagesThatQpdfSaves(damaged) > 0) opened.qpdf++;
        try {
          expect(faults(new Document(damaged).save())).toBe('');
          opened.here++;
        } catch (error) {
          refused.push(`${sample}, ${kind}: ${String(error).slice(0, 200)}`);
        }
      }
    }
    // Of this one nothing is left that a page could show.
    expect(refused).toEqual(['rot.pdf, half is missing: PdfError: The file is damaged or no PDF']);
    expect(opened.here).toBeGreaterThan(opened.qpdf);
  }, 120_000);
});

describe('a file with a small damage', () => {
  const pdf = fixture('form.pdf').toString('latin1');

  it('keeps its pages, whichever row of its table is wrong', () => {
    const rows = [...pdf.matchAll(/^\d{10} \d{5} n/gm)];
    expect(rows.length).toBeGreaterThan(50);
    for (const { 0: row, index } of rows) {
      for (const kind of ['f', '?']) {
        const damaged = `${pdf.slice(0, index)}${row.slice(0, -1)}${kind}${pdf.slice(index + row.length)}`;
        expect(new Document(Buffer.from(damaged, 'latin1')).getPageCount()).toBe(2);
      }
    }
  });

  it('keeps the number of every page when one of them is lost', () => {
    const rot = fixture('rot.pdf').toString('latin1');
    const [kids = ''] = /\/Kids\s*\[[^\]]*\]/.exec(rot) ?? [];
    const [, , third = ''] = kids.match(/\d+ 0 R/g) ?? [];
    const damaged = Buffer.from(rot.replace(kids, kids.replace(third, '0 0 R')), 'latin1');
    const document = new Document(damaged);
    expect([1, 2, 3, 4, 5, 6].map((page) => document.getRotation(page))).toEqual([0, 90, 0, 270, 0, 90]);
    expect(readPageSizes(damaged)).toHaveLength(6);
    expect(faults(document.save())).toBe('');
  });

  it('loses nothing behind a stream whose end is gone', () => {
    const damaged = pdf.replace(/startxref[^]*/, '').replace(/\/Length \d+/g, '/Length 1');
    const ends = [...damaged.matchAll(/endstream\s+endobj/g)];
    const names = [...pdf.matchAll(/^\d+ 0 obj/gm)].length;
    expect(ends.length).toBeGreaterThan(10);
    for (const { 0: end, index } of ends) {
      const bytes = Buffer.from(`${damaged.slice(0, index)}${damaged.slice(index + end.length)}`, 'latin1');
      expect(openPdf(bytes).numbers).toHaveLength(names);
    }
  });
});

it('restores the line ends of a long page', () => {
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
  it.each(Object.keys(HOSTILE))(
    '%s neither hangs nor crashes the library',
    async (name) => {
      await startEngine();
      const bytes = HOSTILE[name]?.() ?? Buffer.alloc(0);
      const start = performance.now();
      try {
        const document = new Document(bytes);
        document.rotateRight(1);
        document.flattenPageAnnotations([1]);
        if (document.getPageCount() > 1) document.deletePage(2);
        expect(faults(document.save())).toBe('');
      } catch (error) {
        expect(error).toMatchObject({ name: 'PdfError' });
      }
      expect(performance.now() - start).toBeLessThan(15_000);
    },
    30_000,
  );
});
