/*
 * Writes text, push buttons and stamps as form XObjects sized for an annotation. All forms of one
 * instance refer to the same resources object, which is added empty at first and gets the
 * typesetter's fonts in `finish`. Callers therefore make all their drawings first and then call
 * `finish` once. Each drawing is put together as a string of content operators, and `#form` wraps
 * it into a stream with its box and matrix.
 */
import type { PdfFile } from '../objects/pdf-file';
import { formatNumber } from '../objects/serialize';
import { Dict, Name, PdfString, Stream, dictOf, isName, storedBytes } from '../objects/types';
import type { PdfValue, Ref } from '../objects/types';
import { IDENTITY, clockwise, combineAll, shift } from '../pages/matrix';
import type { Matrix } from '../pages/matrix';
import { Typesetter } from '../text/typesetter';
import { COMBO, MULTILINE, chosenOptions, hasFlag } from './field';

const MARGIN = 2;
const LINE_HEIGHT = 1.2;
/** How far letters reach below the base line, at a font size of 1. */
const BELOW_BASE = 0.3;
const CHOSEN_COLOR = '0.6 0.76 0.86 rg';
/** From the base line to half the height of a capital letter, at a font size of 1. */
const HALF_CAPITAL = 0.36;
const DEFAULT_SIZE = 12;
const SMALLEST_SIZE = 4;
/** More characters than fit on any page. */
const MOST_SIGNS = 50_000;

/** Draws text that PDFium can't draw, with fonts of this library. */
export class TextAppearances {
  readonly #typesetter: Typesetter;
  readonly #resources: Ref;

  constructor(private readonly file: PdfFile) {
    this.#typesetter = new Typesetter(file);
    // The forms need a reference to their resources before it is known which fonts they use.
    this.#resources = file.add(new Dict());
  }

  /** The text of a form field or text note, as large as the annotation. */
  text(annotation: Dict, wholeText: string, width: number, height: number): Ref {
    // Bounds the work of wrapping, which `#fittingSize` may repeat for eight sizes.
    const text = wholeText.slice(0, MOST_SIGNS);
    const settings = this.file.get(annotation.get('DA'));
    const look = settings instanceof PdfString ? settings.bytes.toString('latin1') : '';
    // `/Helv 10 Tf 0 0 1 rg` yields the colour `0 0 1 rg` and, further down, the size 10. Without
    // a colour the text is black.
    const color = /(?:[\d.]+\s+){1,4}(?:g|rg|k)\b/.exec(look)?.[0] ?? '0 g';
    const turn = this.file.number(this.file.dict(annotation.get('MK'))?.get('R')) ?? 0;
    const isSideways = turn % 180 !== 0;
    const [across, up] = isSideways ? [height, width] : [width, height];
    const isList = isName(annotation.get('FT'), 'Ch') && !hasFlag(this.file, annotation, COMBO);
    const isBlock = isList || !isName(annotation.get('Subtype'), 'Widget') || hasFlag(this.file, annotation, MULTILINE);

    const room = across - 2 * MARGIN;
    const stated = Number(/([\d.]+)\s+Tf/.exec(look)?.[1] ?? 0);
    // A size of 0 in `DA` means automatic, so it is worked out like a missing one.
    const size = stated > 0 ? stated : this.#fittingSize(text, room, up - 2 * MARGIN, isBlock);
    // The typesetter measures at a font size of 1, hence the division. A single-line field shows
    // line breaks as spaces.
    const lines = isBlock ? this.#typesetter.wrap(text, room / size) : [text.replace(/[\r\n]+/g, ' ')];
    const align = this.file.number(annotation.get('Q')) ?? 0;
    // A block starts one font size below the top margin. A single line is centred on its capitals:
    // height 20 and size 10 put the base line at 10 - 3.6 = 6.4.
    let base = isBlock ? up - MARGIN - size : up / 2 - size * HALF_CAPITAL;
    const options = text.split('\n');
    // Indexes become option texts here, because the loop below sees only lines.
    const chosen = new Set(isList ? chosenOptions(this.file, annotation).map((index) => options[index]) : []);
    let marks = '';
    let drawing = `BT\n${color}\n`;
    for (const line of lines) {
      if (chosen.has(line)) {
        // With the base line at 50 and a size of 10, the bar starts at 47 and is 12 high.
        const mark = [0, base - size * BELOW_BASE, across, size * LINE_HEIGHT].map(formatNumber).join(' ');
        // Kept apart from the text, since paths may not be painted between `BT` and `ET`, and
        // written first so that the bars lie behind the letters.
        marks += `${CHOSEN_COLOR} ${mark} re f\n`;
      }
      const spare = room - this.#typesetter.width(line) * size;
      // `Q` is 0, 1 or 2 for left, centred and right. With 60 to spare the line moves by 0, 30 or
      // 60.
      drawing += this.#typesetter.draw(line, size, MARGIN + (spare * align) / 2, base);
      base -= size * LINE_HEIGHT;
    }
    // Clips to the box, so that text too long for it doesn't run over the page.
    const area = `0 0 ${formatNumber(across)} ${formatNumber(up)} re W n`;
    return this.#form(`q ${area}\n${marks}${drawing}ET Q`, across, up, turned(turn, width, height));
  }

