import { readFile } from 'node:fs/promises';
import type { MethodTask } from '../../method';
import { PdfDocument, lib, readCharacter, scratch, withDocument } from '../../pdfium';
import type { Box, PdfPage } from '../../pdfium';
import { withDrawnFields } from '../../forms/drawn-fields';
import { removeOldReading, wasRead } from '../../recognition/old-readings';
import { recogniseText } from '../../recognition/recognise';
import { withNamedLetters } from '../letters/named-letters';
import { showLetters, silentTexts } from '../letters/replaced-texts';
import { mostTurns } from '../upright';

/** How much of the time goes into recognising text, where there are scans. */
const RECOGNITION_SHARE = 0.9;
const MANY_LETTERS = 1000;
const SAMPLE = 200;

interface ReadOptions {
  /** Indices from 0; every page when left out. */
  pages?: (pageCount: number) => readonly number[];
  /** What a person sees, also in pictures on pages with text: for searches, since it breaks up tables and paragraphs. */
  everything?: boolean;
  /** Reads pictures only around these places of their pages. */
  near?: ReadonlyMap<number, readonly Box[]>;
}

type Task = Pick<MethodTask<unknown>, 'files' | 'limitMs' | 'progress'>;

/** Uses a page, until the first time that it waits. */
export type UsePage = <T>(index: number, use: (page: PdfPage) => T) => T;

/**
 * Hands each page of the uploaded document to `read`, in order. Scans have become readable before, and what fields and
 * comments show belongs to the page. `read` may only use the page before it first waits.
 */
export const readDocument = <T>(
  task: Task,
  read: (page: PdfPage, index: number) => T | Promise<T>,
  options: ReadOptions = {},
): Promise<T[]> => readTwice(task, read, (results) => results, { ...options, anew: false });

/**
 * The same for those who write the pages `anew` and need them once more, when all have been read: scans are read here, whatever
 * another program has read in them.
 */
export async function readTwice<T, R>(
  { files: [file], limitMs, progress }: Task,
  read: (page: PdfPage, index: number) => T | Promise<T>,
  finish: (results: T[], usePage: UsePage) => R | Promise<R>,
  { pages, everything = false, anew = true, near }: ReadOptions & { anew?: boolean } = {},
): Promise<R> {
  if (!file) throw new Error('There is no document.');
  const bytes = await withDrawnFields(await readFile(file.path));
  const { indices, perhapsScans, readBefore } = withDocument(bytes, (source) => {
    const wanted = pages?.(source.pageCount) ?? Array.from({ length: source.pageCount }, (_, index) => index);
    // To look at each letter of a full page takes its time.
    const readBefore = new Set(wanted.filter((index) => anew && source.page(index, wasRead)));
    const perhapsScans = wanted.filter(
      (index) => everything || readBefore.has(index) || source.page(index, countLetters) < MANY_LETTERS,
    );
    return { indices: wanted, perhapsScans, readBefore };
  });
  let recognised = 0;
  const readable = await recogniseText(await withNamedLetters(bytes), {
    pages: perhapsScans,
    everything,
    straightens: !everything,
    ...(anew && { anew: readBefore }),
    near,
    limitMs: limitMs * RECOGNITION_SHARE,
    progress: (fraction) => progress((recognised = fraction * RECOGNITION_SHARE)),
  });

  return withPages(readable, readBefore, async (usePage) => {
    const found: T[] = [];
    for (const index of indices) {
      found.push(await usePage(index, (page) => read(page, index)));
      progress(recognised + ((1 - recognised) * found.length) / indices.length);
    }
    return finish(found, usePage);
  });
}

async function withPages<T>(
  bytes: Buffer,
  readBefore: ReadonlySet<number>,
  use: (usePage: UsePage) => T | Promise<T>,
): Promise<T> {
  const document = PdfDocument.open(bytes);
  try {
    return await use((index, usePage) => {
      const read = (page: PdfPage) => {
        if (readBefore.has(index)) removeOldReading(page);
        return usePage(page);
      };
      const first = document.page(index, (page) => {
        const isTurned = turnUpright(page);
        const silent = silentTexts(page);
        // Most pages can be used as they are; to load one takes as long as to read it.
        return isTurned || silent.size > 0 ? { silent } : { result: read(page) };
      });
      if ('result' in first) return first.result;
      return document.page(index, (page) => {
        showLetters(page, first.silent);
        return read(page);
      });
    });
  } finally {
    document.close();
  }
}

const countLetters = (page: PdfPage): number => page.withText((text) => lib.FPDFText_CountChars(text));

/** The library reads lines from left to right as the page is shown, even if that is upside down. */
function turnUpright(page: PdfPage): boolean {
  const turns = turnsOf(page);
  if (turns === page.rotation) return false;
  lib.FPDFPage_SetRotation(page.handle, turns);
  return true;
}

/** Which way most text of the page runs, judged by a sample of its letters. */
const turnsOf = (page: PdfPage): number =>
  page.withText((text) => {
    const count = lib.FPDFText_CountChars(text);
    const step = Math.max(1, Math.floor(count / SAMPLE));
    const places = Array.from({ length: Math.ceil(Math.max(0, count) / step) }, (_, index) => index * step);
    const letters = scratch(32, (p) => places.map((index) => readCharacter(text, index, p)));
    return mostTurns(letters.filter(({ invented }) => !invented)) ?? page.rotation;
  });
