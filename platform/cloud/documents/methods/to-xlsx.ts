import { join, parse } from 'node:path';
import writeExcelFile from 'write-excel-file/node';
import * as z from 'zod';
import { notationOf } from '../excel/numbers';
import type { Notation } from '../excel/numbers';
import { lineRow, pageRows } from '../excel/page-rows';
import type { SheetRow } from '../excel/page-rows';
import { printSetup } from '../excel/print-setup';
import { sheetOf } from '../excel/sheet';
import { documentBody } from '../reading/document-body';
import { withoutLeaders } from '../reading/leaders';
import type { Line } from '../reading/lines';
import { readPage } from '../reading/page-content';
import type { PageContent } from '../reading/page-content';
import { readDocument } from '../reading/read-document';
import { DocumentError, defineMethod } from './method';

const OPTIONS = { fontFamily: 'Calibri', fontSize: 11, features: [printSetup] };

/** A sheet for each page, or for several over which a table goes on. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const pages = await readDocument(task, (page) => withoutLeaders(readPage(page)));
    const notation = notationOf(pages.flatMap((page) => page.words.map((word) => word.text)));
    const sheets = sheetsOf(pages, notation).map(({ firstPage, lastPage, rows, foot }) =>
      sheetOf(
        firstPage === lastPage ? `Page ${firstPage}` : `Pages ${firstPage}-${lastPage}`,
        [...rows, ...foot],
        notation,
      ),
    );
    if (sheets.length === 0) throw new DocumentError('NoText', 'The document holds no text that could be read.');
    const path = join(task.folder, 'sheets');
    await writeExcelFile(sheets, OPTIONS).toFile(path);
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.xlsx` }], several: false };
  },
});

interface SheetPages {
  firstPage: number;
  lastPage: number;
  rows: SheetRow[];
  /** What stands below the text of its pages. */
  foot: SheetRow[];
}

function sheetsOf(pages: readonly PageContent[], notation: Notation): SheetPages[] {
  const { running, body } = documentBody(pages);
  const sheets: SheetPages[] = [];
  const said = new Set<string>();
  body.forEach((page, index) => {
    // What returns on each page is said once; the number of the page is the sheet's name.
    const isNew = ({ words }: Pick<Line, 'words'>): boolean => {
      const text = words.map((word) => (word.text === String(index + 1) ? '#' : word.text)).join(' ');
      return text !== '#' && !said.has(text) && said.add(text).has(text);
    };
    const notes = page.notes.map((note) => ({ words: [note] }));
    const head = (running[index]?.head ?? []).filter(isNew).map(lineRow);
    const foot = [...(running[index]?.foot ?? []), ...notes].filter(isNew).map(lineRow);
    const rows = [...head, ...pageRows(page, notation)];
    const sheet = sheets.at(-1);
    if (sheet && page.isContinued) {
      for (const row of rows) sheet.rows.push(row);
      sheet.foot.push(...foot);
      sheet.lastPage = index + 1;
    } else if (rows.length + foot.length > 0) sheets.push({ firstPage: index + 1, lastPage: index + 1, rows, foot });
  });
  return sheets;
}
