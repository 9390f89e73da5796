import { endOfPixels, endOfText } from '../drawn-names';

/** How a page's content names its fonts, with the bytes of a letter's number; others than these don't matter. */
type LetterSizes = ReadonlyMap<string, 1 | 2>;

interface Font {
  name: string;
  size: string;
}

/** The beginning of a text, a text in numbers, a comment, a name, a bracket, or a number or operator. */
const TOKEN = /\(|<[\da-f\s]*>|%.*|\/[^\s()<>[\]{}/%]*|[[\]]|[^\s()<>[\]{}/%]+/gi;
const OPERAND = /^(?:[(</[\]]|[-+.\d]+$)/;
const SHOWS_TEXT = ['Tj', 'TJ', "'"];
const ESCAPE = /\\(?:([0-7]{1,3})|\r?\n|([^]))/g;
const CONTROLS: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' };

/**
 * Shows letter 0 of these fonts with another font, whose name `replacement` knows; undefined when the content has no such
 * letter.
 */
export function replaceFirstLetter(
  content: string,
  fonts: LetterSizes,
  replacement: (font: string) => string,
): string | undefined {
  let result = '';
  let copied = 0;
  let start = 0;
  let operands: string[] = [];
  let font: Font | undefined;
  const outer: (Font | undefined)[] = [];
  TOKEN.lastIndex = 0;
  for (let token = TOKEN.exec(content); token; token = TOKEN.exec(content)) {
    const { index } = token;
    if (token[0] === '(') TOKEN.lastIndex = endOfText(content, index);
    const sign = content.slice(index, TOKEN.lastIndex);
    if (sign.startsWith('%')) continue;
    if (OPERAND.test(sign)) {
      if (operands.length === 0) start = index;
      operands.push(sign);
      continue;
    }
    if (sign === 'q') outer.push(font);
    else if (sign === 'Q') font = outer.pop();
    else if (sign === 'Tf') font = { name: operands.at(-2)?.slice(1) ?? '', size: operands.at(-1) ?? '' };
    else if (sign === 'ID') TOKEN.lastIndex = endOfPixels(content, TOKEN.lastIndex);
    else if (font && SHOWS_TEXT.includes(sign)) {
      const bytes = fonts.get(font.name);
      const shown = bytes && showText(operands, font, bytes, replacement);
      if (shown) {
        result += `${content.slice(copied, start)}${sign === "'" ? 'T* ' : ''}${shown}`;
        copied = index + sign.length;
      }
    }
    operands = [];
  }
  return copied > 0 ? result + content.slice(copied) : undefined;
}

function showText(operands: readonly string[], { name, size }: Font, bytes: 1 | 2, other: (font: string) => string) {
  const first = `<${'00'.repeat(bytes)}>`;
  const parts = operands
    .filter((operand) => operand !== '[' && operand !== ']')
    .flatMap((operand) => (/^[(<]/.test(operand) ? lettersOf(operand, bytes) : [operand]));
  if (!parts.includes(first)) return undefined;
  const shown = parts.map((part) =>
    part === first ? `]TJ /${other(name)} ${size} Tf <00>Tj /${name} ${size} Tf [` : part,
  );
  return `[${shown.join(' ')}]TJ`;
}

/** Each as a text of its own. */
function lettersOf(text: string, bytes: 1 | 2): string[] {
  const inner = text.slice(1, -1);
  const read = (_: string, octal?: string, sign = ''): string =>
    octal ? String.fromCharCode(parseInt(octal, 8)) : (CONTROLS[sign] ?? sign);
  const isHex = text.startsWith('<');
  const hex = isHex ? inner.replace(/\s/g, '') : Buffer.from(inner.replace(ESCAPE, read), 'latin1').toString('hex');
  return (hex.match(new RegExp(`.{${2 * bytes}}`, 'g')) ?? []).map((letter) => `<${letter}>`);
}
