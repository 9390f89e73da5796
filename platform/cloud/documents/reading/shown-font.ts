import { lib, readFloats, scratch } from '../pdfium';
import { letterWidth } from '../placed/letter-widths';
import { near } from './area';
import { strokesIn } from './letter-strokes';
import type { Font } from './lines';

/** What a font says of itself: bits of its flags. */
const [SERIF, NOT_SYMBOLIC, ITALIC] = [0x02, 0x20, 0x40];
/** So many different letters of one width are no chance. */
const FEWEST = 4;
/** Nobody sees a smaller difference in how wide letters are. */
const SAME = 0.015;
/** Letters that seem narrower or wider than that aren't what the document says they are. */
const [LEAST, MOST] = [0.4, 1.6];

/** A font of the document, as far as a page shows its letters. */
export class ShownFont {
  /** How often each is drawn, how wide it is, in letter sizes, and by which part of the font. */
  readonly #letters = new Map<string, { count: number; width: number; part: number; isFound: boolean }>();
  #like: Omit<Font, 'color'> | undefined;

  constructor(
    readonly name: string,
    private readonly isBolder: boolean,
  ) {}

  /** `stretch` is by how much wider than its font has it the text draws the letter, `drawn` how wide, where that shows. */
  add(letter: string, part: number, stretch: number, drawn?: number): void {
    const known = this.#letters.get(letter) ?? this.#measured(letter, part, stretch, drawn);
    this.#letters.set(letter, { ...known, count: known.count + 1 });
  }

  /** Some fonts don't tell which of their signs is the letter: the library answers with that for unknown ones. */
  #measured(letter: string, part: number, stretch: number, drawn?: number) {
    const told = stretch * widthIn(part, letter);
    const width = drawn ?? told;
    return { count: 0, width, part, isFound: near(told, width, SAME) };
  }

  /** The font of everybody's machine that is most like it, and how wide its letters have to be to take the same room. */
  get like(): Omit<Font, 'color'> {
    return (this.#like ??= this.#findLike());
  }

  #findLike(): Omit<Font, 'color'> {
    const [{ part = 0 } = {}] = this.#letters.values();
    const flags = lib.FPDFFont_GetFlags(part);
    const isEven = this.#isEven();
    const strokes = strokesIn((letter) => {
      const known = this.#letters.get(letter);
      return known?.isFound ? known.part : undefined;
    }, isEven);
    const isPlain =
      strokes?.isPlain ??
      (/sans|arial|helvet|gothic/i.test(this.name) ||
        ((flags & (SERIF | NOT_SYMBOLIC)) === NOT_SYMBOLIC && !/times|rom|^(?:cm|ec|sf)(?!ss)/i.test(this.name)));
    const named = FAMILIES.find(([form]) => form.test(this.name))?.[1];
    const font = {
      bold: this.isBolder || (strokes?.isBold ?? /bold|black|heavy|demi|^(?:cm|ec|sf)bx/i.test(this.name)),
      italic: strokes?.isSlanted === true || (flags & ITALIC) !== 0 || /ital|obli|slant/i.test(this.name),
      ...((strokes?.areCapitals ?? /caps|csc|^sfcc/i.test(this.name)) && { hasSmallCapitals: true }),
      family: isEven ? 'Courier New' : (named ?? (isPlain ? 'Arial' : 'Times New Roman')),
    };
    const stretch = this.#stretchOf(font);
    return near(stretch, 1, SAME) ? font : { ...font, stretch };
  }

  #isEven(): boolean {
    const widths = [...this.#letters].flatMap(([letter, { width }]) =>
      /[a-z]/i.test(letter) && width > 0 ? [width] : [],
    );
    return widths.length < FEWEST
      ? /courier|mono|typewriter/i.test(this.name)
      : near(Math.max(...widths), Math.min(...widths), 0.01);
  }

  /** In widths of the letters of this font. */
  #stretchOf(font: Font): number {
    let [own, usual] = [0, 0];
    for (const [letter, { count, width }] of this.#letters) {
      const other = letterWidth(font, letter);
      if (!/[\p{L}\p{N}]/u.test(letter) || other === undefined || width <= 0) continue;
      own += count * width;
      usual += count * other;
    }
    const stretch = usual > 0 ? own / usual : 1;
    return stretch > LEAST && stretch < MOST ? stretch : 1;
  }
}

const widthIn = (font: number, letter: string): number =>
  scratch(4, (p) =>
    lib.FPDFFont_GetGlyphWidth(font, letter.codePointAt(0) ?? 0, 1, p) ? (readFloats(p, 1)[0] ?? 0) : 0,
  );

/** Fonts that everybody has, or that look much like one of them. */
const FAMILIES = [
  [/calibri|carlito/i, 'Calibri'],
  [/cambria|caladea|georgia/i, 'Cambria'],
] as const;
