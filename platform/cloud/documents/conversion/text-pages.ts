import Papa from 'papaparse';
import type { PrintedPage } from './browser';

const LONG_LINE = 80;
/** More columns than that don't fit across an upright page. */
const UPRIGHT_COLUMNS = 7;
const MANY_COLUMNS = 12;

const escaped = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Letter for letter, in lines that break where they have to. */
export const plainPage = (text: string): string =>
  `<style>pre{font:10px/1.4 "Liberation Mono",monospace;white-space:pre-wrap;overflow-wrap:anywhere}</style><pre>${escaped(text)}</pre>`;

/** The source with a line for each element, unless somebody has laid it out already. */
export function xmlPage(xml: string): string {
  const lines = xml.trim().split('\n');
  return plainPage(lines.length === 1 || xml.length / lines.length > LONG_LINE ? indented(xml) : xml);
}

function indented(xml: string): string {
  const MARKUP = /<!--.*?-->|<!\[CDATA\[.*?\]\]>|<(?:"[^"]*"|'[^']*'|[^>"'])*>|[^<]+/gs;
  let depth = 0;
  let result = '';
  let isAfterText = false;
  for (const [piece] of xml.matchAll(MARKUP)) {
    const isTag = piece.startsWith('<') && !piece.startsWith('<![');
    if (!isTag) {
      result += piece.trim();
      isAfterText ||= piece.trim() !== '';
      continue;
    }
    const isEnd = piece.startsWith('</');
    if (isEnd) depth = Math.max(0, depth - 1);
    // Text and the end of its element stay on one line.
    result += isEnd && isAfterText ? piece : `\n${'  '.repeat(Math.min(depth, 40))}${piece}`;
    isAfterText = false;
    if (!isEnd && !/^<[!?]|\/>$/.test(piece)) depth += 1;
  }
  return result.trimStart();
}

/** A table whose head stands on each page. */
export function csvPage(csv: string): PrintedPage {
  const { data } = Papa.parse<string[]>(csv.trimEnd(), { skipEmptyLines: 'greedy' });
  const [head = [], ...rows] = data;
  const row = (cells: readonly string[], tag: 'td' | 'th'): string =>
    `<tr>${cells.map((cell) => `<${tag}>${escaped(cell)}`).join('')}`;
  const html = `<style>
body{font:${head.length > MANY_COLUMNS ? 7 : 10}px "Liberation Sans",sans-serif}
table{border-collapse:collapse;width:100%}
td,th{border:1px solid #999;padding:2px 5px;text-align:left;vertical-align:top;max-width:40em;overflow-wrap:break-word}
tr{break-inside:avoid}
th{background:#eee}
</style><table><thead>${row(head, 'th')}</thead>${rows.map((cells) => row(cells, 'td')).join('')}</table>`;
  return { html, isLandscape: head.length > UPRIGHT_COLUMNS };
}
