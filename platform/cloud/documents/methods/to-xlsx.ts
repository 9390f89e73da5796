/*
 * Writes the text of a document into a workbook, with cells formed from a tree of all its pages.
 * Words and pictures are gathered inside the callback of readTwice; after that, number notation
 * and scale are worked out once from all words, so the sheets follow the same rules. The task
 * fails when no page has a word clear enough for a cell.
 */
import { writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import writeExcelFile from 'write-excel-file/universal';
import type { Feature, Image } from 'write-excel-file/universal';
import * as z from 'zod';
import { officeProperties, PROPERTIES } from '../conversion/office-properties';
import type { OfficeProperties } from '../conversion/office-properties';
import { notationOf } from '../excel/numbers';
import { PartMaker } from '../excel/parts';
import { printSetup } from '../excel/print-setup';
import { scaleOf, sheetOf } from '../excel/sheet';
import { sheetPages, withScans } from '../excel/sheet-pages';
import { treeFigures } from '../placed/figure-pictures';
import { documentTree } from '../reading/tree/document-tree';
import { readPage } from '../reading/pages/page-content';
import type { PageContent } from '../reading/pages/page-content';
import { readTwice } from '../reading/pages/read-document';
import { withOwnHyphens } from '../reading/texts/hyphens';
import { median } from '../usual-values';
import { DocumentError, defineMethod } from '../method';

const FONT = { fontFamily: 'Calibri', fontSize: 11 };

export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const [tree, pictures] = await readTwice(task, readPage, async (contents, usePage) => {
      // Doubtful words of a scan stay its picture.
      const sure = withOwnHyphens(contents).map((content) => ({
        ...content,
        words: content.words.filter(({ font }) => !font.isDoubtful),
      }));
      const found = withScans(documentTree(sure));
      // Decided on the filtered words but explained from the unfiltered contents: `noText` must
      // still see the doubtful words to tell an unclear scan from a document without text.
      if (found.pages.every(({ content }) => content.words.length === 0)) throw noText(contents);
      return [found, await treeFigures(found.pages, usePage)] as const;
    });
    const words = tree.pages.flatMap(({ content }) => content.words);
    // One notation for the whole document, so a page with few numbers of its own is read like the
    // others.
    const notation = notationOf(words.map((word) => word.text));
    // The median keeps a few large headings from setting the scale: sizes 10, 10, 11, 11 and 40
    // give 11. The check above leaves at least one word to measure.
    const scale = scaleOf(median(words.map((word) => word.size)));
    // A sheet covers one page or a run of pages and is named for it, such as “Page 3” or “Pages
    // 3-5”.
    const sheets = sheetPages(tree, new PartMaker(notation, pictures)).map(({ firstPage, lastPage, parts, paper }) => ({
      sheet: firstPage === lastPage ? `Page ${firstPage}` : `Pages ${firstPage}-${lastPage}`,
      paper,
      ...sheetOf(parts, scale),
    }));
    const path = join(task.folder, 'sheets');
    // The library's other ways to write a file leave the sizes of its parts out of their heads: LibreOffice calls it damaged.
    const file = await writeExcelFile(sheets, {
      ...FONT,
      features: [printSetup(sheets), withProperties(await officeProperties(task))],
    }).toBlob();
    // The library hands back a Blob, which writeFile doesn't take, so its bytes go into a Buffer
    // first.
    await writeFile(path, Buffer.from(await file.arrayBuffer()));
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.xlsx` }], several: false };
  },
});

/**
 * Adds the document properties as one more part of the package. The part alone isn't enough: its
 * content type and its relation have to be entered in the two listing files, or a reader wouldn't
 * find it. All three come from PROPERTIES and must agree with each other.
 */
const withProperties = (properties: OfficeProperties): Feature<Image['content']> => ({
  files: {
    transform: {
      '[Content_Types].xml': { insert: () => PROPERTIES.contentType },
      '_rels/.rels': { insert: () => PROPERTIES.relation },
    },
    write: { files: () => ({ [PROPERTIES.path]: PROPERTIES.write(properties) }) },
  },
});

/** Numbers in cells are counted on, so those of a scan that could hardly be read stay out of them. */
const noText = (pages: readonly PageContent[]): DocumentError =>
  new DocumentError(
    'NoText',
    pages.some(({ words }) => words.length > 0)
      ? 'Too much of the scan is unclear to write it into cells. As a Word document, it stays a picture with the words that were found.'
      : 'The document holds no text that could be read.',
  );
