import { escaped } from '../markup-text';

const LONG_LINE = 80;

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
