/*
 * Pairs each request to the local engine with the qpdf arguments that give a comparable result, so
 * that both sides do equal work on the same files. Paths and page numbers are fixed when the table
 * is built, while the output path of qpdf is filled in for each run. A change to one side of a
 * pair needs the same change on the other, or the ratio loses its meaning.
 */
import type { LocalOpRequest } from '../../host/local-engine';

/** The files for one measurement. */
export interface Material {
  input: string;
  /**
   * Must be the real page count of `input`, since the page lists and the split are computed from
   * it.
   */
  pages: number;
  /** A second document, to merge. */
  other: string;
  /**
   * The input encrypted with the owner password `owner`.
   */
  protectedInput: string;
  logo: string;
  /** The logo as a PDF page, since qpdf can only stamp pages. */
  stamp: string;
}

interface Measured {
  request: Pick<LocalOpRequest, 'op' | 'inputPaths' | 'params'>;
  /** The arguments with which qpdf does the same and writes to `output`. */
  qpdf: (output: string) => string[];
}

/** The operations to measure, by name. */
export function operationsOn({ input, pages, other, protectedInput, logo, stamp }: Material): Record<string, Measured> {
  // Rounding up makes two parts of an odd count: 311 pages become 156 and 155, and qpdf's groups
  // of 156 end at the same page.
  const half = Math.ceil(pages / 2);
  // The engine counts pages from 0 and qpdf from 1.
  const indices = Array.from({ length: pages }, (_, index) => index);
  const passwords = { userPassword: 'user', ownerPassword: 'owner' };
  return {
    rotate: {
      request: { op: 'rotate', inputPaths: [input], params: { pageIndex: -1, amount: 90 } },
      qpdf: (output) => [input, '--rotate=+90', output],
    },
    delete: {
      request: { op: 'delete', inputPaths: [input], params: { pageIndices: indices.filter((index) => index % 2) } },
      // Odd indices 1, 3, 5 are pages 2, 4, 6. qpdf keeps the odd pages, so both drop the same
      // ones.
      qpdf: (output) => [input, '--pages', '.', '1-z:odd', '--', output],
    },
    split: {
      request: {
        op: 'split',
        inputPaths: [input],
        params: { groups: [indices.slice(0, half), indices.slice(half)] },
      },
      qpdf: (output) => [input, `--split-pages=${half}`, output],
    },
    'single pages': {
      request: { op: 'split', inputPaths: [input], params: { groups: indices.map((index) => [index]) } },
      qpdf: (output) => [input, '--split-pages=1', output],
    },
    merge: {
      request: { op: 'merge', inputPaths: [input, other], params: {} },
      qpdf: (output) => [input, '--pages', '.', other, '--', output],
    },
    flatten: {
      request: { op: 'flatten', inputPaths: [input], params: {} },
      qpdf: (output) => [input, '--generate-appearances', '--flatten-annotations=all', output],
    },
    watermark: {
      request: {
        op: 'watermark',
        inputPaths: [input, logo],
        params: { centerOnPage: true, fitToPageWidth: true, opacity: 0.5 },
      },
      // `--repeat=1` puts page 1 of the stamp on every page; without it only the first page would
      // get one.
      qpdf: (output) => [input, '--overlay', stamp, '--repeat=1', '--', output],
    },
    protect: {
      request: { op: 'protect', inputPaths: [input], params: passwords },
      qpdf: (output) => ['--encrypt', 'user', 'owner', '256', '--', input, output],
    },
    unprotect: {
      request: { op: 'unprotect', inputPaths: [protectedInput], params: { password: 'owner' } },
      qpdf: (output) => ['--password=owner', '--decrypt', protectedInput, output],
    },
  };
}
