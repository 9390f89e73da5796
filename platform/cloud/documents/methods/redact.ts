import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PDFDocument } from '@cantoo/pdf-lib';
import * as z from 'zod';
import { openForEditing, saveEdited } from '../editing';
import { withDrawnFields } from '../forms/drawn-fields';
import { PdfDocument, withDocument } from '../pdfium';
import type { Box, Character } from '../pdfium';
import { joinDuplicates } from '../pictures/duplicates';
import { drawAnnotations, markAnnotations, removeMarked, withFields } from '../redaction/annotations';
import { shownBoxes } from '../redaction/cut-off-letters';
import { changeTexts } from '../redaction/file-texts';
import { HiddenWords } from '../redaction/hidden-words';
import { textsBesidePages, wordsBelow, wordsOnPages } from '../redaction/left-words';
import type { LeftWord } from '../redaction/left-words';
import { ownContent } from '../redaction/own-content';
import { replaceByPicture } from '../redaction/page-as-picture';
import { paintsWithContent } from '../redaction/painted-content';
import { hasSpecialColors, writeColorsPlainly } from '../redaction/plain-colors';
import { CHECK_DPI, holdsLetters, holdsPainted, looksDifferent, redactPage } from '../redaction/redact-page';
import { REDACTIONS, regionsOf } from '../redaction/regions';
import type { Regions } from '../redaction/regions';
import { placeReplacements } from '../redaction/replacement-texts';
import { keepSeenPixels } from '../redaction/seen-pictures';
import { readSpelled } from '../redaction/spelled-words';
import { removeUndrawn } from '../redaction/undrawn-objects';
import { removeUnfit } from '../redaction/unfit-parts';
import { DocumentError, defineMethod, needsPassword } from '../method';

/** A word that is still there is blackened too; where that doesn't help, its page becomes a picture. */
const MOST_ROUNDS = 3;
const MOST_SIGNS = 100;

export const method = defineMethod({
  params: z.strictObject({ redactions: REDACTIONS }),
  async run(task) {
    const [file] = task.files;
    if (!file) throw new Error('There is no document.');
    const source = await readFile(file.path);
    const words = readSpelled(task.params.redactions);
    const path = join(task.folder, 'redacted');
    const reading = { limitMs: task.limitMs / 2, progress: () => undefined };

    let regions = withDocument(source, (document) => {
      if (document.isProtected) throw needsPassword();
      return regionsOf(document, task.params.redactions);
    });
    const below = words.length > 0 ? [] : await wordsBelow({ ...reading, files: task.files }, regions);
    const hidden = new HiddenWords(words, below);
    let result = await hide(source, regions, hidden, 1, task.progress);
    for (let round = 2; ; round += 1) {
      await writeFile(path, result);
      const left = await wordsOnPages({ ...reading, files: [{ ...file, path }] }, words, regions);
      if (left.length === 0) break;
      if (round > MOST_ROUNDS) throw stillThere(left);

      regions = withDocument(result, (document) => regionsOf(document, left));
      result = await hide(result, regions, hidden, round, () => undefined);
    }

    const text = (await textsBesidePages(result)).find(hidden.isIn);
    if (text !== undefined)
      throw new DocumentError('WordsLeft', `The file still says “${text.slice(0, MOST_SIGNS)}” beside its pages.`);
    return { files: [{ path, name: file.name }], several: false };
  },
});

function stillThere(left: readonly LeftWord[]): DocumentError {
  const places = new Set(left.map(({ word, pageIndex }) => `“${word}” on page ${pageIndex + 1}`));
  return new DocumentError('WordsLeft', `These words can't be hidden: ${[...places].join(', ')}.`);
}

