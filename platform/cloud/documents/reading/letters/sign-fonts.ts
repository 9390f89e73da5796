import { fontName } from '../../page-objects';
import { direct, lib, readFloats, scratch } from '../../pdfium';
import type { Character, PdfPage } from '../../pdfium';
import { near } from '../../area';
import { drawnSides, isSameDrawing } from './letter-strokes';

/** Keys, or their numbers in a font of signs; some documents say themselves what is meant. */
const TYPED = /^[!-~\p{L}\u00A1-\u00BF\uF020-\uF0FF]$/u;
/** Fonts of signs that everybody types with a keyboard, with what they have from these keys on; all else of them is drawn. */
const SIGN_FONTS: readonly [RegExp, Readonly<Record<number, string>>][] = [
  [
    /wingdings(?!.?[23])/i,
    {
      ...{ 0x28: '☎✆✉', 0x4a: '☺', 0x4c: '☹', 0x6c: '●❍■□□❑❒◆◆◆❖◆☒', 0x9f: '•', 0xa1: '○', 0xa7: '▪☐', 0xab: '★' },
      ...{ 0xd8: '➢', 0xdf: '←→↑↓', 0xe8: '➔', 0xfb: '✗✓☒☑' },
    },
  ],
  [/dingbats|D050000L/i, { 0x33: '✓✔✕✖✗✘', 0x48: '★', 0x6c: '●❍■❏❐❑❒▲▼◆❖' }],
  [/marvosym/i, { 0x7b: '◦', 0xa4: '€' }],
  // The sign is younger than most fonts.
  [/rupee/i, { 0x60: '₹' }],
  [/(?:web|wing)dings|awesome|icons/i, {}],
];
/** Among the flags of a font: its letters have their usual numbers. */
const NOT_SYMBOLIC = 0x20;
/** In letter sizes. */
const SAME = 0.005;
/** Stands for a sign that can only be drawn. */
const DRAWN = '\uFFFD';

/** The page's letters, with what people see in place of the keys that type it: a box instead of a “q”. */
export function shownCharacters(page: PdfPage): Character[] {
  const characters = page.characters();
  const fonts = new Map<number, ReturnType<typeof fontOf>>();
  const capitals = new Map<string, readonly [number, number] | undefined>();
  return page.withText((text) =>
    characters.map((character) => {
      if (isHyphen(character)) return { ...character, text: '-' };
      if (!TYPED.test(character.text)) return character;
      const object = direct.FPDFText_GetTextObject(text, character.index);
      const { font, signs } = fonts.get(object) ?? fontOf(object);
      fonts.set(object, { font, signs });
      if (!signs) {
        const key = `${font} ${character.text}`;
        if (!capitals.has(key)) capitals.set(key, capitalFor(font, character.text));
        const sides = capitals.get(key);
        return sides && isDrawnSo(text, character, sides)
          ? { ...character, text: character.text.toUpperCase() }
          : character;
      }
      const key = character.text.charCodeAt(0) & 0xff;
      const [first, row = ''] = Object.entries(signs).findLast(([from]) => Number(from) <= key) ?? [];
      return { ...character, text: Array.from(row)[key - Number(first)] ?? DRAWN };
    }),
  );
}

function fontOf(object: number) {
  const font = lib.FPDFTextObj_GetFont(object);
  const name = fontName(font);
  return { font, signs: SIGN_FONTS.find(([form]) => form.test(name))?.[1] };
}

/** The sides of the capital that the font also calls a small letter: some texts are typed small and set in capitals. */
function capitalFor(font: number, letter: string): [number, number] | undefined {
  const capital = letter.toUpperCase();
  const isSmall = capital !== letter && capital.length === 1;
  // Another font numbers its letters as it likes, and may have any of them at the capital's number.
  const isTold = (lib.FPDFFont_GetFlags(font) & NOT_SYMBOLIC) !== 0;
  return isSmall && isTold && isSameDrawing(font, letter, capital) ? drawnSides(font, capital) : undefined;
}

/** The font may have the small letter as well. */
function isDrawnSo(text: number, { index, ink, size }: Character, [width, height]: readonly [number, number]): boolean {
  const [a = 0, b = 0, c = 0, d = 0] = scratch(24, (p) =>
    lib.FPDFText_GetMatrix(text, index, p) ? readFloats(p, 4) : [],
  );
  const sides = [ink[2] - ink[0], ink[3] - ink[1]] as const;
  const [across, up] = Math.abs(a) > Math.abs(b) ? sides : [sides[1], sides[0]];
  return near(across / (size * Math.hypot(a, b)), width, SAME) && near(up / (size * Math.hypot(c, d)), height, SAME);
}

/** Some fonts take it for an equals sign, which would change a telephone number. */
const isHyphen = ({ text, ink: [left, bottom, right, top] }: Character): boolean =>
  text === '=' && top - bottom < 0.3 * (right - left);
