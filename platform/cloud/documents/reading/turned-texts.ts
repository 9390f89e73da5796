import type { Character, PdfPage } from '../pdfium';
import { around } from './area';
import type { Area } from './area';
import type { Word } from './lines';
import type { Upright } from './upright';
import { readStyle } from './words';

/** In sizes of a letter: how far the next letter of a text lies away at most. */
const NEAR = 2;

/**
 * The texts that run up, down or aslant, such as heads of narrow columns, labels at an axis and notes in the margin. Each
 * counts as one word, since it stands in no line with others.
 */
export const turnedTexts = (page: PdfPage, characters: readonly Character[], upright: Upright): Word[] =>
  page.withText((textPage) => {
    const texts: Word[] = [];
    let last: (Area & { angle: number }) | undefined;
    let hasBlank = false;
    for (const { text, angle, box, size, index } of characters) {
      if (!text.trim()) {
        hasBlank = true;
        continue;
      }
      const area = upright.toArea(box);
      const word = texts.at(-1);
      if (!isTurned(angle, upright)) last = undefined;
      else if (word && last?.angle === angle && distance(last, area) < word.size * NEAR) {
        Object.assign(word, around([word, area]), { text: `${word.text}${hasBlank ? ' ' : ''}${text}` });
        last = { ...area, angle };
      } else {
        const { font, scale } = readStyle(textPage, index);
        const turn = angle + (upright.turns * Math.PI) / 2;
        texts.push({
          text,
          ...area,
          size: size * scale || size,
          order: index,
          font,
          angle: Math.atan2(Math.sin(turn), Math.cos(turn)),
        });
        last = { ...area, angle };
      }
      hasBlank = false;
    }
    return texts;
  });

const isTurned = (angle: number, { turns }: Upright): boolean =>
  Math.abs(Math.cos(angle + (turns * Math.PI) / 2)) < 0.9;

const distance = (a: Area, b: Area): number =>
  Math.max(0, a.x0 - b.x1, b.x0 - a.x1) + Math.max(0, a.y0 - b.y1, b.y0 - a.y1);
