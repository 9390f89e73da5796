import { randomUUID } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import { runProgram } from '../methods/programs';
import type { Box, Picture } from '../pdfium';

export interface Word {
  text: string;
  /** In dots, from the upper left corner. */
  box: Box;
  confidence: number;
}

export interface Reading {
  document: PDFDocument;
  /** Writes the words one by one. */
  content: string;
  words: Word[];
}

/** It finds no other letters than these, where they are given. */
export async function runTesseract(
  picture: Picture,
  dpi: number,
  language: string,
  division: string,
  letters = '',
): Promise<Reading> {
  const name = join(tmpdir(), randomUUID());
  const head = Buffer.from(`P5 ${picture.width} ${picture.height} 255\n`);
  await writeFile(`${name}.pgm`, Buffer.concat([head, picture.data]));
  const args = ['-l', language, '--dpi', String(dpi), '--psm', division, '-c', 'textonly_pdf=1'];
  args.push('-c', `tessedit_char_whitelist=${letters}`, 'pdf', 'tsv');
  await runProgram('tesseract', [`${name}.pgm`, name, ...args], { env: { OMP_THREAD_LIMIT: '1' } });
  const document = await PDFDocument.load(await readFile(`${name}.pdf`));
  const words = wordsOf(await readFile(`${name}.tsv`, 'utf8'));
  await Promise.all(['pgm', 'pdf', 'tsv'].map((type) => rm(`${name}.${type}`)));
  const contents = document.getPage(0).node.Contents();
  const content = contents instanceof PDFRawStream ? decodePDFRawStream(contents).decode() : [];
  return { document, content: Buffer.from(content).toString('latin1'), words };
}

/** Pictures and lines stand in the table as words of blanks. */
function wordsOf(table: string): Word[] {
  return table
    .split('\n')
    .map((line) => line.split('\t'))
    .filter(([level, ...cells]) => level === '5' && cells.at(-1)?.trim())
    .map((cells) => {
      const [left = 0, top = 0, width = 0, height = 0, confidence = 0] = cells.slice(6, 11).map(Number);
      return { text: cells.at(-1) ?? '', box: [left, top, left + width, top + height], confidence };
    });
}

/** From the turned picture to the one before. */
export function turnedBack([left, top, right, bottom]: Box, turns: number, { width, height }: Picture): Box {
  if (turns === 1) return [top, height - right, bottom, height - left];
  if (turns === 2) return [width - right, height - bottom, width - left, height - top];
  if (turns === 3) return [width - bottom, left, width - top, right];
  return [left, top, right, bottom];
}
