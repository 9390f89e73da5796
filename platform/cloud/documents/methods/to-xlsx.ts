import { join, parse } from 'node:path';
import writeExcelFile from 'write-excel-file/node';
import type { Row } from 'write-excel-file/node';
import * as z from 'zod';
import { holds } from '../reading/area';
import { documentBody } from '../reading/document-body';
import type { BodyPage } from '../reading/document-body';
import { linesOf, textOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { decimalSignOf, readNumber } from '../reading/numbers';
import type { DecimalSign, ReadNumber } from '../reading/numbers';
import { readPage } from '../reading/page-content';
import { readDocument } from '../reading/read-document';
import { DocumentError, defineMethod } from './method';

const [MIN_WIDTH, MAX_WIDTH] = [8, 60];

/** A sheet for each page, or for several over which a table goes on. */
export const method = defineMethod({
  params: z.strictObject({}),
  async run(task) {
    const pages = await readDocument(task, readPage);
    const decimalSign = decimalSignOf(pages.flatMap((page) => page.words.map((word) => word.text)));
    const sheets = sheetRows(documentBody(pages).body).map((sheet) => toSheet(sheet, decimalSign));
    if (sheets.length === 0) throw new DocumentError('NoText', 'The document holds no text that could be read.');
    const path = join(task.folder, 'sheets');
    await writeExcelFile(sheets).toFile(path);
    return { files: [{ path, name: `${parse(task.files[0]?.name ?? '').name}.xlsx` }], several: false };
  },
});

interface SheetRows {
  firstPage: number;
  lastPage: number;
  /** The words of each cell. */
  rows: Word[][][];
}

function sheetRows(body: readonly BodyPage[]): SheetRows[] {
  const sheets: SheetRows[] = [];
  body.forEach((page, index) => {
    const rows = rowsOf(page);
    const sheet = sheets.at(-1);
    if (sheet && page.isContinued) {
      sheet.rows.push(...rows);
      sheet.lastPage = index + 1;
    } else if (rows.length > 0) sheets.push({ firstPage: index + 1, lastPage: index + 1, rows });
  });
  return sheets;
}

/** Tables as they are, and between them the lines of text. */
function rowsOf({ content, tables }: BodyPage): Word[][][] {
  const lines = linesOf(content.words.filter((word) => !tables.some((table) => holds(table, word))));
  const blocks = [
    ...tables.map(({ y0, rows }) => ({ y0, rows })),
    ...lines.map(({ y0, parts }) => ({ y0, rows: [parts.map((part) => part.words)] })),
  ];
  return blocks.sort((a, b) => a.y0 - b.y0).flatMap((block) => block.rows);
}

function toSheet({ firstPage, lastPage, rows }: SheetRows, decimalSign: DecimalSign) {
  const widest = Math.max(...rows.map((row) => row.length));
  const columns = Array.from({ length: widest }, (_, column) => {
    // A line of running text may reach over its neighbours.
    const lengths = rows.filter((row) => row.length > 1).map((row) => longestLine(textOf(row[column] ?? [])));
    return { width: Math.min(MAX_WIDTH, Math.max(MIN_WIDTH, ...lengths) + 2) };
  });
  return {
    sheet: firstPage === lastPage ? `Page ${firstPage}` : `Pages ${firstPage}-${lastPage}`,
    data: rows.map((row): Row => row.map((cell) => cellOf(cell, decimalSign))),
    columns,
  };
}

const longestLine = (text: string): number => Math.max(0, ...text.split('\n').map((line) => line.length));

function cellOf(words: Word[], decimalSign: DecimalSign): Row[number] {
  const text = textOf(words);
  if (!text) return null;
  const style = words.every((word) => word.font.bold) ? { fontWeight: 'bold' as const } : {};
  const number = readNumber(text, decimalSign);
  if (!number) return { value: text, type: String, wrap: text.includes('\n'), ...style };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  return { value, type: Number, ...formatOf(number), ...style };
}

/** The cell format that shows a number as the document does. */
function formatOf({ decimals, isGrouped, before, after }: ReadNumber): { format?: string } {
  if (decimals === 0 && !isGrouped && !before && !after) return {};
  const digits = `${isGrouped ? '#,##0' : '0'}${decimals > 0 ? `.${'0'.repeat(decimals)}` : ''}`;
  if (after === '%') return { format: `${digits}%` };
  return { format: `${before && `"${before}"`}${digits}${after && ` "${after}"`}` };
}
