/*
 * Builds PDFs whose page boxes are stored in different ways and checks that the reader, with its
 * bundled worker, returns the right sizes in page order. The helper overwrites one temporary file
 * on each call, and a later call can read that same file again in another mode. Unreadable input
 * has to reject, not yield a made-up size.
 */
import { writeFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { PDFDocument, PDFName, degrees } from '@cantoo/pdf-lib';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { bundleForTest } from '../../../scripts/bundle.mjs';
import { useTempFolder } from '../../testing/temp-folder';
import { PageSizeReader } from './index';

const at = useTempFolder();

describe('the page sizes of a file', () => {
  let program: Awaited<ReturnType<typeof bundleForTest>>;
  let reader: PageSizeReader;

  beforeAll(async () => {
    program = await bundleForTest(['host/pdf-looks/pdf-page-sizes/page-sizes.worker.ts']);
    reader = new PageSizeReader(pathToFileURL(`${program.folder}/page-sizes.worker.js`).href);
  });
  afterAll(async () => {
    await reader.close();
    program.remove();
  });

  const read = (bytes: string | Uint8Array): Promise<object[]> => {
    writeFileSync(at('a.pdf'), bytes);
    return reader.read(at('a.pdf'));
  };

  it('are those of its pages, in compressed streams as well, whatever their order in the file', async () => {
    const document = await PDFDocument.create();
    const pages = [
      [300, 400],
      [500, 600],
      [842, 595],
    ].map(([width = 0, height = 0]) => document.addPage([width, height]));
    // Both stay bound to their pages when another is inserted in front, so the second one later
    // stands at index 2.
    const [first, second] = pages;
    if (!first || !second) throw new Error('No pages');
    // The first page's box is a reference, and the second page inherits its box.
    first.node.set(PDFName.of('MediaBox'), document.context.register(document.context.obj([10, 20, 110, 220])));
    second.node.delete(PDFName.of('MediaBox'));
    document.catalog.Pages().set(PDFName.of('MediaBox'), document.context.obj([0, 0, 700, 800]));
    // This page is created last but shown first, so the order of objects in the file no longer
    // gives the page order.
    document.insertPage(0, [50, 60]);
    const sizes = [
      { width: 50, height: 60 },
      { width: 100, height: 200 },
      { width: 700, height: 800 },
      { width: 842, height: 595 },
    ];
    // Object streams pack the page dictionaries into compressed data, where a search of the raw
    // bytes would miss the boxes. The first box gives 110 - 10 = 100 by 220 - 20 = 200.
    expect(await read(await document.save({ useObjectStreams: true }))).toEqual(sizes);
    expect(await read(await document.save({ useObjectStreams: false }))).toEqual(sizes);
    second.setRotation(degrees(90));
    // Called only to write the turned document to the file; the next line reads it as shown, where
    // a quarter turn makes 700 by 800 into 800 by 700.
    await read(await document.save());
    expect((await reader.read(at('a.pdf'), 'shown'))[2]).toEqual({ width: 800, height: 700 });
  });

  it('are never guessed', async () => {
    // The first text holds a well-formed box of 30 by 40, which must not be taken for a page.
    for (const content of ['garbage /MediaBox [0 0 30 40]', '']) {
      await expect(read(content)).rejects.toThrow('found no page');
    }
    await expect(reader.read(at('gone.pdf'))).rejects.toThrow('ENOENT');
  });
});
