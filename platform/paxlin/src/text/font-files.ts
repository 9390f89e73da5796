interface FontFile {
  readonly name: string;
  readonly covers: RegExp;
}

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u;
const HANGUL = /\p{Script=Hangul}/u;
const HAN = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;

export const GENERAL_FONT = 'NotoSans-Regular.ttf';
/** Has a plain drawing of nearly every sign in use, where no better font is at hand. */
export const LAST_FONT = 'Unifont.woff';

const SCRIPTS: readonly FontFile[] = [
  { name: 'NotoNaskhArabic-Regular.ttf', covers: /\p{Script_Extensions=Arabic}/u },
  { name: 'NotoSansHebrew-Regular.ttf', covers: /\p{Script_Extensions=Hebrew}/u },
  { name: 'NotoSansDevanagari.woff', covers: /\p{Script_Extensions=Devanagari}/u },
  { name: 'NotoSansBengali.woff', covers: /\p{Script_Extensions=Bengali}/u },
  { name: 'NotoSansTamil.woff', covers: /\p{Script_Extensions=Tamil}/u },
  { name: 'NotoSansThai.woff', covers: /\p{Script_Extensions=Thai}/u },
  { name: 'NotoSansJP-Regular.otf', covers: KANA },
  { name: 'NotoSansKR-Regular.otf', covers: HANGUL },
];

/** Chinese characters look as the language around them wants it. */
export function hanFontFor(text: string): string {
  if (KANA.test(text)) return 'NotoSansJP-Regular.otf';
  return HANGUL.test(text) ? 'NotoSansKR-Regular.otf' : 'NotoSansHans-Regular.otf';
}

/** The font in which a character should be written, given the one for Chinese characters. */
export function fontFileFor(character: string, hanFont: string): string {
  if (HAN.test(character)) return hanFont;
  return SCRIPTS.find(({ covers }) => covers.test(character))?.name ?? GENERAL_FONT;
}

/** Every font that a text needs. */
export function fontFilesFor(text: string): string[] {
  const hanFont = hanFontFor(text);
  return [...new Set([GENERAL_FONT, ...Array.from(new Set(text), (character) => fontFileFor(character, hanFont))])];
}
