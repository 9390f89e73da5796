import { fontName } from '../page-objects';
import { direct, lib, readFloats, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { near } from './area';
import { drawnSides, isSameDrawing, linesFor } from './letter-strokes';

/** Fonts of signs that everybody types with the letters of a keyboard. */
const [SIGN_FONT, KNOWN_FONT] = [/(?:web|wing)dings/i, /wingdings(?!.?[23])/i];
/** Draws the sign for the key of “`”, as it is older than its place among all letters. */
const RUPEE_FONT = /rupee/i;
/** Letters, or their numbers in such a font; some documents say themselves what is meant. */
const TYPED = /^[\p{L}\p{N}\u00A1-\u00BF\uF020-\uF0FF]$/u;
/** Signs that look like a line in no usual font; some draw rules with them, single or double. */
const RULING = /^[a-z\d{}~^`@#$%&*]$/i;
const RULES = ['', '─', '═'] as const;
/** What the known one has for them, from these numbers on. */
const SIGNS: ReadonlyMap<number, string> = new Map(
  Object.entries({
    ...{ 0x28: '☎✆✉', 0x4a: '☺', 0x4c: '☹', 0x6c: '●❍■□□❑❒◆◆◆❖◆☒', 0x9f: '•', 0xa1: '○', 0xa7: '▪☐', 0xab: '★' },
    ...{ 0xd8: '➢', 0xdf: '←→↑↓', 0xe8: '➔', 0xfb: '✗✓☒☑' },
  }).flatMap(([first, signs]) => Array.from(signs, (sign, at) => [Number(first) + at, sign] as const)),
);
/** In letter sizes. */
const SAME = 0.005;
/** Stands for a sign that can only be drawn. */
const DRAWN = '\uFFFD';

/** The page's letters, with what people see in place of the keys that type it: a box instead of a “q”. */
export function shownCharacters(page: PdfPage): Character[] {
  const characters = page.characters();
  const fonts = new Map<number, { font: number; name: string }>();
  const capitals = new Map<string, readonly [number, number] | undefined>();
  const rules = new Map<string, string>();
  return page.withText((text) =>
    characters.map((character) => {
      if (isHyphen(character)) return { ...character, text: '-' };
      const isTyped = TYPED.test(character.text);
      if (!isTyped && !RULING.test(character.text)) return character;
      const object = direct.FPDFText_GetTextObject(text, character.index);
      const { font, name } = fonts.get(object) ?? fontOf(object);
      fonts.set(object, { font, name });
      if (character.text === '`' && RUPEE_FONT.test(name)) return { ...character, text: '₹' };
      if (!SIGN_FONT.test(name)) {
        const key = `${font} ${character.text}`;
        const rule = rules.get(key) ?? ruleFor(font, character.text);
        rules.set(key, rule);
        if (rule) return { ...character, text: rule };
        if (!capitals.has(key)) capitals.set(key, capitalFor(font, character.text));
        const sides = capitals.get(key);
        return sides && isDrawnSo(text, character, sides)
          ? { ...character, text: character.text.toUpperCase() }
          : character;
      }
      if (!isTyped) return character;
      const sign = KNOWN_FONT.test(name) ? SIGNS.get(character.text.charCodeAt(0) & 0xff) : undefined;
      return { ...character, text: sign ?? DRAWN };
    }),
  );
}

/** Some fonts take it for an equals sign, which would change a telephone number. */
const isHyphen = ({ text, ink: [left, bottom, right, top] }: Character): boolean =>
  text === '=' && top - bottom < 0.3 * (right - left);

function fontOf(object: number): { font: number; name: string } {
  const font = lib.FPDFTextObj_GetFont(object);
  return { font, name: fontName(font) };
}

const ruleFor = (font: number, letter: string): string => (RULING.test(letter) && RULES[linesFor(font, letter)]) || '';

/** The sides of the capital that the font also calls a small letter: some texts are typed small and set in capitals. */
function capitalFor(font: number, letter: string): [number, number] | undefined {
  const capital = letter.toUpperCase();
  const isSmall = capital !== letter && capital.length === 1;
  return isSmall && isSameDrawing(font, letter, capital) ? drawnSides(font, capital) : undefined;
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
