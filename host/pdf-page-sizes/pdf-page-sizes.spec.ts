/*
 * Covers two ways to page sizes: a scan of raw bytes, checked on short texts, and the reader with
 * its worker, checked on whole files. The worker is built once into a folder of its own, which is
 * removed after the reader has closed. Files for the reader all go through one temporary path, so
 * each call replaces the one before.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { logger } from '../logger';
import { useTempFolder } from '../testing/temp-folder';
import { PageSizeReader, parsePageSizes } from './index';

const at = useTempFolder();

describe('the byte scan', () => {
  // Corners may come in either order, as the sizes are absolute differences, and a side of zero
  // gives the fallback of 612 by 792. Numbers are read up to the first character that doesn't fit:
  // -.5 and 1.5.9 become -0.5 and 1.5, so the width is 2, and 3-7 counts as 3. A lone minus or --1
  // is no number and drops its box, while +5 and a reference don't match the pattern at all.
  it.each<[string, [number, number][]]>([
    [
      '/MediaBox [0 0 612 792] ... /MediaBox[\t0\n0\r200 \xa0100 ]',
      [
        [612, 792],
        [200, 100],
      ],
    ],
    ['no box', []],
    ['/MediaBox [10 10 10 10]', [[612, 792]]],
    ['/MediaBox [612 792 0 0]', [[612, 792]]],
    ['/MediaBox [-.5 0 1.5.9 3-7]', [[2, 3]]],
    ['/MediaBox [- 0 1 1] /MediaBox [0 0 --1 1] /MediaBox [0 0 +5 5] /MediaBox 4 0 R', []],
  ])('%j', (text, sizes) => {
    // Latin-1 keeps \xa0 a single byte; UTF-8 would make two of it and break the match for that
    // space.
    const bytes = Buffer.from(text, 'latin1');
    expect(parsePageSizes(bytes)).toEqual(sizes.map(([width, height]) => ({ width, height })));
  });
});

describe('the page sizes of a file', () => {
  // Below the repository, so that the worker finds the PDF library.
  const cache = fileURLToPath(new URL('../../node_modules/.cache', import.meta.url));
  let folder: string;
  let reader: PageSizeReader;

  beforeAll(async () => {
    mkdirSync(cache, { recursive: true });
    folder = mkdtempSync(join(cache, 'page-sizes-'));
    const outfile = join(folder, 'page-sizes.worker.js');
    const entry = fileURLToPath(new URL('./page-sizes.worker.ts', import.meta.url));
    // Packages stay outside the bundle, so Node looks them up from the output folder upwards.
    await build({ entryPoints: [entry], outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' });
    // Without this, Node would take the module type of the .js file from a package.json further
    // up, or from its default.
    writeFileSync(join(folder, 'package.json'), '{"type": "module"}');
    reader = new PageSizeReader(pathToFileURL(outfile).href);
  });
  afterAll(async () => {
    await reader.close();
    rmSync(folder, { recursive: true, force: true });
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
    const [first, second] = pages;
    if (!first || !second) throw new Error('No pages');
    // One box by reference, one inherited.
    first.node.set(PDFName.of('MediaBox'), document.context.register(document.context.obj([10, 20, 110, 220])));
    second.node.delete(PDFName.of('MediaBox'));
    document.catalog.Pages().set(PDFName.of('MediaBox'), document.context.obj([0, 0, 700, 800]));
    // Inserted last but placed first, so that page order and order of creation differ.
    document.insertPage(0, [50, 60]);
    const sizes = [
      { width: 50, height: 60 },
      { width: 100, height: 200 },
      { width: 700, height: 800 },
      { width: 842, height: 595 },
    ];
    // Saved both ways, since a box inside a compressed object stream can't be found by the byte
    // scan.
    expect(await read(await document.save({ useObjectStreams: true }))).toEqual(sizes);
    expect(await read(await document.save({ useObjectStreams: false }))).toEqual(sizes);
  });

  it('are guessed from the bytes only when no parser can read them', async () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    // The expected size is the one box that the scan finds in this text; the empty file has none,
    // hence the empty list.
    expect(await read('garbage /MediaBox [0 0 30 40]')).toEqual([{ width: 30, height: 40 }]);
    expect(await read('')).toEqual([]);
    expect(warn).toHaveBeenCalledTimes(2);
    warn.mockRestore();
    // A missing file has no bytes to guess from, so it has to fail.
    await expect(reader.read(at('gone.pdf'))).rejects.toThrow('ENOENT');
  });
});
