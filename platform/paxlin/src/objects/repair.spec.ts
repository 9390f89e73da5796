import { describe, expect, it } from 'vitest';
import { DAMAGES } from '../../fixtures/damage';
import { HOSTILE } from '../../fixtures/hostile';
import { faults, fixture, pagesThatQpdfSaves, startEngine, text } from '../../fixtures/judges';
import { Document } from '../document';
import { PasswordType } from '../surface';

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
