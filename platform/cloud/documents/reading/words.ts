import { isDrawn, lib, readFloats, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { newWidth } from '../slides/letter-widths';
import { median } from '../usual-values';
import { around, heightOf, near, widthOf } from './area';
import type { Area } from './area';
import { fontStyle } from './font-style';
import { RECOGNISED_FONT, isLineEndHyphen } from './letter-boxes';
import { linesOf, looksLike } from './lines';
import type { Font, Word } from './lines';
import { joinPhrases, runsLeft } from './right-to-left';
import { joinSpacedLetters } from './spaced-words';
import type { Upright } from './upright';

/** One that is drawn stands in the text like any other. */
const SOFT_HYPHEN = '\u00AD';

/** Some fonts claim more room than their lines have, in letter sizes. */
const MOST_HEIGHT = 1.35;

/** By how much letters of one word differ in size, unless some are raised, lowered or small capitals. */
const MAX_CHANGE = 0.12;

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
    let isSpaced = false;
    for (const character of characters) {
      // A sign that draws nothing is a blank in its font.
      const isBlank =
        !isDrawn(character) && /^[^\p{L}\p{N}]$/u.test(character.text) && !isLineEndHyphen(character.text);
      if (!character.text.trim() || (isBlank && !styleOf(character).isRecognised)) {
        // Before a word that is read from the right, the blank may come late.
        const isElsewhere = word && !character.invented && upright.toArea(character.box).x0 < word.x0;
        if (!isElsewhere || runsLeft(word?.text ?? '')) word = undefined;
        isSpaced = !character.invented;
        continue;
      }
      // Letters on their side, such as notes in the margin, are no part of the lines.
      if (Math.abs(Math.cos(character.angle + (upright.turns * Math.PI) / 2)) < 0.9) continue;
      const box = upright.toArea(character.box);
      const { font, scale, ...style } = styleOf(character);
      isRecognised ||= style.isRecognised;
      // Text recognition reads the drawn lines of a scan as this sign.
      if (style.isRecognised && character.text === '|') continue;
      const size = character.size * scale || heightOf(box);
      // Where letters are larger than their size, that says nothing about them.
      const isSized = heightOf(box) < 2 * size || heightOf(upright.toArea(character.ink)) < size;
      const isTooHigh = heightOf(box) > MOST_HEIGHT * size && isSized;
      const area = isTooHigh ? lowered(box, baseOf(text, character.index, upright), size) : box;
      const letter = isLineEndHyphen(character.text) || character.text === SOFT_HYPHEN ? '-' : character.text;
      // The letters of a ligature all have its whole width.
      const isRunningLeft = runsLeft(letter);
      const follows = isRunningLeft
        ? word && area.x0 < lastX + size * 0.28 && area.x1 > word.x0 - size * 0.28
        : word && area.x0 > lastX - size * 0.28 && area.x0 < word.x1 + size * 0.28;
      const isNext = word && follows && isRunningLeft === runsLeft(word.text) && near(area.y1, word.y1, size * 0.6);
      // A family may come in several parts, each with some of its letters.
      const isAlike =
        word && looksLike({ ...word.font, family: font.family }, font) && near(word.size, size, word.size * MAX_CHANGE);
      if (word && isNext && (isAlike || isRunningLeft)) {
        Object.assign(word, around([word, area]), { text: word.text + letter });
      } else {
        word = {
          text: letter,
          ...area,
          base: baseOf(text, character.index, upright),
          size,
          order: character.index,
          font,
          ...(isNext && { isJoined: true }),
          ...(isSpaced && { isSpaced }),
          ...(style.isRecognised && { isRead: true }),
        };
        words.push(word);
      }
      lastX = area.x0;
      isSpaced = false;
    }
    return joinSpacedLetters(inRows(joinPhrases(isRecognised ? withUsualSize(words).map(whole) : words)));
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

/**
 * Recognised words are as high as their own letters, with a “g” or an “h” among them or not, and sometimes as high as two
 * lines: then their width tells more.
 */
function withUsualSize(words: readonly Word[]): Word[] {
  const usual = median(words.map((word) => word.size));
  const byWidth = (word: Word): number => widthOf(word) / (newWidth({ ...word, size: 1 }) ?? Infinity);
  // Fonts are narrow or wide.
  const share = median(words.map((word) => word.size / byWidth(word)));
  return linesOf(words)
    .flatMap((line) => line.parts)
    .flatMap((part) => {
      const size = median(
        part.words.map((word) => {
          const expected = byWidth(word) * share;
          return near(word.size, expected, expected * 0.4) ? word.size : expected;
        }),
      );
      return part.words.map((word) => ({ ...word, size: near(size, usual, usual * 0.25) ? usual : size }));
    });
}

/** A recognised word takes the place of the blank after it as well, and its last letter seems to end too early. */
const whole = (word: Word): Word => ({ ...word, x1: word.x1 + widthOf(word) / word.text.length });

export function readStyle(text: number, index: number): Style {
  const [name, flags] = scratch(256, (p): [string, number] =>
    lib.FPDFText_GetFontInfo(text, index, p, 250, p + 252)
      ? [lib.pdfium.UTF8ToString(p), lib.pdfium.getValue(p + 252, 'i32')]
      : ['', 0],
  );
  const scale = scratch(24, (p) => {
    if (!lib.FPDFText_GetMatrix(text, index, p)) return 0;
    const [, , c = 0, d = 0] = readFloats(p, 4);
    return Math.hypot(c, d);
  });
  const color = colorOf(text, index);
  return {
    font: { ...fontStyle(name, flags), ...(color && { color }) },
    scale,
    isRecognised: name === RECOGNISED_FONT,
  };
}

const lowered = (area: Area, base: number, size: number): Area => ({
  ...area,
  y0: Math.max(area.y0, base - 0.95 * size),
  y1: Math.min(area.y1, base + 0.25 * size),
});

/** Where the letters of a line stand. */
function baseOf(text: number, index: number, upright: Upright): number {
  return scratch(16, (p) => {
    lib.FPDFText_GetCharOrigin(text, index, p, p + 8);
    const [x, y] = [lib.pdfium.getValue(p, 'double'), lib.pdfium.getValue(p + 8, 'double')];
    return upright.toArea([x, y, x, y]).y0;
  });
}

function colorOf(text: number, index: number): string | undefined {
  return scratch(16, (p) => {
    if (!lib.FPDFText_GetFillColor(text, index, p, p + 4, p + 8, p + 12)) return undefined;
    const parts = [0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
    return Math.max(...parts) < 24 ? undefined : parts.map((part) => part.toString(16).padStart(2, '0')).join('');
  });
}
