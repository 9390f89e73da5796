import Papa from 'papaparse';
import { escaped } from '../markup-text';

type Row = readonly string[];

/** Chromium needs more memory than a request gets to print many more rows at once, or more cells. */
const ROWS_TOGETHER = 10_000;
const CELLS_TOGETHER = 70_000;
/** A longer text is broken into lines. */
const LONG_TEXT = 40;
/** Of a column; the others will be like them. */
const LOOKED_AT = 1000;
const NUMBER = /^[-+]?[€$£]?(?!0\d)(?:\d+|\d{1,3}(?:[.,' ]\d{3})+)(?:[.,]\d+)?(?:%| ?[€$£])?$/;
const YEAR = /^(?:19|20)\d\d$/;
/** Excel's way to say what stands between the cells. */
const SEPARATOR = /^sep=(.)\r?\n/i;
const SEPARATORS = ['\t', ';', '|', ','];
const LINES_COMPARED = 50;

const STYLE = `<style>
body{font:10px "Liberation Sans",sans-serif}
table{border-collapse:collapse}
td,th{border:1px solid #999;padding:2px 5px;text-align:left;vertical-align:top;white-space:pre}
th{background:#eee}
.number{text-align:right}
.long{white-space:pre-line;overflow-wrap:anywhere;min-width:${LONG_TEXT / 2}em;max-width:${LONG_TEXT}em}
</style>`;

/** A table whose head stands on each page; a long one in several parts. */
export function csvPages(csv: string): string[] {
  const [line = '', separator] = SEPARATOR.exec(csv) ?? [];
  const text = csv.slice(line.length).trimEnd();
  const data = withoutEmptyColumns(rowsOf(text, separator ?? separatorOf(text)));
  const first = data[0] ?? [];
  const head = first.some(isValue) ? undefined : data.shift();
  const numbers = first.map((_, column) => isNumeric(data, column));
  const styleOf = (cell: string, column: number): string => {
    if (cell.length > LONG_TEXT) return ' class=long';
    return numbers[column] ? ' class=number' : '';
  };
  const cellOf = (text: string, column: number, tag: string): string =>
    `<${tag}${styleOf(text, column)}>${escaped(text.trim())}`;
  const row = (cells: Row, tag: string): string => {
    const missing = Math.max(0, first.length - cells.length);
    return `<tr>${cells.map((cell, column) => cellOf(cell, column, tag)).join('')}${`<${tag}>`.repeat(missing)}`;
  };

  const mostCells = data.reduce((most, { length }) => Math.max(most, length), 1);
  const rowsTogether = Math.min(ROWS_TOGETHER, Math.ceil(CELLS_TOGETHER / mostCells));
  const starts = Array.from({ length: Math.ceil(data.length / rowsTogether) || 1 }, (_, part) => part * rowsTogether);
  const columns = starts.length > 1 ? widthsOf(data) : '';
  const top = head ? `<thead>${row(head, 'th')}</thead>` : '';
  return starts.map((start) => {
    const rows = data.slice(start, start + rowsTogether).map((cells) => row(cells, 'td'));
    return `${STYLE}<table>${columns}${top}<tbody>${rows.join('')}</table>`;
  });
}

const rowsOf = (csv: string, delimiter: string, preview = 0): Row[] =>
  Papa.parse<string[]>(csv, { delimiter, preview, skipEmptyLines: 'greedy' }).data;

/** What parts most lines into as many cells; the first of several, since commas stand in amounts and texts as well. */
function separatorOf(csv: string): string {
  const [best = ','] = SEPARATORS.map((separator) => {
    const counts = rowsOf(csv, separator, LINES_COMPARED).map(({ length }) => length);
    const linesAlike = counts.map((count) => (count > 1 ? counts.filter((other) => other === count).length : 0));
    return { separator, linesAlike: Math.max(0, ...linesAlike) };
  })
    .sort((a, b) => b.linesAlike - a.linesAlike)
    .map(({ separator }) => separator);
  return best;
}

function withoutEmptyColumns(rows: readonly Row[]): Row[] {
  const filled = new Set(rows.flatMap((row) => [...row.keys()].filter((column) => row[column]?.trim())));
  return rows.map((row) => row.filter((_, column) => filled.has(column)));
}

/** A head says what stands below it, in words or years. */
const isValue = (cell: string): boolean =>
  !YEAR.test(cell.trim()) && cell.replace(/\D/g, '').length > cell.replace(/\P{L}/gu, '').length;

function isNumeric(rows: readonly Row[], column: number): boolean {
  const cells = rows.slice(0, LOOKED_AT).map((row) => row[column]?.trim() ?? '');
  return cells.some(Boolean) && cells.every((cell) => !cell || NUMBER.test(cell));
}

/** The parts of a long table are as wide as each other. */
function widthsOf(rows: readonly Row[]): string {
  const longest: number[] = [];
  for (const row of rows) {
    for (const [column, { length }] of row.entries()) longest[column] = Math.max(longest[column] ?? 0, length);
  }
  return longest.map((length) => `<col style="width:${Math.min(length, LONG_TEXT)}ch">`).join('');
}
