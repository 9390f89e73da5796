import { near } from './area';
import { drawnSides, strokesIn, widthIn } from './letter-strokes';
import type { Font } from './lines';

/** What a font says of itself: bits of its flags. */
const [SERIF, NOT_SYMBOLIC, ITALIC] = [0x02, 0x20, 0x40];
/** What names say before any letter does, which may be too few or have serifs of their own, such as a capital “I”. */
const [BOLD, PLAIN, EVEN] = [
  /bold|black|heavy|demi|^(?:cm|ec|sf)(?:ss)?bx|-(?:bd|blk|hv|medi(?!um))/i,
  /sans|arial|helvet|gothic|^(?:cm|ec|sf)ss/i,
  /courier|mono|typewriter|^(?:cm|ec|sf)(?:sl)?tt/i,
];
/** In letter sizes. */
const SAME = 0.015;

/** A font of the document, as far as a page shows its letters. */
export class ShownFont {
  /** Which part of the font draws each; some fonts don't tell which of their signs is the letter. */
  readonly #letters = new Map<string, number | undefined>();
  #like: Omit<Font, 'color'> | undefined;

  /** `fonts` are those of the page. */
  constructor(
    readonly name: string,
    private readonly isBolder: boolean,
    private readonly flags: number,
    private readonly fonts: ReadonlyMap<string, ShownFont>,
  ) {}

  /** `ink` is how wide the letter is drawn, without the white beside it, where that shows. */
  add(letter: string, part: number, ink?: number): void {
    if (this.#letters.has(letter)) return;
    const isFound = ink === undefined || near(drawnSides(part, letter)?.[0] ?? NaN, ink, SAME);
    this.#letters.set(letter, isFound ? part : undefined);
  }

  /** The font of everybody's machine that is most like it. */
  get like(): Omit<Font, 'color'> {
    return (this.#like ??= this.#findLike());
  }

  #findLike(): Omit<Font, 'color'> {
    const strokes = this.#strokes;
    const family = [...this.fonts.values()].filter(({ name }) => familyOf(name) === familyOf(this.name));
    const isEven = family.some((font) => font.#isEven);
    // A few letters may not tell, and slanted ones have tails.
    const plain = family.flatMap((font) => font.#strokes?.isPlain ?? []);
    const isPlain =
      PLAIN.test(this.name) ||
      plain.includes(true) ||
      (plain.length === 0 &&
        (this.flags & (SERIF | NOT_SYMBOLIC)) === NOT_SYMBOLIC &&
        !/times|rom|^(?:cm|ec|sf)/i.test(this.name));
    const named = FAMILIES.find(([form]) => form.test(this.name))?.[1];
    const hasSmallCapitals = /caps|csc|^(?:ec|sf)[cx]c/i.test(this.name);
    return {
      // These have wide serifs, which make their strokes seem thicker.
      bold: this.isBolder || BOLD.test(this.name) || (strokes?.isBold === true && !isEven && !hasSmallCapitals),
      italic: strokes?.isSlanted === true || (this.flags & ITALIC) !== 0 || /ital|obli|slant/i.test(this.name),
      ...(hasSmallCapitals && { hasSmallCapitals }),
      name: this.name,
      family: isEven ? 'Courier New' : (named ?? (isPlain ? 'Arial' : 'Times New Roman')),
    };
  }

  get #strokes() {
    return strokesIn((letter) => this.#letters.get(letter));
  }

  get #isEven(): boolean {
    const [narrow = [], wide = []] = ['ijl', 'mwMW'].map((letters) =>
      letters.split('').flatMap((letter) => {
        const part = this.#letters.get(letter);
        return part === undefined ? [] : [widthIn(part, letter)];
      }),
    );
    return EVEN.test(this.name) || (narrow.length > 0 && near(Math.min(...narrow), Math.max(...wide), 0.01));
  }
}

/** What the names of its styles begin with. */
const familyOf = (name: string): string => name.replace(/(?<!^)(?:[-, ]|PS|MT$|bold|ital|obli|regular|roman).*/i, '');

/** Fonts that everybody has, or that look much like one of them. */
const FAMILIES = [
  [/calibri|carlito|^lato\b/i, 'Calibri'],
  [/cambria|caladea|georgia/i, 'Cambria'],
] as const;
