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

/** The font in which a character should be written; Chinese characters look as the language around them wants it. */
export function fontFileFor(character: string, text: string): string {
  if (HAN.test(character)) {
    if (KANA.test(text)) return 'NotoSansJP-Regular.otf';
    return HANGUL.test(text) ? 'NotoSansKR-Regular.otf' : 'NotoSansHans-Regular.otf';
  }
  return SCRIPTS.find(({ covers }) => covers.test(character))?.name ?? GENERAL_FONT;
}

/** Every font that a text needs. */
export function fontFilesFor(text: string): string[] {
  return [...new Set([GENERAL_FONT, ...Array.from(text, (character) => fontFileFor(character, text))])];
}
