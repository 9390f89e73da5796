import type { PDFContext, PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { layBeneath } from '../layers';
import { writeMeanings } from '../letter-meanings';
import { movedBox } from '../page-objects';
import { isLineEndHyphen, withDocument } from '../pdfium';
import type { Box, Character } from '../pdfium';
import { withAccents } from '../reading/letters/accents';

interface Letter {
  text: string;
  /** As if its line ran to the right. */
  box: Box;
  /** By which the line is turned, as cosine and sine. */
  turn: readonly [cos: number, sin: number];
}

const QUARTERS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const;
/** All letters of the font are blanks, half as wide as high, whose line stands a little above their lower end. */
const WIDTH = 0.5;
const BASELINE = 0.2;
const MAX_LETTERS = 256;
/** Letters of a word stand closer than so many heights, and no higher or lower than so many. */
const MAX_GAP = 0.5;
const MAX_SHIFT = 0.5;

/**
 * Makes pages searchable that the conversion had to draw: their text in `original`, which has the same pages, goes
 * beneath them without being seen.
 */
export function restoreText(document: PDFDocument, converted: Uint8Array, original: Uint8Array): void {
  withDocument(original, (source) => {
    withDocument(converted, (result) => {
      for (let index = 0; index < result.pageCount; index += 1) {
        if (result.page(index, (page) => page.characters().some(({ text }) => text.trim()))) continue;
        layText(
          document,
          index,
          source.page(index, (page) => page.characters()),
        );
      }
    });
  });
}

/** Lays letters where they stood, for everybody who searches the page, and for nobody who looks at it. */
export function layText(document: PDFDocument, index: number, characters: readonly Character[]): void {
  const words = wordsOf(characters);
  if (words.length > 0) layBeneath(document, index, hiddenText(document.context, words), []);
}

function wordsOf(characters: readonly Character[]): Letter[][] {
  const words: Letter[][] = [];
  let last: Letter | undefined;
  for (const { text, box, angle } of withAccents(characters)) {
    // A rare sign comes in two halves.
    if (last && /^[\uDC00-\uDFFF]$/.test(text)) {
      last.text += text;
      continue;
    }
    // The library measures clockwise.
    const [cos, sin] = QUARTERS[Math.round(-angle / (Math.PI / 2)) & 3] ?? QUARTERS[0];
    const shown = isLineEndHyphen(text) ? '-' : text.trim();
    const letter = shown
      ? { text: shown, box: movedBox(box, [cos, -sin, sin, cos, 0, 0]), turn: [cos, sin] as const }
      : undefined;
    if (letter && last && isNextTo(letter, last)) words.at(-1)?.push(letter);
    else if (letter) words.push([letter]);
    last = letter;
  }
  return words;
}

function isNextTo({ turn, box }: Letter, { turn: known, box: last }: Letter): boolean {
  const height = Math.max(box[3] - box[1], last[3] - last[1]);
  const gap = Math.max(box[0] - last[2], last[0] - box[2]);
  const shift = Math.abs(box[1] + box[3] - last[1] - last[3]) / 2;
  return turn[0] === known[0] && turn[1] === known[1] && gap < MAX_GAP * height && shift < MAX_SHIFT * height;
}

/** A form that shows nothing, but says these words where they stand. */
function hiddenText(context: PDFContext, words: readonly Letter[][]): PDFRef {
  const known = [...new Set([' ', ...words.flat().map(({ text }) => text)])];
  const codes = new Map(known.map((text, index) => [text, index]));
  const fonts = Array.from({ length: Math.ceil(known.length / MAX_LETTERS) }, (_, index) =>
    blankFont(context, known.slice(index * MAX_LETTERS, (index + 1) * MAX_LETTERS)),
  );
  const content = words.map((letters) => {
    // Readers of the format expect the order of the places, also in words that are read from the right.
    const placed = letters.toSorted((a, b) => a.box[0] - b.box[0]);
    const [cos, sin] = letters[0]?.turn ?? QUARTERS[0];
    const boxes = placed.map(({ box }) => box);
    const left = boxes[0]?.[0] ?? 0;
    const right = Math.max(...boxes.map((box) => box[2]));
    const bottom = Math.min(...boxes.map((box) => box[1]));
    const top = Math.max(...boxes.map((box) => box[3]));
    const size = top - bottom;
    const baseline = bottom + (top - bottom) * BASELINE;
    const stretch = (right - left) / (placed.length * WIDTH * size);
    const start = [cos * left - sin * baseline, sin * left + cos * baseline];
    const shown = [...placed.map(({ text }) => text), ' '].map((text) => {
      const code = codes.get(text) ?? 0;
      return `/F${Math.floor(code / MAX_LETTERS)} ${size.toFixed(2)} Tf <${(code % MAX_LETTERS).toString(16).padStart(2, '0')}> Tj`;
    });
    return `${(stretch * 100).toFixed(2)} Tz ${cos} ${sin} ${-sin} ${cos} ${start.map((at) => at.toFixed(2)).join(' ')} Tm ${shown.join(' ')}`;
  });
  const resources = { Font: Object.fromEntries(fonts.map((font, index) => [`F${index}`, font])) };
  const entries = { Type: 'XObject', Subtype: 'Form', BBox: [-1e4, -1e4, 1e4, 1e4], Resources: resources };
  return context.register(context.flateStream(`BT 3 Tr\n${content.join('\n')}\nET`, entries));
}

/** A font of letters that mean these texts and look like nothing. */
function blankFont(context: PDFContext, texts: readonly string[]): PDFRef {
  const meanings = writeMeanings(new Map(texts.map((text, code) => [code, text])), 1);
  const font = {
    ...{ Type: 'Font', Subtype: 'Type3', FontMatrix: [0.001, 0, 0, 0.001, 0, 0], Resources: {} },
    ...{ FontBBox: [0, -1000 * BASELINE, 1000 * WIDTH, 1000 * (1 - BASELINE)] },
    ...{ FirstChar: 0, LastChar: texts.length - 1, Widths: texts.map(() => 1000 * WIDTH) },
    CharProcs: { blank: context.register(context.stream(`${1000 * WIDTH} 0 d0`)) },
    Encoding: { Type: 'Encoding', Differences: [0, ...texts.map(() => 'blank')] },
    ToUnicode: context.register(context.flateStream(meanings)),
  };
  return context.register(context.obj(font));
}
