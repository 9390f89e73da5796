import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { withDocument } from '../../platform/cloud/documents/pdfium';
import { filePictures, readPixels } from '../../platform/cloud/documents/pictures/file-pictures';
import { LETTER, scannedDocument, stampedContract } from '../../platform/cloud/documents/testing/samples';
import { ServiceCaller } from '../../platform/cloud/documents/testing/service-caller';

const FOUND = z.object({
  textBoxes: z.array(z.object({ matches: z.array(z.object({ boxes: z.array(z.looseObject({})) })) })),
});
/** What /proc counts time in. */
const TICKS = 100;

/**
 * Measures steps that read scans beside plain `tesseract`, which makes a searchable PDF of the same pages in one run.
 * `node e2e/run.mjs bench/scans [pages]`
 */
export async function main(pages = '20'): Promise<void> {
  const count = Number(pages);
  const service = await ServiceCaller.start();
  try {
    const scan = await scanOf(count, 0);
    console.log(`${count} scanned pages`.padEnd(44) + 'elapsed       CPU');
    await measure('tesseract', () => readPlainly(scan));
    const read = await measure('OCR', () => service.change('ocr', {}, scan));
    console.log(`  ${wordsIn(read)} of ${count * WORDS} words as they are`);
    // Each gets pages of its own, since what was read is kept for the next step.
    const [another, third, fourth] = [await scanOf(count, 1), await scanOf(count, 2), await scanOf(1, 3)] as const;
    await measure('Find and redact a name', () => redact(service, another, 'Margaret Ellison'));
    await measure('Find personal information', () => service.find('pii-bounding-boxes', {}, third));
    await measure('PDF to Word of a single page', () => service.change('to-docx', {}, fourth));
    const contract = await stampedContract('Rosalind Whitcombe', 'Signed for Dennis Hollister');
    await measure('Find and redact a name in a small picture', () => redact(service, contract, 'Rosalind Whitcombe'));
  } finally {
    await service.close();
  }
}

async function redact(service: ServiceCaller, pdf: Buffer, text: string): Promise<void> {
  const { textBoxes } = FOUND.parse(await service.find('text-bounding-boxes', { queries: [{ text }] }, pdf));
  const redactions = textBoxes.flatMap(({ matches }) => matches.flatMap(({ boxes }) => boxes));
  await service.change('redact', { redactions }, pdf);
}

const linesOf = (page: string): string[] => [`Page ${page}`, ...LETTER, ...LETTER.toReversed()];
const WORDS = linesOf('1').join(' ').split(' ').length;

/** No page is like another one, also not in another document. */
const scanOf = (count: number, document: number): Promise<Buffer> =>
  scannedDocument(Array.from({ length: count }, (_, page) => ({ lines: linesOf(`${document * 1000 + page}`) })));

async function measure<T>(what: string, work: () => Promise<T> | T): Promise<T> {
  const start = performance.now();
  const used = processorSeconds();
  const result = await work();
  const elapsed = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`  ${what.padEnd(40)}${elapsed.padStart(6)} s ${(processorSeconds() - used).toFixed(1).padStart(7)} s`);
  return result;
}

/** Of this process and all that it started and that has ended. */
function processorSeconds(): number {
  const [, values = ''] = readFileSync('/proc/self/stat', 'utf8').split(') ');
  const times = values.split(' ').slice(11, 15).map(Number);
  return times.reduce((sum, time) => sum + time, 0) / TICKS;
}

async function readPlainly(scan: Buffer): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-scans-'));
  try {
    const paths: string[] = [];
    for (const picture of filePictures(await PDFDocument.load(scan))) {
      const path = join(folder, `${paths.length}.png`);
      await readPixels(picture)?.image.png().toFile(path);
      paths.push(path);
    }
    const list = join(folder, 'list.txt');
    writeFileSync(list, paths.join('\n'));
    const env = { ...process.env, OMP_THREAD_LIMIT: '1' };
    execFileSync('tesseract', [list, join(folder, 'out'), '-l', 'Latin', '--dpi', '200', 'pdf'], {
      env,
      stdio: 'ignore',
    });
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** How many words of the pages stand in the searchable document. */
const wordsIn = (read: Buffer): number =>
  withDocument(read, (document) =>
    Array.from({ length: document.pageCount }, (_, index) => {
      const text = document.page(index, (page) =>
        page
          .characters()
          .map((letter) => letter.text)
          .join(''),
      );
      const found = text.split(/\s+/);
      return linesOf(`${index}`)
        .join(' ')
        .split(' ')
        .filter((word) => {
          const at = found.indexOf(word);
          if (at >= 0) found.splice(at, 1);
          return at >= 0;
        }).length;
    }).reduce((sum, words) => sum + words, 0),
  );
