import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { runProgram } from '../programs';
import type { Picture } from '../pdfium';
import { heightOf, overlapAcross, overlapDown } from '../area';
import type { Area } from '../area';
import { readOnce } from './known-readings';
import { putQuickModel } from './quick-model';

/** In dots, from the upper left corner. */
export interface Word extends Area {
  text: string;
  /** In percent. */
  confidence: number;
  /** The words of a line share it. */
  line: string;
}

/**
 * Tesseract's ways of dividing a picture: in columns, once it knows which way up it is, the same upright and with its list of words, or
 * not at all; and of a scan that wasn't cleaned in columns, or in words wherever they stand.
 */
type Division = 'columns' | 'upright columns' | 'line' | 'columns of a scan' | 'words of a scan';
/** On clean paper, all that is a little darker than what surrounds it is a letter, also beside black ones. */
const CLEAN = '-c thresholding_method=2 -c thresholding_kfactor=0.05';
const DIVISIONS: Record<Division, string> = {
  columns: `--psm 1 ${CLEAN}`,
  'upright columns': `--psm 3 ${CLEAN}`,
  line: '--psm 7',
  'columns of a scan': '--psm 3',
  'words of a scan': '--psm 11',
};

/** Letters of languages outside Europe: the model takes dirt for their accents. */
const STRANGE = Array.from({ length: 0x1f00 - 0x1ea0 }, (_, at) => String.fromCharCode(0x1ea0 + at)).join('');

/** The words of each line. */
export const linesIn = (words: readonly Word[]): Word[][] =>
  [...new Set(words.map(({ line }) => line))].map((name) => words.filter(({ line }) => line === name));

/** The share of its height that two words of one row share, and in heights how far they are from each other. */
const MOST = 0.7;
const BLANK = 1.2;

/** Whether two words belong to one line. */
export function isBeside(word: Area, other: Area): boolean {
  const height = Math.min(heightOf(word), heightOf(other));
  return overlapDown(word, other) > MOST * height && overlapAcross(word, other) > -BLANK * height;
}

interface Reading {
  /** Of each picture. */
  words: Word[][];
  /** A document with the same words, a page for each picture; empty where these are single lines. */
  document: Buffer;
}

/** Reads all pictures at once, since each start takes its time. It finds no other letters than these, where they are given. */
export const runTesseract = (
  pictures: readonly Picture[],
  dpi: number,
  model: string,
  division: Division,
  letters = '',
): Promise<Reading> =>
  readOnce(pictures, [dpi, model, division, letters], () => readPictures(pictures, dpi, model, division, letters));

async function readPictures(
  pictures: readonly Picture[],
  dpi: number,
  model: string,
  division: Division,
  letters: string,
): Promise<Reading> {
  const folder = join(tmpdir(), randomUUID());
  await mkdir(folder);
  const paths = pictures.map((_, index) => join(folder, `${index}.pgm`));
  for (const [index, { data, width, height }] of pictures.entries()) {
    await writeFile(paths[index] ?? '', Buffer.concat([Buffer.from(`P5 ${width} ${height} 255\n`), data]));
  }
  const list = join(folder, 'pictures.txt');
  const result = join(folder, 'result');
  await writeFile(list, `${paths.join('\n')}\n`);
  const isLine = division === 'line';
  const isQuick = division !== 'upright columns';
  if (isQuick) await putQuickModel(model, folder);
  const settings = {
    tessedit_create_tsv: 1,
    ...(!isLine && { tessedit_create_pdf: 1, textonly_pdf: 1 }),
    tessedit_char_whitelist: letters,
    tessedit_char_blacklist: STRANGE,
  };
  const args = [
    ...['--tessdata-dir', isQuick ? folder : dirname(model), '-l', basename(model, '.traineddata')],
    ...['--dpi', String(Math.round(dpi)), ...DIVISIONS[division].split(' ')],
    ...Object.entries(settings).flatMap(([name, value]) => ['-c', `${name}=${value}`]),
  ];
  await runProgram('tesseract', [list, result, ...args], { env: { OMP_THREAD_LIMIT: '1' } });
  const table = await readFile(`${result}.tsv`, 'utf8');
  const document = isLine ? Buffer.alloc(0) : await readFile(`${result}.pdf`);
  await rm(folder, { recursive: true });
  const words = wordsOf(table);
  return { document, words: pictures.map((_, index) => words.get(index + 1) ?? []) };
}

/** By the number of the picture. Drawings and lines stand in the table as words of blanks. */
function wordsOf(table: string): Map<number, Word[]> {
  const pages = new Map<number, Word[]>();
  for (const row of table.split('\n')) {
    const [level, page, block, paragraph, line, , left, top, width, height, confidence, text = ''] = row.split('\t');
    if (level !== '5' || !text.trim()) continue;
    const x0 = Number(left);
    const y0 = Number(top);
    const area = { x0, y0, x1: x0 + Number(width), y1: y0 + Number(height) };
    const word = { ...area, text, confidence: Number(confidence), line: [block, paragraph, line].join(' ') };
    pages.set(Number(page), [...(pages.get(Number(page)) ?? []), word]);
  }
  return pages;
}
