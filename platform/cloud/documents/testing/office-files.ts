/*
 * Builds small Word and Excel files in memory as zipped XML, and checks that a zip's local heads
 * agree with its directory. wordFile and sheetFile write the parts of their own format and hand
 * them to officeFile, which adds the content types and the root relationship and zips it all. Text
 * goes into the XML as it is given, so a caller must escape signs such as & and <. checkHeads
 * works on finished bytes and throws at the first entry that differs.
 */
import assert from 'node:assert/strict';
import { strToU8, zipSync } from 'fflate';

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const SHEET = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';

interface Relation {
  id: string;
  type: string;
  target: string;
}

/**
 * The mode is a raw attribute with its own leading blank, since it follows the quote directly, and
 * it applies to all entries.
 */
const relations = (entries: readonly Relation[], mode = ''): string =>
  entries
    .map(
      ({ id, type, target }) =>
        `<Relationship Id="${id}" Type="${OFFICE}/relationships/${type}" Target="${target}"${mode}/>`,
    )
    .join('');

function officeFile(main: string, contentType: string, parts: Record<string, string>): Buffer {
  // Part names start with a slash here, but the names in the zip do not. The vendor prefix and
  // “.main+xml” are added to the given type.
  const types = `${XML}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>
    <Override PartName="/${main}" ContentType="application/vnd.${contentType}.main+xml"/>
    <Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>
    <Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/></Types>`;
  const start = relations([{ id: 'r1', type: 'officeDocument', target: main }]);
  const all = {
    '[Content_Types].xml': types,
    '_rels/.rels': `${XML}<Relationships xmlns="${PACKAGE}/relationships">${start}</Relationships>`,
    ...parts,
  };
  return Buffer.from(zipSync(Object.fromEntries(Object.entries(all).map(([name, text]) => [name, strToU8(text)]))));
}

/** Strict programs call a file damaged whose parts say something else of themselves than its directory does. */
export function checkHeads(office: Buffer): void {
  // Searched from the end, because this record closes the archive and compressed data before it
  // may hold the same bytes.
  const end = office.lastIndexOf('PK\x05\x06');
  let entry = office.readUInt32LE(end + 16);
  for (let left = office.readUInt16LE(end + 10); left > 0; left -= 1) {
    const head = office.readUInt32LE(entry + 42);
    const name = office.readUInt16LE(entry + 28);
    // From the version that can read it to the length of its name, then the name.
    const said = [office.subarray(head + 4, head + 28), office.subarray(head + 30, head + 30 + name)];
    // A directory entry has two more bytes in front, the version that made it, so the same 24
    // bytes start at 6 instead of 4. Extra fields are not compared. A zip that leaves zeros for
    // sizes in its local heads fails here.
    const listed = [office.subarray(entry + 6, entry + 30), office.subarray(entry + 46, entry + 46 + name)];
    assert.deepEqual(said, listed, `${String(listed[1])} is listed in another way`);
    // Name, extra field and comment vary in length: “[Content_Types].xml” with neither of the
    // others takes 46 + 19 = 65 bytes.
    entry += 46 + name + office.readUInt16LE(entry + 30) + office.readUInt16LE(entry + 32);
  }
}

export const paragraph = (content: string): string => `<w:p><w:r>${content}</w:r></w:p>`;

/** A Word document of these paragraphs; `links` lead out of it. */
export function wordFile(
  body: string,
  links: readonly Relation[] = [],
  contentType = 'openxmlformats-officedocument.wordprocessingml.document',
): Buffer {
  // The ids of the links must be those that the body refers to. External targets are not looked up
  // as parts of the file.
  return officeFile('word/document.xml', contentType, {
    'word/_rels/document.xml.rels': `${XML}<Relationships xmlns="${PACKAGE}/relationships">${relations(links, ' TargetMode="External"')}</Relationships>`,
    'word/document.xml': `${XML}<w:document xmlns:w="${WORD}" xmlns:r="${OFFICE}/relationships"><w:body>${body}</w:body></w:document>`,
  });
}

/** Cells of this style are dates. */
const STYLES = `${XML}<styleSheet xmlns="${SHEET}"><cellXfs><xf/><xf numFmtId="14" applyNumberFormat="1"/></cellXfs></styleSheet>`;
const DAY = 86_400_000;
/**
 * Day 0 fits Excel's numbers from March 1900 on: 1 January 2024 in UTC becomes 45292, and noon of
 * that day 45292.5.
 */
const FIRST_DAY = Date.UTC(1899, 11, 30);

/** An Excel sheet with these cells, each a formula or another text, a number or a date; `widths` of its first columns, in letters. */
export function sheetFile(
  rows: readonly (readonly (string | number | Date)[])[],
  contentType = 'openxmlformats-officedocument.spreadsheetml.sheet',
  widths: readonly number[] = [],
): Buffer {
  const cell = (value: string | number | Date): string => {
    if (value instanceof Date) return `<c s="1"><v>${(value.getTime() - FIRST_DAY) / DAY}</v></c>`;
    if (typeof value === 'number') return `<c><v>${value}</v></c>`;
    // No result is stored, so a value appears only once a program calculates it.
    if (value.startsWith('=')) return `<c t="str"><f>${value.slice(1)}</f></c>`;
    return `<c t="inlineStr"><is><t>${value}</t></is></c>`;
  };
  // Neither rows nor cells carry a reference, so their order alone places them.
  const data = rows.map((row) => `<row>${row.map(cell).join('')}</row>`).join('');
  const columns = widths.map((width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`);
  const sheet = relations([
    { id: 'r1', type: 'worksheet', target: 'worksheets/sheet1.xml' },
    { id: 'r2', type: 'styles', target: 'styles.xml' },
  ]);
  // The column widths must precede the rows, and the element is left out when there are none,
  // since it may not be empty.
  return officeFile('xl/workbook.xml', contentType, {
    'xl/_rels/workbook.xml.rels': `${XML}<Relationships xmlns="${PACKAGE}/relationships">${sheet}</Relationships>`,
    'xl/styles.xml': STYLES,
    'xl/workbook.xml': `${XML}<workbook xmlns="${SHEET}" xmlns:r="${OFFICE}/relationships"><sheets><sheet name="One" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/worksheets/sheet1.xml': `${XML}<worksheet xmlns="${SHEET}">${columns.length > 0 ? `<cols>${columns.join('')}</cols>` : ''}<sheetData>${data}</sheetData></worksheet>`,
  });
}
