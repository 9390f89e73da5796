import { lib, readFloats, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { around, near } from './area';
import { RECOGNISED_FONT, isLineEndHyphen } from './letter-boxes';
import { linesOf } from './lines';
import type { Font, Word } from './lines';
import { joinPhrases, runsLeft } from './right-to-left';
import type { Upright } from './upright';

/** Lighter text becomes black, since the dark background behind it is lost. */
const MAX_LIGHTNESS = 200;

interface Style {
  font: Font;
  /** By how much the text's own space is stretched. */
  scale: number;
  isRecognised: boolean;
}

export function wordsOf(page: PdfPage, characters: readonly Character[], upright: Upright): Word[] {
  return page.withText((text) => {
    const styles = new Map<number, Style>();
    const styleOf = ({ index }: Character): Style => {
      const object = lib.FPDFText_GetTextObject(text, index);
      const known = styles.get(object);
      if (known) return known;
      const style = readStyle(text, index);
      styles.set(object, style);
      return style;
    };

    const words: Word[] = [];
    let isRecognised = false;
    let word: Word | undefined;
    let lastX = 0;
    for (const character of characters) {
      if (!character.text.trim()) {
        // Before a word that is read from the right, the blank may come late.
        const isElsewhere = word && !character.invented && upright.toArea(character.box).x0 < word.x0;
        if (!isElsewhere || runsLeft(word?.text ?? '')) word = undefined;
        continue;
      }
      // Letters on their side, such as notes in the margin, are no part of the lines.
      if (Math.abs(Math.cos(character.angle + (upright.turns * Math.PI) / 2)) < 0.9) continue;
      const area = upright.toArea(character.box);
      const { font, scale, ...style } = styleOf(character);
      isRecognised ||= style.isRecognised;
      // Text recognition reads the drawn lines of a scan as this sign.
      if (style.isRecognised && character.text === '|') continue;
      const size = character.size * scale || area.y1 - area.y0;
      const letter = isLineEndHyphen(character.text) ? '-' : character.text;
      // The letters of a ligature all have its whole width.
      const isRunningLeft = runsLeft(letter);
      const follows = isRunningLeft
        ? word && area.x0 < lastX + size * 0.28 && area.x1 > word.x0 - size * 0.28
        : word && area.x0 > lastX - size * 0.28 && area.x0 < word.x1 + size * 0.28;
      if (word && follows && isRunningLeft === runsLeft(word.text) && near(area.y1, word.y1, size * 0.4)) {
        Object.assign(word, around([word, area]), { text: word.text + letter });
      } else {
        word = { text: letter, ...area, size, order: character.index, font };
        words.push(word);
      }
      lastX = area.x0;
    }
    return inRows(joinPhrases(isRecognised ? withUsualSize(words) : words));
  });
}

/** Some programs write what stands side by side font by font: all commas, then the names between them. */
function inRows(words: readonly Word[]): Word[] {
  const parts = linesOf(words).flatMap((line) => line.parts);
  return parts.flatMap((part) => {
    const order = Math.min(...part.words.map((word) => word.order));
    return part.words.map((word, place) => ({ ...word, order: order + place / part.words.length }));
  });
}

/** Recognised words are as large as their own letters: lines of one text differ by whether they have a “g” or an “h”. */
function withUsualSize(words: readonly Word[]): Word[] {
  const usual = words.map((word) => word.size).sort((a, b) => a - b)[Math.floor(words.length / 2)] ?? 0;
  return words.map((word) => (near(word.size, usual, usual * 0.25) ? { ...word, size: usual } : word));
}

function readStyle(text: number, index: number): Style {
  const name = scratch(256, (p) =>
    lib.FPDFText_GetFontInfo(text, index, p, 250, p + 252) ? lib.pdfium.UTF8ToString(p) : '',
  );
  const scale = scratch(24, (p) => {
    if (!lib.FPDFText_GetMatrix(text, index, p)) return 0;
    const [, , c = 0, d = 0] = readFloats(p, 4);
    return Math.hypot(c, d);
  });
  return { font: fontOf(name, colorOf(text, index)), scale, isRecognised: name === RECOGNISED_FONT };
}

/** Names of fonts within the documents' own, with the family that everybody has. */
const FAMILIES: readonly (readonly [RegExp, string])[] = [
  [/courier|mono|consol|typewriter/i, 'Courier New'],
  [/calibri|carlito/i, 'Calibri'],
  [/cambria|caladea/i, 'Cambria'],
  [/georgia|garamond/i, 'Georgia'],
  [/verdana|dejavusans/i, 'Verdana'],
  [/arial|helvet|sans|gothic|grotesk|tahoma|segoe|inter|roboto|lato|montserrat/i, 'Arial'],
];

function fontOf(name: string, color: string | undefined): Font {
  return {
    bold: /bold|black|heavy|demi/i.test(name),
    italic: /italic|oblique/i.test(name),
    family: FAMILIES.find(([form]) => form.test(name))?.[1] ?? 'Times New Roman',
    ...(color && { color }),
  };
}

function colorOf(text: number, index: number): string | undefined {
  return scratch(16, (p) => {
    if (!lib.FPDFText_GetFillColor(text, index, p, p + 4, p + 8, p + 12)) return undefined;
    const parts = [0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
    const [red = 0, green = 0, blue = 0] = parts;
    const lightness = 0.3 * red + 0.6 * green + 0.1 * blue;
    if (Math.max(...parts) < 24 || lightness > MAX_LIGHTNESS) return undefined;
    return parts.map((part) => part.toString(16).padStart(2, '0')).join('');
  });
}
