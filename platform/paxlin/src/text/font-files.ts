interface FontFile {
  readonly name: string;
  readonly covers: RegExp;
}

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u;
const HANGUL = /\p{Script=Hangul}/u;
const HAN = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;

export const GENERAL_FONT = 'NotoSans-Regular.ttf';
/** Contains nearly every character in a plain design; used when no other font has it. */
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

/** The font for Chinese characters, whose design depends on the language of the text around them. */
export function hanFontFor(text: string): string {
  if (KANA.test(text)) return 'NotoSansJP-Regular.otf';
  return HANGUL.test(text) ? 'NotoSansKR-Regular.otf' : 'NotoSansHans-Regular.otf';
}

/** The font for a character; `hanFont` is the one for Chinese characters. */
export function fontFileFor(character: string, hanFont: string): string {
  if (HAN.test(character)) return hanFont;
  return SCRIPTS.find(({ covers }) => covers.test(character))?.name ?? GENERAL_FONT;
}

/** Every font that a text needs. */
export function fontFilesFor(text: string): string[] {
  const hanFont = hanFontFor(text);
  return [...new Set([GENERAL_FONT, ...Array.from(new Set(text), (character) => fontFileFor(character, hanFont))])];
}