/** The document without what lies in the regions, and without the hidden words anywhere beside its pages. */
async function hide(
  bytes: Buffer,
  shown: Regions,
  hidden: HiddenWords,
  round: number,
  progress: (part: number) => void,
): Promise<Buffer> {
  const source = PdfDocument.open(bytes);
  try {
    const preparation = await prepare(source, shown, hidden);
    const { painted, regions } = preparation;

    const { redacted, spoilt } = redactPages(source, preparation, (part) => progress(part * 0.9));
    const document = await openForEditing(redacted);
    placeReplacements(document, regions.keys());
    const isLast = round === MOST_ROUNDS;
    const replaced = new Set(isLast ? regions.keys() : [...painted, ...spoilt]);
    const letters = isLast ? undefined : (index: number) => source.page(index, (page) => page.characters());
    if (replaced.size > 0) await replacePages(document, await withDrawnFields(bytes), { replaced, regions, letters });
    removeUnfit(document);
    removeMarked(document);
    removeUndrawn(document);
    changeTexts(document, hidden.without);
    // Each page got a copy of its own of what all of them show.
    joinDuplicates(document);
    await keepSeenPixels(document);
    return withoutRemains(await document.save({ updateFieldAppearances: false, useObjectStreams: false }));
  } finally {
    source.close();
  }
}

/** Prepares a document for redaction; `painted` are the pages from which nothing can be taken out safely. */
async function prepare(source: PdfDocument, shown: Regions, hidden: HiddenWords) {
  const document = await openForEditing(source.save());
  // Whoever names nothing but places means all that stands there.
  const boxesOf = (index: number, boxes: readonly Box[]): readonly Box[] =>
    hidden.words.length > 0 ? source.page(index, (page) => shownBoxes(page, boxes)) : boxes;
  const seen = new Map(Array.from(shown, ([index, boxes]) => [index, boxesOf(index, boxes)]));
  const regions = withFields(document, seen, hidden);
  const painted: number[] = [];
  for (const [index, boxes] of regions) {
    const page = document.getPage(index);
    if (paintsWithContent(page) && source.page(index, (shown) => holdsPainted(shown, boxes))) painted.push(index);
    markAnnotations(page, boxes);
    ownContent(document, page);
  }
  return { prepared: await saveEdited(document), painted, regions, isSpeciallyColored: hasSpecialColors(document) };
}

/** Redacts the pages; `spoilt` are those that lost more than what lies in their boxes, or less. */
function redactPages(
  source: PdfDocument,
  { prepared, regions, isSpeciallyColored }: Awaited<ReturnType<typeof prepare>>,
  progress: (part: number) => void,
) {
  const document = PdfDocument.open(prepared);
  try {
    const spoilt: number[] = [];
    let done = 0;
    for (const [index, boxes] of regions) {
      const before = source.page(index, (page) => page.render(CHECK_DPI));
      const links = drawAnnotations(document, index, boxes);
      const isWritten = document.page(index, (page) => {
        if (isSpeciallyColored) writeColorsPlainly(page);
        return redactPage(page, boxes);
      });
      // A fresh look at the page, as the next reader gets it.
      const isSpoilt = document.page(
        index,
        (page) =>
          holdsLetters(page, boxes) || looksDifferent(before, page.render(CHECK_DPI), page, [...boxes, ...links]),
      );
      if (!isWritten || isSpoilt) spoilt.push(index);
      progress((done += 1) / regions.size);
    }
    return { redacted: document.save(), spoilt };
  } finally {
    document.close();
  }
}

/** Makes pictures of pages as a person sees them. */
async function replacePages(
  document: PDFDocument,
  shown: Buffer,
  of: { replaced: Iterable<number>; regions: Regions; letters: ((index: number) => Character[]) | undefined },
): Promise<void> {
  const drawn = PdfDocument.open(shown);
  try {
    for (const index of of.replaced) {
      await replaceByPicture(document, index, drawn, of.regions.get(index) ?? [], of.letters?.(index));
    }
  } finally {
    drawn.close();
  }
}

/**
 * Written anew from its first page on, so that nothing stays that the document no longer refers to. Of a packed list of
 * objects the library would keep a copy, with random signs that may look like a word.
 */
const withoutRemains = (bytes: Uint8Array): Buffer => withDocument(bytes, (document) => document.save());