  /** A push button with its label. */
  button(annotation: Dict, width: number, height: number): Ref {
    const look = this.file.dict(annotation.get('MK')) ?? new Dict();
    const label = this.file.text(look.get('CA')) ?? '';
    const area = `0 0 ${formatNumber(width)} ${formatNumber(height)} re`;
    // Takes the smallest of the usual size, 70% of the height and the size at which the label
    // fills 90% of the width. The lower bound prevents a division by 0 for a label without width.
    const size = Math.min(DEFAULT_SIZE, height * 0.7, (width * 0.9) / Math.max(this.#typesetter.width(label), 0.001));
    const x = (width - this.#typesetter.width(label) * size) / 2;
    const drawing =
      `${this.#color(look.get('BG'), ['g', 'rg', 'k'], `${area} f`)}${this.#color(look.get('BC'), ['G', 'RG', 'K'], `${area} S`)}` +
      `0 g BT\n${this.#typesetter.draw(label, size, x, height / 2 - size * HALF_CAPITAL)}ET`;
    return this.#form(drawing, width, height, IDENTITY);
  }

  /** A rubber stamp for an annotation that has only a name. */
  stamp(name: string, width: number, height: number): Ref {
    // `NotApproved` becomes `NOT APPROVED`.
    const text = name.replace(/([a-z])([A-Z])/g, '$1 $2').toUpperCase();
    const size = Math.min(height * 0.55, (width * 0.85) / this.#typesetter.width(text));
    const x = (width - this.#typesetter.width(text) * size) / 2;
    // The line is 2 wide and centred on its path, so it covers 1 to 3 points from the edge and
    // isn't cut off.
    const frame = [2, 2, width - 4, height - 4].map(formatNumber).join(' ');
    const drawing =
      `0.75 0.1 0.1 RG 0.75 0.1 0.1 rg 2 w ${frame} re S BT\n` +
      `${this.#typesetter.draw(text, size, x, height / 2 - size * HALF_CAPITAL)}ET`;
    return this.#form(drawing, width, height, IDENTITY);
  }

  /** Stores the fonts; nothing can be drawn afterwards. */
  finish(): void {
    this.file.replace(this.#resources, this.#typesetter.resources);
    this.#typesetter.finish();
  }

  /** A drawing in the stated colour, or nothing when the colour is left out. */
  #color(value: PdfValue | undefined, operators: readonly string[], drawing: string): string {
    const parts = (this.file.array(value) ?? []).map((part) => formatNumber(this.file.number(part) ?? 0));
    // The number of parts decides the colour space: 1 is grey, 3 is RGB, 4 is CMYK. Any other
    // number finds no operator, so nothing is drawn.
    const operator = operators[[1, 3, 4].indexOf(parts.length)];
    return operator === undefined ? '' : `${parts.join(' ')} ${operator} ${drawing}\n`;
  }

  #fittingSize(text: string, width: number, height: number, isBlock: boolean): number {
    if (!isBlock) {
      const fitting = width / Math.max(this.#typesetter.width(text), 0.001);
      // For a height of 18 the line would allow 15, which is capped at 12; if the text fits the
      // width only at 7, the result is 7.
      return Math.max(SMALLEST_SIZE, Math.min(DEFAULT_SIZE, height / LINE_HEIGHT, fitting));
    }
    let size = DEFAULT_SIZE;
    // Tries whole sizes downwards because the number of lines changes with the size. At the
    // smallest size it stops even if the text is still too high.
    while (size > SMALLEST_SIZE && this.#typesetter.wrap(text, width / size).length * size * LINE_HEIGHT > height)
      size--;
    return size;
  }

  #form(drawing: string, width: number, height: number, matrix: Matrix): Ref {
    const dict = dictOf({
      Type: Name.of('XObject'),
      Subtype: Name.of('Form'),
      BBox: [0, 0, width, height],
      Matrix: [...matrix],
      Resources: this.#resources,
    });
    return this.file.add(new Stream(dict, storedBytes(Buffer.from(drawing, 'latin1'))));
  }
}

/** Turns a box's content counter-clockwise inside the box. */
function turned(degrees: number, width: number, height: number): Matrix {
  if (degrees % 360 === 0) return IDENTITY;
  const isSideways = degrees % 180 !== 0;
  const [across, up] = isSideways ? [height, width] : [width, height];
  // Turns about the centre. At 90 degrees a 100 by 20 box is laid out as 20 by 100, so the content
  // moves by -10 and -50, turns, and moves by 50 and 10.
  return combineAll(shift(-across / 2, -up / 2), clockwise(-degrees), shift(width / 2, height / 2));
}
