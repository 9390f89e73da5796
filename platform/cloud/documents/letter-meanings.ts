import { PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDict } from '@cantoo/pdf-lib';
import { contentOf } from './drawn-names';

/** What letters mean, by their numbers in a font. */
export type Meanings = ReadonlyMap<number, string>;

const MAX_LINES = 100;

/** Letters in a row mean letters in a row, or each means what a list says. */
const RANGE = /<(\w+)>\s*<(\w+)>\s*(?:<(\w+)>|\[([^\]]*)\])/g;
const PAIR = /<(\w+)>\s*<(\w+)>/g;

/** What a font says in its entry “ToUnicode”; nothing where that can't be read. */
export function readMeanings(font: PDFDict): Map<number, string> {
  const entry = font.lookup(PDFName.of('ToUnicode'));
  const table = (entry instanceof PDFRawStream && contentOf(font.context, [entry])) || '';
  const meanings = new Map<number, string>();
  for (const [, list = ''] of table.matchAll(/beginbfchar(.*?)endbfchar/gs)) {
    for (const [, code = '', units = ''] of list.matchAll(PAIR)) meanings.set(parseInt(code, 16), textOf(units));
  }
  for (const [, list = ''] of table.matchAll(/beginbfrange(.*?)endbfrange/gs)) {
    for (const [, first = '', last = '', units = '', each] of list.matchAll(RANGE)) {
      const from = parseInt(first, 16);
      const text = textOf(units);
      const texts = each?.match(/\w+/g);
      for (let code = from; code <= Math.min(parseInt(last, 16), 0xffff); code += 1) {
        const end = String.fromCharCode(text.charCodeAt(text.length - 1) + code - from);
        meanings.set(code, texts ? textOf(texts[code - from] ?? '') : text.slice(0, -1) + end);
      }
    }
  }
  return meanings;
}

const textOf = (units: string): string =>
  Buffer.from(units.padStart(Math.ceil(units.length / 4) * 4, '0'), 'hex')
    .swap16()
    .toString('utf16le');

export function writeMeanings(meanings: Meanings, bytes: 1 | 2): string {
  const hex = (value: number, size: number): string => `<${value.toString(16).padStart(2 * size, '0')}>`;
  const lines = [...meanings].map(
    ([code, text]) => `${hex(code, bytes)} <${Buffer.from(text, 'utf16le').swap16().toString('hex')}>`,
  );
  const lists: string[] = [];
  for (let at = 0; at < lines.length; at += MAX_LINES) {
    const list = lines.slice(at, at + MAX_LINES);
    lists.push(`${list.length} beginbfchar`, ...list, 'endbfchar');
  }
  return `/CIDInit /ProcSet findresource begin
12 dict begin
begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def
/CMapName /Adobe-Identity-UCS def
/CMapType 2 def
1 begincodespacerange
${hex(0, bytes)} ${hex(256 ** bytes - 1, bytes)}
endcodespacerange
${lists.join('\n')}
endcmap
CMapName currentdict /CMap defineresource pop
end
end`;
}
