import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { PDFDocument, PDFName, PDFNumber, PDFString, StandardFonts, degrees } from '@cantoo/pdf-lib';
import { facts, faults, pictures, unpacked } from '../../../paxlin/fixtures/judges';
import type { MethodCase } from './method-cases';

const name = (text: string): PDFName => PDFName.of(text);

/** Pages that lie somewhere else than at 0, 0, turned in each way, with a gradient and links to places by their names. */
export async function turnedDocument(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context, catalog } = document;
  const font = await document.embedFont(StandardFonts.Helvetica);
  const pages = [0, 90, 180, 270].map((turn) => {
    const page = document.addPage();
    page.setMediaBox(100, -50, 500, 300);
    if (turn !== 180) page.setCropBox(150, 0, 400, 200);
    if (turn === 270) page.node.set(name('UserUnit'), PDFNumber.of(2));
    page.setRotation(degrees(turn));
    page.drawText('Margaret Ellison', { x: 200, y: 100, size: 14, font });
    const colors = { FunctionType: 2, Domain: [0, 1], C0: [1, 0, 0], C1: [0, 0, 1], N: 1 };
    const Shading = { ShadingType: 2, ColorSpace: 'DeviceRGB', Coords: [200, 0, 400, 0], Function: colors };
    const shade = context.register(context.obj({ Type: 'Pattern', PatternType: 2, Shading }));
    page.node.normalizedEntries().Resources.set(name('Pattern'), context.obj({ Shade: shade }));
    const area = context.register(context.stream('/Pattern cs /Shade scn 200 30 200 40 re f'));
    page.node.addContentStream(area);
    const link = { Type: 'Annot', Subtype: 'Link', Rect: [200, 95, 330, 115], Dest: PDFString.of(`place ${turn}`) };
    page.node.addAnnot(context.register(context.obj(link)));
    return page;
  });
  const places = pages.flatMap((page, turn) => [PDFString.of(`place ${turn * 90}`), [page.ref, 'XYZ', 200, 110, null]]);
  catalog.set(name('Names'), context.obj({ Dests: { Names: places as never } }));

  const [root, chapter, section] = [context.nextRef(), context.nextRef(), context.nextRef()];
  const titled = (Title: string, more: object) => context.obj({ Title: PDFString.of(Title), ...more });
  context.assign(root, context.obj({ Type: 'Outlines', First: chapter, Last: chapter, Count: 2 }));
  const inner = { First: section, Last: section, Count: 1 };
  context.assign(chapter, titled('Chapter', { Parent: root, Dest: PDFString.of('place 90'), ...inner }));
  const action = { S: 'GoTo', D: [pages[2]?.ref as never, 'Fit'] };
  context.assign(section, titled('Section', { Parent: chapter, A: action }));
  catalog.set(name('Outlines'), root);
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

const framesOf = (pdf: Buffer): string[] =>
  execFileSync('pdfinfo', ['-box', '-l', '4', '-'], { input: pdf, encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.startsWith('Page '));

export const ARCHIVE_CASES: MethodCase[] = [
  {
    name: 'each page keeps its place, size and turn, its links and its bookmarks',
    method: 'to-pdfa',
    document: turnedDocument,
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.equal(faults(pdf), '');
      assert.deepEqual(framesOf(pdf), framesOf(source));
      const [kept, known] = [pdf, source].map((bytes) => JSON.stringify(facts(bytes).outlines).replace(/\d+ 0 R/g, ''));
      assert.equal(kept, known);
      assert.equal(unpacked(pdf).match(/\/Dest \(place \d+\)/g)?.length, 5);
      const [before, after] = [pictures(source), pictures(pdf)];
      before.forEach((page, index) => {
        const other = after[index];
        const places = Array.from(
          { length: page.width * page.height },
          (_, at) => [at % page.width, Math.floor(at / page.width)] as const,
        );
        const differing = places.filter(([x, y]) => Math.abs(page.at(x, y)[0] - (other?.at(x, y)[0] ?? 999)) > 128);
        assert(differing.length < 400, `page ${index + 1}: ${differing.length} places differ`);
      });
    },
    isQuick: true,
  },
];
