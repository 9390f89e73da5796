import { OBJECT, objectsOf, shownPart } from '../page-objects';
import { direct, isDrawn } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { removeShadows, textLayers } from '../placed/text-layers';
import { withAccents } from './accents';
import { runsOf } from './area';
import { withDrawnLetters } from './drawn-letters';
import { onGrounds } from './grounds';
import { withoutLeaders } from './leaders';
import type { Word } from './lines';
import { shapesOf, without } from './shapes';
import type { Shapes } from './shapes';
import { withTickBoxes } from './tick-boxes';
import { shownCharacters } from './sign-fonts';
import { uprightOf } from './upright';
import type { Upright } from './upright';
import { withMarks } from './word-marks';
import { WITHOUT_BLANKS } from './word-search';
import { wordsOf } from './words';

/** What a page shows, with its text upright. */
export interface PageContent extends Shapes {
  upright: Upright;
  words: Word[];
  /** Texts that stand in no line. */
  turned: Word[];
  /** The page's objects that draw a part of the text, such as the line below a word. */
  written: number[];
}

export function readPage(page: PdfPage): PageContent {
  removeShadows(textLayers(page));
  const seen = seenLetters(page);
  const upright = uprightOf(page, seen);
  const { characters, drawings } = withDrawnLetters(page, seen, upright);
  const drawn = shapesOf(page, upright);
  const found = wordsOf(page, characters, upright);
  const level = found.filter(({ angle }) => angle === undefined);
  const all = { ...drawn, drawings: [...drawn.drawings, ...drawings] };
  const marked = withMarks(onGrounds(level, all, upright), all);
  const ticked = withTickBoxes(marked.words, without(all, marked.taken));
  const taken = new Set([...marked.taken, ...ticked.taken]);
  const [words, shapes] = [ticked.words, without(all, taken)];
  return {
    ...shapes,
    upright,
    words: withoutLeaders(words),
    turned: found.filter(({ angle }) => angle !== undefined),
    written: [...taken].flatMap(({ objects }) => objects),
  };
}

/** Without words that lie outside the page, or that something cuts off; one of which half is seen stays whole. */
function seenLetters(page: PdfPage): Character[] {
  const texts = objectsOf(page).filter(({ type }) => type === OBJECT.text);
  const parts = new Map(texts.map((text) => [text.handle, shownPart({ ...text, bounds: page.box })]));
  return page.withText((text) => {
    const isSeen = ({ index, box: [x0, y0, x1, y1] }: Character): boolean => {
      const [left, bottom, right, top] = parts.get(direct.FPDFText_GetTextObject(text, index)) ?? page.box;
      return left < right && bottom < top && x0 < right && x1 > left && y0 < top && y1 > bottom;
    };
    const words = runsOf(
      withAccents(shownCharacters(page)),
      (letter, last) => isDrawn(letter) && isDrawn(last) && !WITHOUT_BLANKS.test(letter.text),
    );
    const isThere = (letter?: Character): boolean => !letter || !isDrawn(letter) || isSeen(letter);
    return words.filter((word) => isThere(word[Math.floor(word.length / 2)])).flat();
  });
}
