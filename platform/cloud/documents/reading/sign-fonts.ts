import { fontName } from '../page-objects';
import { direct, lib } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';

/** Fonts of signs that everybody types with the letters of a keyboard. */
const [SIGN_FONT, KNOWN_FONT] = [/(?:web|wing)dings/i, /wingdings(?!.?[23])/i];
/** Letters, or their numbers in such a font; some documents say themselves what is meant. */
const TYPED = /^[\p{L}\p{N}\u00A1-\u00BF\uF020-\uF0FF]$/u;
/** What the known one has for them, from these numbers on. */
const SIGNS: ReadonlyMap<number, string> = new Map(
  Object.entries({
    ...{ 0x28: '☎✆✉', 0x4a: '☺', 0x4c: '☹', 0x6c: '●❍■□□❑❒◆◆◆❖◆☒', 0x9f: '•', 0xa1: '○', 0xa7: '▪☐', 0xab: '★' },
    ...{ 0xd8: '➢', 0xdf: '←→↑↓', 0xe8: '➔', 0xfb: '✗✓☒☑' },
  }).flatMap(([first, signs]) => Array.from(signs, (sign, at) => [Number(first) + at, sign] as const)),
);
/** Stands for a sign that can only be drawn. */
const DRAWN = '\uFFFD';

/** The page's letters, with what people see in place of the keys that type it: a box instead of a “q”. */
export function shownCharacters(page: PdfPage): Character[] {
  const characters = page.characters();
  const names = new Map<number, string>();
  return page.withText((text) =>
    characters.map((character) => {
      if (!TYPED.test(character.text)) return character;
      const object = direct.FPDFText_GetTextObject(text, character.index);
      const name = names.get(object) ?? fontName(lib.FPDFTextObj_GetFont(object));
      names.set(object, name);
      if (!SIGN_FONT.test(name)) return character;
      const sign = KNOWN_FONT.test(name) ? SIGNS.get(character.text.charCodeAt(0) & 0xff) : undefined;
      return { ...character, text: sign ?? DRAWN };
    }),
  );
}
